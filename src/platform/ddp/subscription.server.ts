import { newId } from '../ids';
import { type Observed, observedQuery } from '../store/live.server';
import { whileCurrent } from '../store/reads.server';
import { toText } from '../values';
import type { Callable, Published, PublicationAnswer } from './contract.server';
import type { FeedSelection } from './feed.server';
import type { View } from './view.server';

/** One live query or feed that a subscription holds, until `release`. */
interface Hold {
  query?: Observed;
  release: () => void;
}

/**
 * One subscription of one client. When something changes by which the publication has decided, or another user signs
 * in, it decides again: what is still there stays, what is new comes, and only then does the rest go.
 */
export class Subscription {
  private holds: Hold[] = [];
  private stopWatching = () => {};
  private running: Promise<void> | undefined;
  private outdated = false;
  private stopped = false;

  constructor(
    private readonly publication: Callable<PublicationAnswer>,
    private readonly args: unknown[],
    private readonly view: View,
    private readonly send: (text: string) => void,
    /** Runs work as the client that subscribes. */
    private readonly as: <T>(work: () => T) => T,
    private readonly failed: (error: unknown) => void,
  ) {}

  /** Fulfilled when the client has all the documents. */
  run(): Promise<void> {
    this.outdated = true;
    this.running ??= this.runUntilCurrent().finally(() => {
      this.running = undefined;
    });
    return this.running;
  }

  /** Fulfilled when changes stored before now have reached the client. */
  async settled(): Promise<void> {
    await this.running?.catch(() => {});
    await Promise.all(this.holds.map(({ query }) => query?.reading));
  }

  stop(): void {
    this.stopped = true;
    this.stopWatching();
    for (const { release } of this.holds.splice(0)) release();
  }

  private async runUntilCurrent(): Promise<void> {
    while (this.outdated && !this.stopped) {
      this.outdated = false;
      this.stopWatching();
      const { result, stop } = await whileCurrent(
        () => this.as(() => this.decide()),
        () => this.run().catch(this.failed),
      );
      this.stopWatching = stop;
      const before = this.holds.length;
      for (const part of this.stopped ? [] : result) {
        this.holds.push('feed' in part ? this.listen(part) : await this.hold(observedQuery(part)));
      }
      for (const { release } of this.holds.splice(0, before)) release();
      if (this.stopped) this.stop();
    }
  }

  private async decide(): Promise<Published[]> {
    const { may, run } = this.publication;
    if (!(await may(...this.args))) return [];
    return [(await run(...this.args)) ?? []].flat();
  }

  private async hold(query: Observed): Promise<Hold> {
    const holder = {};
    // Observing starts at once, so that the query is kept; its first differences come after it is ready.
    let ready = false;
    const stop = query.observe((difference, fields) => {
      if (ready) this.view.apply(holder, difference, fields);
    });
    await query.ready;
    ready = true;
    for (const [id, fields] of query.docs) {
      this.view.apply(holder, { msg: 'added', collection: query.collection, id, fields }, fields);
    }
    return {
      query,
      release: () => {
        stop();
        for (const id of query.docs.keys()) {
          this.view.apply(holder, { msg: 'removed', collection: query.collection, id }, undefined);
        }
      },
    };
  }

  private listen({ feed, listen }: FeedSelection): Hold {
    return {
      release: listen((fields) => this.send(toText({ msg: 'added', collection: feed, id: newId(), fields }))),
    };
  }
}
