import { newId } from '../ids';
import type { Difference } from '../store/live.server';

/**
 * A stream of messages: whoever subscribes gets each item once, as it passes, and neither side keeps it. On the wire
 * an item is an added document of a collection with the feed's name, which no removal ever follows.
 */
export class Feed<T extends object> {
  private readonly listeners = new Set<(item: T, message: Difference) => void>();

  constructor(readonly name: string) {}

  send(item: T): void {
    const message: Difference = { msg: 'added', collection: this.name, id: newId(), fields: { ...(item as object) } };
    for (const listener of this.listeners) listener(item, message);
  }

  /** What a publication answers: the items that the subscriber wants. */
  where(wants: (item: T) => boolean = () => true): FeedSelection {
    return {
      feed: this.name,
      listen: (hear) => {
        const listener = (item: T, message: Difference) => {
          if (wants(item)) hear(message);
        };
        this.listeners.add(listener);
        return () => this.listeners.delete(listener);
      },
    };
  }
}

export interface FeedSelection {
  feed: string;
  /** Hears each item as the message that tells of it, until the answered function is called. */
  listen: (hear: (message: Difference) => void) => () => void;
}
