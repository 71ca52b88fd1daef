import { mapInPieces } from '../pieces.server';
import { isPlain } from '../store/documents';
import { toText } from '../values';

/** Longer lists are written element by element, so that others have their turn in between. */
const few = 50;

const isLong = (value: unknown): value is unknown[] => Array.isArray(value) && value.length > few;

/** The same as `toText`, also for an answer of many thousand rows: those of a list, or of the lists in a record. */
export async function textInPieces(value: unknown): Promise<string> {
  if (isLong(value)) return `[${(await mapInPieces(value, (row) => toText(row) ?? 'null')).join(',')}]`;
  if (!isPlain(value) || !Object.values(value).some(isLong) || !Object.keys(value).every(isUsual)) return toText(value);
  const fields: string[] = [];
  for (const [name, inner] of Object.entries(value)) {
    if (inner !== undefined && typeof inner !== 'function')
      fields.push(`${JSON.stringify(name)}:${await textInPieces(inner)}`);
  }
  return `{${fields.join(',')}}`;
}

/** The names that mean something on the wire are left to `toText`. */
const isUsual = (name: string) => /^[a-z]/i.test(name);
