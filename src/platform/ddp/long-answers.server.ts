import { Failure } from '../failure';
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

/** Bytes. No page of ours can use the most. */
const large = 4 * 1024 * 1024;
const most = 16 * large;

/**
 * The bytes of the text: `before`, what `toText` gives for the value, and `after`. A large one goes on once `mayBeLarge` is
 * fulfilled.
 */
export async function writtenInPieces(
  [before, value, after]: [string, unknown, string],
  mayBeLarge: () => Promise<void> = async () => {},
): Promise<Buffer> {
  const written: Buffer[] = [];
  let length = 0;
  let text = before;
  let isLarge = false;
  const write = () => {
    const bytes = Buffer.from(text);
    written.push(bytes);
    length += bytes.length;
    text = '';
  };
  for (const part of partsOf(value)) {
    text += part;
    if (text.length < much) continue;
    write();
    if (length > most) throw new Failure(413, 'The answer is too long');
    if (length > large && !isLarge) {
      isLarge = true;
      await mayBeLarge();
    }
    await turn();
  }
  text += after;
  write();
  const whole = Buffer.allocUnsafe(length);
  let at = 0;
  for (const bytes of written) {
    at += bytes.copy(whole, at);
    if (isLarge) await turn();
  }
  return whole;
}
