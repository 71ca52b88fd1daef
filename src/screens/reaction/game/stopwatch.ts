/** Measures one reaction, as exactly as the device can. */
export class ReactionStopwatch {
  /** Milliseconds between the last start and stop. */
  elapsed = 0;
  private startedAt = Number.POSITIVE_INFINITY;

  start(at = performance.now()): void {
    this.startedAt = at;
  }

  /** `at` is when the tap was made, which may be a little before anybody hears of it. */
  stop(at = performance.now()): number {
    // A tap before the start is none.
    this.elapsed = Math.max(0, at - this.startedAt);
    this.startedAt = Number.POSITIVE_INFINITY;
    return this.elapsed;
  }

  /** From one to two seconds, and another one each time: nobody can count along. */
  get nextDelay(): number {
    return 1000 + Math.floor(1000 * Math.random());
  }
}
