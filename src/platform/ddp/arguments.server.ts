import { z } from 'zod';
import { isPlain } from '../store/documents';
import { isSensible } from '../time/spans';

/** The kinds of value that methods take. Every text and list has a bound, so that no call can hold up the server. */
export const id = z.string().min(1).max(200);
export const text = z.string().max(10_000);
/** Of a name and the like, which lists show by the thousand. */
export const shortText = text.max(200);
/** A file's content. */
export const longText = z.string().max(4_000_000);
export const number = z.number();
export const flag = z.boolean();
/** Whatever goes through the days up to one at the end of time never ends. */
export const date = z.date().refine(isSensible);
/** A date, or its text as a form has it, without an offset by the clocks of the team. */
export const dateOrText = z.union([
  date,
  text.refine((written) => !Date.parse(written) || isSensible(new Date(written))),
]);
/** Such as "17:30". */
export const clockTime = z.string().regex(/^([01]\d|2[0-3]):[0-5]\d$/);
export const ids = z.array(id).max(10_000);

/** A value that the caller may leave out. `undefined` in a list of arguments crosses the wire as `null`. */
export const optional = <S extends z.ZodType>(schema: S) => schema.nullish().transform((value) => value ?? undefined);

/** Which fields of a document are wanted: some dozens of names, so that no document is searched for thousands. */
export const fieldList = z.custom<Record<string, 0 | 1>>((value) => {
  if (!isPlain(value)) return false;
  const names = Object.keys(value);
  return names.length <= 50 && names.every((name) => /^[^$]{1,100}$/.test(name) && isShown(value[name]));
});

const isShown = (value: unknown) => value === 0 || value === 1;
