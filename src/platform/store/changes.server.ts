import { log } from '../log.server';
import type { Doc } from './documents';

/** One stored change of one document. `before` is absent for a new document, `after` for a removed one. */
export interface Change {
  collection: string;
  id: string;
  before?: Doc;
  after?: Doc;
}

/**
 * Somebody who wants the changes of a collection. With `key`, only those of documents that hold one of the values in the field,
 * before or after the change, on its own or in a list.
 */
interface Watcher {
  collection: string;
  key?: { field: string; values: readonly string[] } | undefined;
  changed: (change: Change) => void;
}

/** A collection's watchers, found by what they look for, so that a change costs nothing to all the others. */
class Watchers {
  private readonly all = new Set<Watcher>();
  /** Clients know thousands of ids, and most of them have one watcher: it stands there without a set around it. */
  private readonly byField = new Map<string, Map<string, Watcher | Set<Watcher>>>();

  add(watcher: Watcher): void {
    const { key } = watcher;
    if (!key) return void this.all.add(watcher);
    const found = this.byField.get(key.field) ?? new Map<string, Watcher | Set<Watcher>>();
    this.byField.set(key.field, found);
    for (const value of key.values) {
      const known = found.get(value);
      if (known instanceof Set) known.add(watcher);
      else found.set(value, known && known !== watcher ? new Set([known, watcher]) : watcher);
    }
  }

  remove(watcher: Watcher): void {
    const { key } = watcher;
    if (!key) return void this.all.delete(watcher);
    const found = this.byField.get(key.field);
    for (const value of key.values) {
      const known = found?.get(value);
      if (known instanceof Set) known.delete(watcher);
      if (known === watcher || (known instanceof Set && known.size === 0)) found?.delete(value);
    }
    if (found?.size === 0) this.byField.delete(key.field);
  }

  of({ before, after }: Change): Set<Watcher> {
    const all = new Set(this.all);
    for (const [field, found] of this.byField) {
      for (const value of [...valuesOf(before, field), ...valuesOf(after, field)]) {
        const known = found.get(value);
        if (known instanceof Set) for (const watcher of known) all.add(watcher);
        else if (known) all.add(known);
      }
    }
    return all;
  }
}

const watched = new Map<string, Watchers>();

/** Calls the watcher for each change from now on, until the returned function is called. */
export function watch(watcher: Watcher): () => void {
  const watchers = watched.get(watcher.collection) ?? new Watchers();
  watched.set(watcher.collection, watchers);
  watchers.add(watcher);
  return () => watchers.remove(watcher);
}

/**
 * Hands changes on in the order in which they were stored. Watchers do no more than take note. One that fails, such as on
 * a question that no document can be held against, is not the writer's trouble, nor that of the others.
 */
export function publish(changes: readonly Change[]): void {
  for (const change of changes) {
    for (const watcher of watched.get(change.collection)?.of(change) ?? []) {
      try {
        watcher.changed(change);
      } catch (error) {
        log.error(`A change in ${change.collection} could not be followed`, error);
      }
    }
  }
}

function valuesOf(doc: Doc | undefined, field: string): string[] {
  const value = doc && (doc as unknown as Record<string, unknown>)[field];
  if (typeof value === 'string') return [value];
  return Array.isArray(value) ? value.filter((item) => typeof item === 'string') : [];
}
