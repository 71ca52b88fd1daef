import { Ambient } from '../ambient.server';
import { toText } from '../values';
import { watch } from './changes.server';
import { type Doc, matcher, type Selector } from './documents';
import { keyOf } from './live.server';

/** What was asked of the store: enough to know which changes would give another answer. */
interface Read<T extends Doc> {
  collection: { readonly name: string };
  selector: Selector<T>;
}

const reader = new Ambient<(read: Read<Doc>) => void>();

export function noteRead<T extends Doc>(read: Read<T>): void {
  reader.value?.(read as unknown as Read<Doc>);
}

/** Reads what may change without anybody having to decide again. */
export const unwatched = <T>(work: () => T): T => reader.run(() => {}, work);

/**
 * Runs the work and then calls `outdated`, once, as soon as a document changes that the work has read or would now
 * read. So whoever decides by stored facts (who may see a team, which players it has) decides again when they change.
 */
export async function whileCurrent<T>(
  work: () => Promise<T>,
  outdated: () => void,
): Promise<{ result: T; stop: () => void }> {
  const watching = new Map<string, () => void>();
  let stopped = false;
  const stop = () => {
    stopped = true;
    for (const end of watching.values()) end();
    watching.clear();
  };
  const note = ({ collection, selector }: Read<Doc>) => {
    const name = `${collection.name} ${toText(selector)}`;
    if (stopped || watching.has(name)) return;
    const matches = matcher(selector);
    watching.set(
      name,
      watch({
        collection: collection.name,
        key: keyOf(selector),
        changed: ({ before, after }) => {
          if (stopped || !((before && matches(before)) || (after && matches(after)))) return;
          stop();
          outdated();
        },
      }),
    );
  };
  try {
    return { result: await reader.run(note, work), stop };
  } catch (error) {
    stop();
    throw error;
  }
}
