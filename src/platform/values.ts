import EJSON from 'ejson';

/**
 * Values as text, on the wire as in the database: JSON in which dates, not-a-number, infinity and binary data
 * keep their kind, so that absent, `null` and not-a-number stay three different things. What documents are mostly made of
 * is written and read here, in half the library's time; the library does the rest.
 */
export const toText = (value: unknown): string => JSON.stringify(coded(value));

/** `mend` gets the JSON's own values, before any of them has become another one. */
export function fromText(text: string, mend = (value: unknown) => value): unknown {
  const value = mend(JSON.parse(text));
  // Only values that JSON lacks are written with a `$` key.
  return text.includes('"$') ? decoded(value) : value;
}

/** PostgreSQL takes neither the character NUL nor half a surrogate pair: a replacement character stands for them. */
export const storableText = (text: string): string => text.replaceAll('\0', '\ufffd').toWellFormed();

/** Whether a stored document can hold the value as it is. */
export const isStorable = (value: unknown): boolean => typeof value !== 'string' || value === storableText(value);

function coded(value: unknown): unknown {
  if (typeof value === 'number') return Number.isFinite(value) ? value : EJSON.toJSONValue(value);
  if (typeof value === 'function' || typeof value === 'bigint') return undefined;
  if (typeof value !== 'object' || value === null) return value;
  if (value instanceof Date) return { $date: value.getTime() };
  if (Array.isArray(value)) return value.map(coded);
  if (Object.getPrototypeOf(value) !== Object.prototype) return EJSON.toJSONValue(value);
  // Most objects hold nothing that JSON lacks, and are written as they are.
  let written: Record<string, unknown> | undefined;
  const fields = value as Record<string, unknown>;
  for (const key in fields) {
    if (key.startsWith('$')) return EJSON.toJSONValue(value);
    const inner = fields[key];
    // Whoever reads it could take it for what all objects inherit.
    const kept = key === '__proto__' ? undefined : coded(inner);
    if (kept === inner) continue;
    written ??= { ...fields };
    written[key] = kept;
  }
  return written ?? value;
}

/** Puts the values that JSON lacks in the place of what stands for them. */
function decoded(value: unknown): unknown {
  if (!isObject(value)) return value;
  if (Array.isArray(value)) return value.map(decoded);
  let isFirst = true;
  for (const key in value) {
    if (isFirst && key.startsWith('$') && Object.keys(value).length <= 2) return special(value);
    isFirst = false;
    const inner = value[key];
    if (isObject(inner)) value[key] = decoded(inner);
  }
  return value;
}

function special(value: Record<string, unknown>): unknown {
  // A date that is none is written as `null`, which the library reads as the first moment of 1970.
  if ('$date' in value && Object.keys(value).length === 1)
    return new Date((value.$date as number | null) ?? Number.NaN);
  return EJSON.fromJSONValue(value);
}

const isObject = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;
