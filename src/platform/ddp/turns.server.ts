/** Work that begins in the order in which it came. Some of it holds up what comes after, until `goOn`. */
export class Turns {
  private waiting: (() => void)[] = [];
  private held = false;
  private beginning = false;

  get length(): number {
    return this.waiting.length;
  }

  add(begin: () => void): void {
    this.waiting.push(begin);
    this.beginNext();
  }

  hold(): void {
    this.held = true;
  }

  goOn(): void {
    this.held = false;
    this.beginNext();
  }

  /** What has not begun never will. */
  clear(): void {
    this.waiting = [];
  }

  private beginNext(): void {
    // Work that is over at once comes back here: the loop that began it goes on.
    if (this.beginning) return;
    this.beginning = true;
    while (!this.held && this.waiting.length > 0) this.waiting.shift()?.();
    this.beginning = false;
  }
}
