import { z } from 'zod';
import { Failure } from '../failure';
import { newId } from '../ids';
import type { Collection, NewDoc } from '../store/collection.server';
import { transaction } from '../store/database.server';
import type { Doc, Modifier, Selector } from '../store/documents';
import { id } from './arguments.server';
import type { Methods } from './contract.server';

type Verdict = boolean | Promise<boolean>;

/**
 * Which writes of one document clients may make without an operation of its own. A kind without a rule is refused.
 * The rules judge the content too: a client may send documents of any shape.
 */
export interface WriteRules<T extends Doc> {
  insert?: (doc: T) => Verdict;
  update?: (before: T, after: T) => Verdict;
  remove?: (doc: T) => Verdict;
}

const refused = () => false;
const anyone = () => true;

const newDoc = z.looseObject({ _id: id.optional() });
/** Only ever one document, named by its id. */
const byId = z.strictObject({ _id: id });
const modifier = z.record(z.string(), z.record(z.string(), z.unknown()));
const options = z.object({ upsert: z.literal(false).optional() }).nullish();

/** The methods `/<collection>/insert`, `update` and `remove`, which answer what they have stored, changed or removed. */
export function directWrites<T extends Doc>(
  collection: Collection<T>,
  { insert = refused, update = refused, remove = refused }: WriteRules<T>,
): Methods {
  /** Fails unless the rule allows it, which takes back what the transaction has written. */
  const demand = async (verdict: Verdict) => {
    if (!(await verdict)) throw new Failure(403, 'Access denied');
  };

  return {
    [`/${collection.name}/insert`]: {
      args: [newDoc],
      may: anyone,
      run: (sent: NewDoc<T>) =>
        transaction(async () => {
          const doc = { ...sent, _id: sent._id ?? newId() };
          await demand(insert(doc as unknown as T));
          return collection.insert(doc);
        }),
    },
    [`/${collection.name}/update`]: {
      args: [byId, modifier, options],
      may: anyone,
      run: ({ _id }: Doc, change: Modifier<T>) =>
        transaction(async () => {
          const before = await collection.getLocked(_id);
          if (!before) return 0;
          await collection.updateOne({ _id } as Selector<T>, change);
          await demand(update(before, (await collection.get(_id)) ?? before));
          return 1;
        }),
    },
    [`/${collection.name}/remove`]: {
      args: [byId],
      may: anyone,
      run: ({ _id }: Doc) =>
        transaction(async () => {
          const doc = await collection.getLocked(_id);
          if (!doc) return 0;
          await demand(remove(doc));
          return collection.remove({ _id } as Selector<T>);
        }),
    },
  };
}
