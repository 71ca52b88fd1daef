import type { LinePoint } from '../core/marks';

/** The newest points of one line, in the order of their positions. */
export class SampleWindow {
  readonly points: LinePoint[];

  constructor(
    readonly limit: number,
    points: readonly LinePoint[] = [],
  ) {
    this.points = [...points].sort(byPosition).slice(-limit);
  }

  add(at: number, value: number): void {
    const isLate = at < (this.points.at(-1)?.at ?? at);
    this.points.push({ at, value });
    if (isLate) this.points.sort(byPosition);
    if (this.points.length > this.limit) this.points.shift();
  }
}

const byPosition = (a: LinePoint, b: LinePoint) => a.at - b.at;

/** Copies the newest entries of a list to which somebody else goes on adding. */
export class ListFollower<T> {
  entries: readonly T[] = [];
  private copied = 0;

  /** Takes what is new, up to `end`, and keeps the last ones. */
  follow(list: readonly T[], limit: number, end = list.length): void {
    if (list.length === 0) return;
    // The host has dropped old ones.
    const from = end < this.copied ? 0 : this.copied;
    this.entries = [...this.entries, ...list.slice(from, end)].slice(-limit);
    this.copied = end;
  }

  /** Begins the list anew. */
  clear(): void {
    this.entries = [];
    this.copied = 0;
  }
}
