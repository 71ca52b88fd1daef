import { compareStructural, type ObservableMap, observable } from 'mobx';
import { newId } from '../ids';
import type { NewDoc } from '../store/collection.server';
import { arrange, type Doc, type FindOptions, type Modifier, matcher, type Selector } from '../store/documents';
import type { DocumentMessage } from './messages';

/** Calls a method of the server; fulfilled when the changes that it made are here. */
export type CallServer = (method: string, ...params: unknown[]) => Promise<unknown>;

/**
 * The documents of one collection that the server has sent to this client. Whoever reads them in an observer
 * or a reaction is told when what it read changes. Only the server changes them: the writes ask it to, and fail in a
 * collection that doesn't allow them.
 */
export class Documents<T extends Doc> {
  private readonly docs: ObservableMap<string, T> = observable.map<string, T>(undefined, { deep: false });

  constructor(
    private readonly name: string,
    private readonly callServer: CallServer,
  ) {}

  get(id: string | null | undefined): T | undefined {
    return id ? this.docs.get(id) : undefined;
  }

  find(selector: Selector<T> = {}, options: FindOptions<T> = {}): T[] {
    // Lists look for one document in each row: going through all of them each time would take a large team a second.
    const { _id } = selector;
    const asked = typeof _id === 'string' ? [this.docs.get(_id)] : [...this.docs.values()];
    return arrange(asked.filter((doc) => doc !== undefined).filter(matcher(selector)), options);
  }

  findOne(selector: Selector<T> = {}, options: FindOptions<T> = {}): T | undefined {
    return this.find(selector, { ...options, limit: 1 })[0];
  }

  /** Stores a new document and returns its id, which may be chosen here. */
  async insert(doc: NewDoc<T>): Promise<string> {
    const _id = doc._id ?? newId();
    await this.callServer(`/${this.name}/insert`, { ...doc, _id });
    return _id;
  }

  /** Changes the document and tells how many there are with this id, 0 or 1. */
  async update(_id: string, modifier: Modifier<T>): Promise<number> {
    return Number(await this.callServer(`/${this.name}/update`, { _id }, modifier));
  }

  /** Removes the document and tells how many there were with this id, 0 or 1. */
  async remove(_id: string): Promise<number> {
    return Number(await this.callServer(`/${this.name}/remove`, { _id }));
  }

  /** Ids of all documents, for whoever has to know which of them came again. */
  ids(): string[] {
    return [...this.docs.keys()];
  }

  apply(message: DocumentMessage): void {
    const { id } = message;
    const before = this.docs.get(id);
    if (message.msg === 'removed') this.docs.delete(id);
    else {
      const doc: Record<string, unknown> = { ...(message.msg === 'changed' && before), ...message.fields, _id: id };
      if (message.msg === 'changed') for (const name of message.cleared ?? []) delete doc[name];
      // What comes again as it was, after a broken link, makes nobody draw again.
      if (before && compareStructural(before, doc)) return;
      this.docs.set(id, doc as unknown as T);
    }
  }
}
