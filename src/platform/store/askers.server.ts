import { Places } from '../places.server';

/** For the looks of long calls: the embedded database does one after the other. */
export const places = new Places(1);

export const isEmbedded = (): boolean => places.atOnce === 1;

interface Allowance {
  /** Milliseconds of the database that somebody may take at once. */
  atOnce: number;
  /** The part of each second from then on. */
  share: number;
}

/** Milliseconds. Whoever stops to take too much is like others after some seconds. */
const mostExcess = 2000;

/** What somebody has taken lately. */
class Taken {
  private milliseconds = 0;
  private countedAt = performance.now();

  constructor(private readonly allowance: Allowance) {}

  /** Milliseconds over the allowance. */
  get excess(): number {
    const now = performance.now();
    this.milliseconds = Math.max(0, this.milliseconds - (now - this.countedAt) * this.allowance.share);
    this.countedAt = now;
    return Math.max(0, this.milliseconds - this.allowance.atOnce);
  }

  get isNothing(): boolean {
    return this.excess === 0 && this.milliseconds === 0;
  }

  add(milliseconds: number): void {
    this.milliseconds = Math.min(this.milliseconds + milliseconds, this.allowance.atOnce + mostExcess);
  }
}

/**
 * Somebody with all that is under way for them. Few of their looks into the database stand before what others wait for; who has
 * taken more than the allowance goes on in the pauses.
 */
export class Asker {
  readonly looks = new Places(isEmbedded() ? 2 : 4);
  readonly transactions = new Places(isEmbedded() ? 1 : 3);
  readonly asked;
  /** By itself: a coach's screens don't get slow while the phone sends the packets of a training. */
  readonly stored;
  /** Milliseconds for which the embedded database did nothing but its last transaction, if that was long. */
  heldUpOthers = 0;

  constructor(
    /** As in the log. */
    readonly name: string,
    allowance: Allowance,
  ) {
    this.asked = new Taken(allowance);
    this.stored = new Taken(allowance);
  }

  /** Whether it is as if they had never asked. */
  get isNew(): boolean {
    return this.asked.isNothing && this.stored.isNothing;
  }
}
