import { runInAction } from 'mobx';
import type { Doc } from '../store/documents';
import { type CallServer, Documents } from './documents.client';
import type { DocumentMessage } from './messages';

/** Many documents come at once: the page draws once for all that come within so many milliseconds. */
const batch = 10;

/** All that the server has sent to this page, by collection. What is still there after a broken link never leaves it. */
export class DocumentCache {
  private readonly collections = new Map<string, Documents<Doc>>();
  private arrived: DocumentMessage[] = [];
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** During a renewal, the ids of those that have not come again. */
  private missing = new Map<string, Set<string>>();

  constructor(private readonly callServer: CallServer) {}

  documents(collection: string): Documents<Doc> {
    const known = this.collections.get(collection) ?? new Documents<Doc>(collection, this.callServer);
    this.collections.set(collection, known);
    return known;
  }

  take(message: DocumentMessage): void {
    this.arrived.push(message);
    this.timer ??= setTimeout(() => this.flush(), batch);
  }

  /** Shows the page all that has come. */
  flush(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    const messages = this.arrived;
    this.arrived = [];
    runInAction(() => {
      for (const message of messages) {
        this.missing.get(message.collection)?.delete(message.id);
        this.documents(message.collection).apply(message);
      }
    });
  }

  /** The server sends everything anew. */
  beginRenewal(): void {
    this.flush();
    this.missing = new Map([...this.collections].map(([name, documents]) => [name, new Set(documents.ids())]));
  }

  /** What has not come again is gone. */
  endRenewal(): void {
    this.flush();
    runInAction(() => {
      for (const [collection, ids] of this.missing) {
        for (const id of ids) this.documents(collection).apply({ msg: 'removed', collection, id });
      }
    });
    this.missing.clear();
  }
}
