import EJSON from 'ejson';

/**
 * Values as text, on the wire as in the database: JSON in which dates, not-a-number, infinity and binary data
 * keep their kind, so that absent, `null` and not-a-number stay three different things.
 */
export const toText = (value: unknown): string => EJSON.stringify(value);

export function fromText(text: string): unknown {
  // Only values that JSON lacks are written with a `$` key.
  return text.includes('"$') ? EJSON.parse(text) : JSON.parse(text);
}
