import { z } from 'zod';

/** The kinds of value that methods take. Every text and list has a bound, so that no call can hold up the server. */
export const id = z.string().min(1).max(200);
export const text = z.string().max(10_000);
/** A file's content. */
export const longText = z.string().max(4_000_000);
export const number = z.number();
export const flag = z.boolean();
export const date = z.date();
export const ids = z.array(id).max(10_000);

/** A value that the caller may leave out. `undefined` in a list of arguments crosses the wire as `null`. */
export const optional = <S extends z.ZodType>(schema: S) => schema.nullish().transform((value) => value ?? undefined);

/** Which fields of a document are wanted. */
export const fieldList = z.record(z.string().regex(/^[^$]+$/), z.union([z.literal(0), z.literal(1)]));
