import { type ObservableMap, observable } from 'mobx';
import { arrange, type Doc, type FindOptions, matcher, type Selector } from '../store/documents';
import type { DocumentMessage } from './messages';

/**
 * The documents of one collection that the server has sent to this client. Whoever reads them in an observer
 * or a reaction is told when what it read changes. They are read only: the server changes them.
 */
export class Documents<T extends Doc> {
  private readonly docs: ObservableMap<string, T> = observable.map<string, T>(undefined, { deep: false });

  get(id: string | null | undefined): T | undefined {
    return id ? this.docs.get(id) : undefined;
  }

  find(selector: Selector<T> = {}, options: FindOptions<T> = {}): T[] {
    return arrange([...this.docs.values()].filter(matcher(selector)), options);
  }

  findOne(selector: Selector<T> = {}, options: FindOptions<T> = {}): T | undefined {
    return this.find(selector, { ...options, limit: 1 })[0];
  }

  /** Ids of all documents, for whoever has to know which of them came again. */
  ids(): string[] {
    return [...this.docs.keys()];
  }

  apply(message: DocumentMessage): void {
    const { id } = message;
    if (message.msg === 'removed') this.docs.delete(id);
    else {
      const before = message.msg === 'changed' ? this.docs.get(id) : undefined;
      const doc: Record<string, unknown> = { ...before, ...message.fields, _id: id };
      if (message.msg === 'changed') for (const name of message.cleared ?? []) delete doc[name];
      this.docs.set(id, doc as unknown as T);
    }
  }
}
