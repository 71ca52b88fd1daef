import { newId } from '../ids';
import type { Difference } from '../store/live.server';

/**
 * A stream of messages: whoever subscribes gets each item once, as it passes, and neither side keeps it. On the wire
 * an item is an added document of a collection with the feed's name, which no removal ever follows. `About` tells whom an
 * item concerns: subscribers are chosen by it, and it isn't sent.
 */
export class Feed<T extends object, About = void> {
  private readonly listeners = new Set<(about: About, message: Difference) => void>();
  /** Items come by the thousand: to count them costs less than a random id for each. */
  private readonly series = newId();
  private sent = 0;

  constructor(readonly name: string) {}

  send(item: T, about: About): void {
    if (this.listeners.size === 0) return;
    const id = `${this.series}${++this.sent}`;
    const message: Difference = { msg: 'added', collection: this.name, id, fields: { ...(item as object) } };
    for (const listener of this.listeners) listener(about, message);
  }

  /** What a publication returns: the items that the subscriber wants. */
  where(wants: (about: About) => boolean = () => true): FeedSelection {
    return {
      feed: this.name,
      listen: (hear, hasHeard) => {
        const listener = (about: About, message: Difference) => {
          if (!hasHeard(message) && wants(about)) hear(message);
        };
        this.listeners.add(listener);
        return () => this.listeners.delete(listener);
      },
    };
  }
}

export interface FeedSelection {
  feed: string;
  /** Hears each item that it hasn't yet as the message that tells of it, until the returned function is called. */
  listen: (hear: (message: Difference) => void, hasHeard: (message: Difference) => boolean) => () => void;
}
