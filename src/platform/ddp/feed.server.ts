/**
 * A stream of messages: whoever subscribes gets each item once, as it passes, and neither side keeps it. On the wire
 * an item is an added document of a collection with the feed's name, which no removal ever follows.
 */
export class Feed<T extends object> {
  private readonly listeners = new Set<(item: T) => void>();

  constructor(readonly name: string) {}

  send(item: T): void {
    for (const listener of this.listeners) listener(item);
  }

  /** What a publication answers: the items that the subscriber wants. */
  where(wants: (item: T) => boolean = () => true): FeedSelection {
    return {
      feed: this.name,
      listen: (listener) => {
        const own = (item: T) => {
          if (wants(item)) listener(item);
        };
        this.listeners.add(own);
        return () => this.listeners.delete(own);
      },
    };
  }
}

export interface FeedSelection {
  feed: string;
  listen: (listener: (item: object) => void) => () => void;
}
