const metresPerSecond = 0.447_04;
/** Milliseconds over which a change of speed counts: speeds come in whole miles an hour, so that two neighbours jump. */
const span = 500;
/** After a longer break nobody knows how far somebody went. */
const longestBreak = 2000;

/** How far somebody went and how quickly the speed changes, from speeds in miles an hour as they come. */
export class Pace {
  metres = 0;
  velocity = 0;
  acceleration = 0;
  private last: { at: number; velocity: number }[] = [];

  add(speed: number, at: number): void {
    const velocity = speed * metresPerSecond;
    const before = this.last.at(-1);
    if (before && (at < before.at || at - before.at > longestBreak)) this.last = [];
    else if (before) this.metres += (Math.abs(velocity + before.velocity) / 2) * ((at - before.at) / 1000);
    this.last.push({ at, velocity });
    while (this.last.length > 2 && at - (this.last[1]?.at ?? at) >= span) this.last.shift();
    const [first] = this.last;
    this.acceleration = first && at > first.at ? (1000 * (velocity - first.velocity)) / (at - first.at) : 0;
    this.velocity = velocity;
  }
}
