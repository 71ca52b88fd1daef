/** Lets only some of what wants to run do so at a time; the others wait in line. */
export class Places {
  private taken = 0;
  private readonly line: (() => void)[] = [];

  constructor(public atOnce: number) {}

  async run<T>(work: () => Promise<T>): Promise<T> {
    if (this.taken < this.atOnce) this.taken++;
    else await new Promise<void>((begin) => this.line.push(begin));
    try {
      return await work();
    } finally {
      // Whoever has waited longest takes the place over.
      const next = this.line.shift();
      if (next) next();
      else this.taken--;
    }
  }
}
