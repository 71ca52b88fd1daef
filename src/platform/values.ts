import EJSON from 'ejson';

/**
 * Values as text, on the wire as in the database: JSON in which dates, not-a-number, infinity and binary data
 * keep their kind, so that absent, `null` and not-a-number stay three different things.
 */
export const toText = (value: unknown): string => (isJson(value) ? JSON.stringify(value) : EJSON.stringify(value));

export function fromText(text: string): unknown {
  // Only values that JSON lacks are written with a `$` key.
  return text.includes('"$') ? EJSON.parse(text) : JSON.parse(text);
}

/** PostgreSQL takes neither the character NUL nor half a surrogate pair: a replacement character stands for them. */
export const storableText = (text: string): string => text.replaceAll('\0', '\ufffd').toWellFormed();

/** Whether JSON alone can write the value, which is several times quicker and what most messages are. */
function isJson(value: unknown): boolean {
  if (typeof value === 'number') return Number.isFinite(value);
  if (typeof value !== 'object' || value === null) return typeof value !== 'bigint' && typeof value !== 'function';
  if (Array.isArray(value)) return value.every(isJson);
  if (Object.getPrototypeOf(value) !== Object.prototype) return false;
  return Object.entries(value).every(([key, inner]) => !key.startsWith('$') && isJson(inner));
}
