import { turn } from '../pieces.server';
import { isPlain } from '../store/documents';
import { toText } from '../values';

/** Characters that are written at a time, so that others have their turn in between. */
const much = 50_000;
/** Elements of a list that are written together. */
const few = 50;

const isLong = (value: unknown): value is unknown[] | string =>
  typeof value === 'string' ? value.length > much : Array.isArray(value) && value.length > few;

/** The names that mean something on the wire are left to `toText`. */
const isUsual = (name: string) => /^[a-z]/i.test(name);

/** Whether an answer may be of many thousand rows: a list or a long text, or a record with some. */
export const mayTakeLong = (answer: unknown): boolean =>
  isLong(answer) || (isPlain(answer) && Object.values(answer).some(isLong) && Object.keys(answer).every(isUsual));

/** What `toText` gives, in parts. */
function* partsOf(value: unknown): Generator<string> {
  if (!mayTakeLong(value)) return yield toText(value) ?? 'null';
  if (typeof value === 'string') {
    yield '"';
    for (let at = 0; at < value.length; at += much) yield JSON.stringify(value.slice(at, at + much)).slice(1, -1);
    return yield '"';
  }
  const isList = Array.isArray(value);
  let between = isList ? '[' : '{';
  for (const [name, inner] of Object.entries(value as object)) {
    if (!isList && (inner === undefined || typeof inner === 'function')) continue;
    yield isList ? between : `${between}${JSON.stringify(name)}:`;
    yield* isList ? [toText(inner) ?? 'null'] : partsOf(inner);
    between = ',';
  }
  yield isList ? ']' : '}';
}

/** The bytes of the text: `before`, what `toText` gives for the value, and `after`. */
export async function writtenInPieces(before: string, value: unknown, after: string): Promise<Buffer> {
  const written: Buffer[] = [];
  let text = before;
  for (const part of partsOf(value)) {
    text += part;
    if (text.length < much) continue;
    written.push(Buffer.from(text));
    text = '';
    await turn();
  }
  return Buffer.concat([...written, Buffer.from(text + after)]);
}
