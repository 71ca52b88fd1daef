import { makeObservable, observableRef, reaction, runInAction } from 'mobx';
import { deviceStorage } from './device.client';
import { Failure } from './failure';
import { newId } from './ids';
import { account } from './server.client';
import { fromText, toText } from './values';

/** One thing that a person did, on its way to the server. */
export interface Parcel<T = unknown> {
  id: string;
  kind: string;
  content: T;
  at: Date;
  /** Who was signed in. */
  userId?: string;
}

interface Sender<T> {
  /** Waits until whoever did it is signed in again: from anybody else the server wouldn't take it. */
  isPersonal?: boolean;
  /** The server keeps the order of such ones: they don't wait for each other's answers. */
  inARow?: boolean;
  /** Fulfilled when the server has it; returns `false` when the server doesn't take it. May run more than once. */
  send: (content: T, parcel: Parcel<T>) => Promise<unknown>;
  /** Told when the server never will take it. The parcel is gone from the outbox then. */
  refused: (content: T, reason?: string) => void;
}

type Kept = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

/** Milliseconds to the next try after a failure that may pass, doubled each time. */
const firstPause = 2000;
const longestPause = 300_000;

/** So many times what fails holds up the others: some minutes. Then it waits behind them, as the fault may be its own. */
const mostTries = 8;

/** Failures of the moment. Any other one is the server's answer. */
const passing = new Set<string | number>(['interrupted', 'too-many-requests', 500, 503]);

/** Parcels that are under way at a time. */
const mostInARow = 50;

/**
 * Keeps what people did on this device until the server has it: over a broken link, a reload and a restart. Parcels go out
 * in the order in which they came.
 */
export class Outbox {
  /** What the server doesn't have yet. Observable. */
  parcels: readonly Parcel[];
  private readonly senders = new Map<string, Sender<never>>();
  /** How often each has failed since the page was opened. */
  private readonly failed = new Map<string, number>();
  private readonly underWay = new Map<string, Parcel>();
  /** Whether all that is under way has arrived, in the end. */
  private last = Promise.resolve(true);
  private hasFailed = false;
  private pause = firstPause;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly storage: Kept,
    private readonly key: string,
    private readonly userId: () => string | null | undefined = () => undefined,
  ) {
    this.parcels = this.read();
    makeObservable(this, { parcels: observableRef });
  }

  /** Tells how a kind of parcel is sent. Those that an earlier visit left go out now. */
  handle<T>(kind: string, sender: Sender<T>): void {
    this.senders.set(kind, sender);
    this.work();
  }

  put(kind: string, content: unknown): void {
    const userId = this.userId();
    const parcel: Parcel = { id: newId(), kind, content, at: new Date(), ...(userId && { userId }) };
    this.write([...this.read(), parcel]);
    this.work();
  }

  /** Of one kind, in order. Observable. */
  waiting<T>(kind: string): readonly Parcel<T>[] {
    return this.parcels.filter((parcel): parcel is Parcel<T> => parcel.kind === kind);
  }

  /** Tries at once instead of waiting out the pause, such as when the device is online again. */
  retryNow(): void {
    this.pause = firstPause;
    this.work();
  }

  private work(): void {
    // Nothing overtakes what has failed.
    if (this.underWay.size > 0 && this.hasFailed) return;
    this.hasFailed = false;
    clearTimeout(this.timer);
    for (let parcel = this.next(); parcel; parcel = this.next()) this.send(parcel);
  }

  /** The oldest one that can be sent now. */
  private next(): Parcel | undefined {
    const parcel = this.read().find(({ id, kind, userId }) => {
      const sender = this.senders.get(kind);
      return sender && !this.underWay.has(id) && (!sender.isPersonal || !userId || userId === this.userId());
    });
    const { size } = this.underWay;
    const mayFollow = size < mostInARow && [parcel, ...this.underWay.values()].every((one) => this.isInARow(one));
    return size === 0 || mayFollow ? parcel : undefined;
  }

  private isInARow = (parcel: Parcel | undefined): boolean =>
    parcel !== undefined && Boolean(this.senders.get(parcel.kind)?.inARow);

  private async send(parcel: Parcel): Promise<void> {
    this.underWay.set(parcel.id, parcel);
    const before = this.last;
    const ended = this.deliver(parcel);
    // What has overtaken a failed one goes out once more behind it.
    this.last = Promise.all([before, ended]).then((ends) => ends.every(Boolean));
    const isOver = await this.last;
    this.underWay.delete(parcel.id);
    if (isOver) {
      this.pause = firstPause;
      this.write(this.read().filter(({ id }) => id !== parcel.id));
    } else this.hasFailed = true;
    if (!this.hasFailed) return this.work();
    if (this.underWay.size > 0) return;
    this.last = Promise.resolve(true);
    this.timer = setTimeout(() => this.work(), this.pause);
    this.pause = Math.min(2 * this.pause, longestPause);
  }

  /** Whether the parcel's way has ended, with the server or without it. */
  private async deliver({ kind, content, ...parcel }: Parcel): Promise<boolean> {
    const sender = this.senders.get(kind) as Sender<unknown> | undefined;
    if (!sender) return false;
    try {
      if ((await sender.send(content, { ...parcel, kind, content })) === false) sender.refused(content);
      return true;
    } catch (error) {
      if (error instanceof Failure && !passing.has(error.error)) {
        sender.refused(content, error.reason);
        return true;
      }
      console.error(error);
      const isFault = !(error instanceof Failure) || error.error === 500;
      const faults = (this.failed.get(parcel.id) ?? 0) + Number(isFault);
      this.failed.set(parcel.id, faults);
      if (faults >= mostTries) this.putLast(parcel.id);
      return false;
    }
  }

  private putLast(parcelId: string): void {
    const parcels = this.read();
    const isIt = ({ id }: Parcel) => id === parcelId;
    this.write([...parcels.filter((parcel) => !isIt(parcel)), ...parcels.filter(isIt)]);
  }

  /** From the device each time: another tab of the same browser writes there too. */
  private read(): readonly Parcel[] {
    const text = this.storage.getItem(this.key);
    if (!text) return [];
    try {
      return fromText(text) as Parcel[];
    } catch {
      // What can't be read can't be sent either.
      return [];
    }
  }

  private write(parcels: readonly Parcel[]): void {
    if (parcels.length > 0) this.storage.setItem(this.key, toText(parcels));
    else this.storage.removeItem(this.key);
    runInAction(() => {
      this.parcels = parcels;
    });
  }
}

/** The one outbox of this device. */
export const outbox = new Outbox(deviceStorage, 'outbox', () => account.userId);
globalThis.addEventListener?.('online', () => outbox.retryNow());
reaction(
  () => account.userId,
  () => outbox.retryNow(),
);
