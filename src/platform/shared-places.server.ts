import { setTimeout as pause } from 'node:timers/promises';
import { log } from './log.server';

/** Waiting work of many owners, who take turns however much each has waiting. */
export class Line<T> {
  /** The owner whose turn is next comes first. */
  private readonly waiting = new Map<string, T[]>();

  /** Returns how much the owner has waiting. */
  add(owner: string, item: T): number {
    const own = this.waiting.get(owner) ?? [];
    this.waiting.set(owner, own);
    return own.push(item);
  }

  has = (owner: string): boolean => this.waiting.has(owner);

  next(mayCome: (owner: string) => boolean = () => true): [owner: string, item: T] | undefined {
    for (const [owner, own] of this.waiting) {
      if (!mayCome(owner)) continue;
      const item = own.shift() as T;
      this.waiting.delete(owner);
      if (own.length > 0) this.waiting.set(owner, own);
      return [owner, item];
    }
    return undefined;
  }
}

interface Most {
  /** So many of one owner run at a time; for one who takes much it may be fewer. */
  each: number | ((owner: string) => number);
  /** So many of all together. */
  all?: number;
  /** The log tells of an owner with more than so many waiting. */
  waiting: number;
}

/** Places that owners share: nobody is refused, and who wants much waits for it, not the others. */
export class SharedPlaces {
  private taken = 0;
  private readonly takenBy = new Map<string, number>();
  private readonly line = new Line<() => void>();

  constructor(
    /** For the log. */
    private readonly what: string,
    private readonly most: Most,
  ) {}

  async run<T>(owner: string, work: () => Promise<T>): Promise<T> {
    const leave = await this.enter(owner);
    try {
      return await work();
    } finally {
      leave();
    }
  }

  /** Fulfilled when there is a place. The returned function gives it back, once however often it is called. */
  async enter(owner: string): Promise<() => void> {
    // An owner may have more places than a moment ago: those who wait for them come first.
    if (!this.line.has(owner) && this.hasRoomFor(owner)) this.take(owner);
    else {
      await new Promise<void>((begin) => {
        const { waiting } = this.most;
        if (this.line.add(owner, begin) > waiting) tellOf(owner, `has more than ${waiting} ${this.what} waiting`);
        this.fill();
      });
    }
    let left = false;
    return () => {
      if (!left) this.leave(owner);
      left = true;
    };
  }

  /** For who waits no longer than this (ms), and then goes on without a place: whoever has it may be waiting, too. */
  enterWithin(longest: number, owner: string): { begun: Promise<unknown>; leave: () => void } {
    const place = this.enter(owner);
    return {
      begun: Promise.race([place, pause(longest, undefined, { ref: false })]),
      leave: () => void place.then((leave) => leave()),
    };
  }

  /** Whether somebody else has a place. */
  hasOthersThan = (owner: string): boolean => this.taken > (this.takenBy.get(owner) ?? 0);

  private hasRoomFor = (owner: string): boolean => {
    const { each, all = Number.POSITIVE_INFINITY } = this.most;
    return this.taken < all && (this.takenBy.get(owner) ?? 0) < (typeof each === 'number' ? each : each(owner));
  };

  private take(owner: string): void {
    this.taken++;
    this.takenBy.set(owner, (this.takenBy.get(owner) ?? 0) + 1);
  }

  private leave(owner: string): void {
    this.taken--;
    const left = (this.takenBy.get(owner) ?? 0) - 1;
    if (left > 0) this.takenBy.set(owner, left);
    else this.takenBy.delete(owner);
    this.fill();
  }

  private fill(): void {
    for (let next = this.line.next(this.hasRoomFor); next; next = this.line.next(this.hasRoomFor)) {
      const [owner, begin] = next;
      this.take(owner);
      begin();
    }
  }
}

const toldAt = new Map<string, number>();
const minute = 60_000;

/** Names whoever overdoes something in the log, once a minute. */
export function tellOf(owner: string, what: string): void {
  const now = performance.now();
  if (now - (toldAt.get(owner) ?? -minute) < minute) return;
  for (const [other, at] of toldAt) if (now - at >= minute) toldAt.delete(other);
  toldAt.set(owner, now);
  log.info(`The ${owner} ${what}`);
}
