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
 */
interface WriteRules<T extends Doc> {
  /** What clients write: other fields and other values are refused. */
  fields: { [K in keyof Omit<T, '_id'>]?: z.ZodType };
  insert?: (doc: T) => Verdict;
  update?: {
    /** Who may change the document at all, asked before anything is done with what was sent. */
    of: (doc: T) => Verdict;
    to: (before: T, after: T) => Verdict;
  };
  remove?: (doc: T) => Verdict;
}

const refused = () => false;
const anyone = () => true;

/** Only ever one document, named by its id. */
const byId = z.strictObject({ _id: id });
const plain = z.union([z.string().max(200), z.number(), z.boolean()]);
const options = z.object({ upsert: z.literal(false).optional() }).nullish();

/** Takes what fits as it was sent: an emptied field stays `null`. */
const asSent = <T>(schema: z.ZodType) => z.custom<T>((value) => schema.safeParse(value).success);

/** The methods `/<collection>/insert`, `update` and `remove`, which return what they have stored, changed or removed. */
export function directWrites<T extends Doc>(
  collection: Collection<T>,
  { fields, insert = refused, update = { of: refused, to: refused }, remove = refused }: WriteRules<T>,
): Methods {
  const content = z.strictObject(fields as z.ZodRawShape);
  const modifier = z.strictObject({
    $set: content.partial().optional(),
    $pull: z.strictObject(Object.fromEntries(Object.keys(fields).map((name) => [name, plain.optional()]))).optional(),
  });
  /** Fails unless the rule allows it, which takes back what the transaction has written. */
  const demand = async (verdict: Verdict) => {
    if (!(await verdict)) throw new Failure(403, 'Access denied');
  };

  return {
    [`/${collection.name}/insert`]: {
      args: [asSent<NewDoc<T>>(content.extend({ _id: id.optional() }))],
      may: anyone,
      run: (sent: NewDoc<T>) =>
        transaction(async () => {
          const doc = { ...sent, _id: sent._id ?? newId() };
          await demand(insert(doc as unknown as T));
          return collection.insert(doc);
        }),
    },
    [`/${collection.name}/update`]: {
      args: [byId, asSent<Modifier<T>>(modifier), options],
      may: anyone,
      run: ({ _id }: Doc, change: Modifier<T>) =>
        transaction(async () => {
          const before = await collection.getLocked(_id);
          if (!before) return 0;
          await demand(update.of(before));
          await collection.updateOne({ _id } as Selector<T>, change);
          await demand(update.to(before, (await collection.get(_id)) ?? before));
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
