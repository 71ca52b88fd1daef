import { setTimeout as pause } from 'node:timers/promises';
import { Ambient } from '../ambient.server';
import { Failure } from '../failure';
import { SharedPlaces } from '../shared-places.server';
import { type Asker, isEmbedded, places } from './askers.server';

/** Characters of documents, of which a call with more shares the memory with its like. */
const much = 5_000_000;
const withMuch = new SharedPlaces('calls with many documents', { each: 1, all: 4, waiting: 3 });
/** Milliseconds between two parts of what somebody reads who has taken too much: each also costs time when it is cleared away. */
const breath = 20;
/** Milliseconds after which it goes on all the same: what it keeps meanwhile may be what another one waits for. */
const longestWait = 20_000;

interface Asking {
  asker?: Asker | undefined;
  /** Nobody waits for it long: it goes before long calls however much it does, unless its asker takes too much. */
  isUrgent?: boolean;
}

/**
 * A call of a client, or what the server does by itself. What may take long and has kept the database busy for a while takes
 * turns with its like, so that at the most one of its looks into the database, or a few on a large one, stands before what
 * people are waiting for.
 */
export class Call {
  /** Milliseconds that it has kept the database busy so far. */
  private taken = 0;
  private wanted = true;
  /** Each hears that it isn't. */
  private readonly listeners = new Set<() => void>();

  private characters = 0;
  private isOver = false;
  private ended = () => {};

  constructor(private readonly asking: Asking = {}) {}

  /** Notes what it has read, before it reads on. */
  async hasRead(characters: number): Promise<void> {
    const before = this.characters;
    this.characters += characters;
    const { asker } = this.asking;
    if (!asker) return;
    if (asker.asked.excess > 0) await pause(breath);
    if (before > much || this.characters <= much || this.isOver) return;
    const { begun, leave } = withMuch.enterWithin(longestWait, asker.name);
    this.ended = leave;
    await begun;
  }

  /** What it has read is no longer in memory. What it has set off, such as the subscriptions to what it changed, may read on. */
  end(): void {
    this.isOver = true;
    this.ended();
  }

  /** Who asks, as in the log. */
  get owner(): string | undefined {
    return this.asking.asker?.name;
  }

  get isLong(): boolean {
    return (!this.asking.isUrgent && this.taken > brief) || this.excess > 0;
  }

  /** Nobody wants the answer any more: it ends with its next look into the database. */
  drop(): void {
    this.wanted = false;
    for (const hear of this.listeners) hear();
  }

  /** Fails when nobody wants the answer any more. */
  demand(): void {
    if (!this.wanted) throw unwanted();
  }

  /** For what takes long outside of the database: fails as soon as nobody wants the answer any more. */
  whileWanted<T>(answer: Promise<T>): Promise<T> {
    let hear = () => {};
    const dropped = new Promise<never>((_, reject) => {
      hear = () => reject(unwanted());
    });
    if (this.wanted) this.listeners.add(hear);
    else hear();
    return Promise.race([answer, dropped]).finally(() => this.listeners.delete(hear));
  }

  ask<T>(look: () => Promise<T>): Promise<T> {
    if (!this.isLong) {
      const soon = () => urgent.run(() => this.timed(look));
      return this.asking.asker?.looks.run(soon) ?? soon();
    }
    // Who has taken little so far goes before those who have kept the database for long.
    return places.run(async () => {
      await urgent.quiet(this.taken > brief ? 50 : 10);
      return this.timed(look);
    }, this.taken + this.excess);
  }

  /** Once it has begun nothing holds it up: others may wait for its end. */
  transact<T>(work: () => Promise<T>): Promise<T> {
    const { asker } = this.asking;
    if (!asker) return work();
    return asker.transactions.run(async () => {
      // Others have all of their answers before the next, and not only one of the looks that an answer takes.
      if (asker.heldUpOthers > 0) await urgent.quiet(4 * asker.heldUpOthers, 20);
      else if (asker.stored.excess > 0) await urgent.quiet(10);
      return timed(work, (taken) => {
        asker.stored.add(taken);
        asker.heldUpOthers = isEmbedded() && taken > brief ? taken : 0;
      });
    });
  }

  private get excess(): number {
    return this.asking.asker?.asked.excess ?? 0;
  }

  private async timed<T>(look: () => Promise<T>): Promise<T> {
    this.demand();
    return timed(look, (taken) => {
      this.taken += taken;
      this.asking.asker?.asked.add(taken);
    });
  }
}

const unwanted = () => new Failure('interrupted', 'Nobody waits for the answer any more');

/** Tells for how many milliseconds the work has kept the database busy. */
async function timed<T>(work: () => Promise<T>, tell: (taken: number) => void): Promise<T> {
  const start = performance.now();
  try {
    return await work();
  } finally {
    const end = performance.now();
    // A database that does one thing after the other only began with it when it had answered the one before.
    tell(end - (isEmbedded() ? Math.max(start, lastAnswer) : start));
    lastAnswer = end;
  }
}

let lastAnswer = 0;

const brief = 50;

/** What people wait for, mostly several looks one after the other. A long call begins its own in the pauses. */
class Urgent {
  private running = 0;
  private last = 0;

  async run<T>(look: () => Promise<T>): Promise<T> {
    this.running++;
    try {
      return await look();
    } finally {
      this.running--;
      this.last = performance.now();
    }
  }

  /** Waits for a pause of so many milliseconds. Where there are none, whoever waits for one goes on too, but slowly. */
  async quiet(longest: number, length = 3): Promise<void> {
    const start = performance.now();
    const isBusy = (now: number) => this.running > 0 || now - this.last < length;
    for (let now = start; now - start < longest && isBusy(now); now = performance.now()) await pause(1);
  }
}

const urgent = new Urgent();

const ambient = new Ambient<Call>();

export const asCall = <T>(call: Call, work: () => T): T => ambient.run(call, work);

/** Whether what is running may take long and has done so already. */
export const isLongCall = (): boolean => ambient.value?.isLong ?? false;

/** What is running, if anybody has asked for it. */
export const currentCall = (): Call | undefined => ambient.value;

/** Looks into the database for whatever is running. */
export const ask = <T>(look: () => Promise<T>): Promise<T> => ambient.value?.ask(look) ?? urgent.run(look);

/** The same for a whole transaction. */
export const transact = <T>(work: () => Promise<T>): Promise<T> => ambient.value?.transact(work) ?? work();
