import { newId } from '../ids';
import { publish } from './changes.server';
import type { Doc } from './documents';
import type { LiveQuery } from './live.server';

type Counts = Doc & Readonly<Record<string, string>>;

/**
 * How often something has changed, for clients who then ask for it again. One small document for each subject, of which only
 * this process knows: `begun` is another one after a new start, so that nobody misses what changed meanwhile.
 */
export class Revisions<About extends string> {
  private readonly counts = new Map<string, Counts>();
  private readonly begun = newId();
  private changes = 0;

  constructor(readonly name: string) {}

  /** Tells that this has changed of the subject. */
  changed(id: string, about: About): void {
    const before = this.of(id);
    const after: Counts = { ...before, [about]: String(++this.changes) };
    this.counts.set(id, after);
    publish([{ collection: this.name, id, before, after }]);
  }

  /** What a publication returns. */
  live(id: string): LiveQuery {
    const collection = { name: this.name, find: async () => [this.of(id)] };
    return { collection, selector: { _id: id }, options: {} };
  }

  private of(id: string): Counts {
    return this.counts.get(id) ?? { _id: id, begun: this.begun };
  }
}
