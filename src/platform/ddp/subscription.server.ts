import { setTimeout as pause } from 'node:timers/promises';
import { Failure } from '../failure';
import { log } from '../log.server';
import { type Difference, type Observed, observedQuery } from '../store/live.server';
import { whileCurrent } from '../store/reads.server';
import { runAs } from './caller.server';
import type { Callable, PublicationAnswer, Published } from './contract.server';
import type { FeedSelection } from './feed.server';
import type { View } from './view.server';

/** Who subscribes, as a subscription sees it. */
export interface Subscriber {
  readonly view: View;
  /** Sends an item of a feed, or leaves it out when the client is behind with reading: it's of no use later. */
  sendPassing(item: Difference): void;
  /** The item that it was sent last: one that several subscriptions want comes once. */
  readonly passed: Difference | undefined;
  /** Runs work as the client. */
  as<T>(work: () => T): T;
  /** Runs it when its owner may have more of it: one change can be about thousands of subscriptions. */
  inTurn(work: () => Promise<void>): Promise<void>;
  /** Hears why the client gets nothing, or nothing any more. */
  failed(subscription: Subscription, error: unknown): void;
}

/** How often it decides before a failure counts that may pass, such as that of a connection to the database, and the pause (ms) in between. */
const tries = { most: 5, pause: 1000 };

/**
 * One subscription of one client. When something changes by which the publication has decided, or another user signs
 * in, it decides again: what is still there stays, what is new comes, and only then does the rest go.
 */
export class Subscription {
  /** Whether the client counts on its documents. */
  isReady = false;
  /** Each fulfilled when the client has its documents. */
  private readonly queries = new Map<Observed, Promise<void>>();
  private stopFeeds: (() => void)[] = [];
  private stopWatching: (() => void) | undefined;
  private running: Promise<void> | undefined;
  private outdated = false;
  private begun = false;
  private stopped = false;
  /** Whether what it holds may be another user's. */
  private isForeign = false;
  /** In a row. */
  private failures = 0;

  constructor(
    private readonly subscriber: Subscriber,
    /** The client's name for it; none if everyone has it without asking. */
    readonly id: string | undefined,
    readonly publication: Callable<PublicationAnswer>,
    private readonly args: unknown[],
    /** The bytes that it takes in memory, about. */
    readonly cost: number,
  ) {}

  /** Decides what the client gets. Fulfilled when it is there, or the failure is told. */
  run(inTurn = (work: () => Promise<void>) => work()): Promise<void> {
    this.begun = true;
    this.outdated = true;
    // What is shared with other clients must not remember on whose behalf it was first asked for.
    this.running ??= runAs(undefined, () => inTurn(() => this.runUntilCurrent()));
    return this.running;
  }

  private runAgain(): void {
    void this.run((work) => this.subscriber.inTurn(work));
  }

  /** Another user has signed in. */
  userChanged(): void {
    this.isForeign = true;
    if (this.begun) this.runAgain();
  }

  /** Whether changes stored before now have reached the client. */
  get isSettled(): boolean {
    if (this.running) return false;
    for (const { reading } of this.queries.keys()) if (reading) return false;
    return true;
  }

  /** Fulfilled when they have. */
  async settled(): Promise<void> {
    await this.running;
    for (const { reading } of this.queries.keys()) await reading;
  }

  stop(): void {
    this.stopped = true;
    this.release();
  }

  private async runUntilCurrent(): Promise<void> {
    try {
      while (this.outdated && !this.stopped) {
        this.outdated = false;
        await this.runOnce();
      }
    } finally {
      // In the same moment as the last look at `outdated`, so that nobody counts on a run that is over.
      this.running = undefined;
    }
  }

  private async runOnce(): Promise<void> {
    this.stopWatching?.();
    try {
      const { result, stop } = await whileCurrent(
        () => this.subscriber.as(() => this.decide()),
        () => this.runAgain(),
      );
      this.stopWatching = stop;
      await this.hold(result);
      this.failures = 0;
      if (!this.outdated) this.isForeign = false;
    } catch (error) {
      // A decision that nobody needs any more, or that is being made again, doesn't count.
      if (this.stopped || this.outdated) return;
      const mayPass = !(error instanceof Failure) && ++this.failures < tries.most;
      if (!mayPass || this.isForeign) this.release();
      if (mayPass) await this.retry(error);
      else this.subscriber.failed(this, error);
    }
    if (this.stopped) this.release();
  }

  /** Until then the client keeps what it has. */
  private async retry(error: unknown): Promise<void> {
    log.error(`The publication ${this.publication.name} failed and is tried again`, error);
    await pause(tries.pause, undefined, { ref: false });
    this.outdated = true;
  }

  private async decide(): Promise<Published[]> {
    const { may, run } = this.publication;
    if (!(await may(...this.args))) return [];
    return [(await run(...this.args)) ?? []].flat();
  }

  private async hold(parts: Published[]): Promise<void> {
    if (this.stopped) return;
    const wanted = new Set<Observed>();
    await Promise.all(
      parts.map(async (part) => {
        if ('feed' in part) return;
        const query = observedQuery(part);
        const shown = this.queries.get(query) ?? this.subscriber.view.hold(query);
        this.queries.set(query, shown);
        wanted.add(query);
        await shown;
      }),
    );
    if (this.stopped) return;
    for (const query of this.queries.keys()) if (!wanted.has(query)) this.letGo(query);
    for (const stop of this.stopFeeds) stop();
    this.stopFeeds = parts.flatMap((part) => ('feed' in part ? this.listen(part) : []));
  }

  private letGo(query: Observed): void {
    this.queries.delete(query);
    this.subscriber.view.release(query);
  }

  private listen({ listen }: FeedSelection): () => void {
    const { subscriber } = this;
    return listen(
      (item) => subscriber.sendPassing(item),
      (item) => subscriber.passed === item,
    );
  }

  private release(): void {
    this.stopWatching?.();
    for (const stop of this.stopFeeds.splice(0)) stop();
    for (const query of this.queries.keys()) this.letGo(query);
  }
}
