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
  /** During a renewal, what has not come again of each document: all of it, or the fields with these names. */
  private missing = new Map<string, Map<string, 'all' | Set<string>>>();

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
      for (const message of messages) this.documents(message.collection).apply(this.besideMissing(message));
    });
  }

  /** The server sends everything anew, documents of several subscriptions in parts. */
  beginRenewal(): void {
    this.flush();
    this.missing = new Map(
      [...this.collections].map(([name, documents]) => [name, new Map(documents.ids().map((id) => [id, 'all']))]),
    );
  }

  /** What has not come again is gone. */
  endRenewal(): void {
    this.flush();
    runInAction(() => {
      for (const [collection, documents] of this.missing) {
        for (const [id, names] of documents) {
          const gone = names === 'all' ? { msg: 'removed' as const } : { msg: 'changed' as const, cleared: [...names] };
          this.documents(collection).apply({ ...gone, collection, id });
        }
      }
    });
    this.missing.clear();
  }

  /** The message such that what is still to come again stays until then. */
  private besideMissing(message: DocumentMessage): DocumentMessage {
    const { collection, id } = message;
    const documents = this.missing.get(collection);
    const missing = documents?.get(id);
    if (!documents || !missing) return message;
    if (message.msg === 'removed') {
      documents.delete(id);
      return message;
    }
    const before = this.documents(collection).get(id);
    const names = missing === 'all' ? new Set(Object.keys(before ?? {})) : missing;
    for (const name of ['_id', ...Object.keys(message.fields ?? {})]) names.delete(name);
    documents.set(id, names);
    return { ...message, fields: { ...(message.msg === 'added' && before), ...message.fields } };
  }
}
