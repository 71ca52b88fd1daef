interface Waiting {
  rank: number;
  begin: () => void;
}

/** Lets only some of what wants to run do so at a time; the others wait in line. */
export class Places {
  private taken = 0;
  private readonly line: Waiting[] = [];

  constructor(public atOnce: number) {}

  /** Whoever has waited longest comes next. With `behind`, those come first who arrive up to so many milliseconds later. */
  async run<T>(work: () => Promise<T>, behind = 0): Promise<T> {
    if (this.taken < this.atOnce) this.taken++;
    else await this.turn(performance.now() + behind);
    try {
      return await work();
    } finally {
      const next = this.line.shift();
      if (next) next.begin();
      else this.taken--;
    }
  }

  private turn(rank: number): Promise<void> {
    return new Promise((begin) => {
      const place = this.line.findLastIndex((other) => other.rank <= rank) + 1;
      this.line.splice(place, 0, { rank, begin });
    });
  }
}
