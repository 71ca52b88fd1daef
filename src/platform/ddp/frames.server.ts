import { Failure } from '../failure';
import { fromText, storableText } from '../values';
import type { ClientMessage } from './messages';

/**
 * The message in a frame, without keys by which a value could change what all objects inherit, and with texts that the
 * store can look for.
 */
export function messageIn(text: string): ClientMessage {
  if (isTooMuch(text)) throw new Failure(400, 'Bad request');
  const isSuspect = /__proto__|\\u(005f|0000|d[89a-f])/i.test(text);
  const message = fromText(text, isSuspect ? harmless : undefined);
  if (typeof message !== 'object' || message === null) throw new Failure(400, 'Bad request');
  return message as ClientMessage;
}

/** More than any message of ours holds, and little enough to be read in a moment. */
const most = { levels: 500, values: 250_000, names: 10_000 };

/** Whether going through the message would take all the stack, or hold up everybody else. */
function isTooMuch(json: string): boolean {
  // Most messages can't be: to count their brackets, those in texts too, is quick.
  if (json.length < most.values && countOf('{', json) + countOf('[', json) < most.levels) return false;
  /** How many values lie between the brackets that are open. Only objects have a bound of their own. */
  const open: number[] = [];
  let values = 0;
  for (let at = 0; at < json.length; at++) {
    const sign = json[at];
    if (sign === '"') at = endOfText(json, at);
    else if (sign === '[' || sign === '{') open.push(sign === '{' ? 0 : -most.values);
    else if (sign === ']' || sign === '}') open.pop();
    else if (sign === ',') {
      values++;
      open.push((open.pop() ?? 0) + 1);
    }
    if (open.length > most.levels || values > most.values || (open.at(-1) ?? 0) > most.names) return true;
  }
  return false;
}

/** Where the text ends that begins here. A file of megabytes is one: looking at each of its signs would hold up everybody. */
function endOfText(json: string, start: number): number {
  for (let end = json.indexOf('"', start + 1); end >= 0; end = json.indexOf('"', end + 1)) {
    let first = end;
    while (json[first - 1] === '\\') first--;
    if ((end - first) % 2 === 0) return end;
  }
  return json.length;
}

function countOf(sign: string, text: string): number {
  let count = 0;
  for (let at = text.indexOf(sign); at >= 0; at = text.indexOf(sign, at + 1)) count++;
  return count;
}

/** What was just read, mended in its place. */
function harmless(value: unknown): unknown {
  if (typeof value === 'string') return storableText(value);
  if (Array.isArray(value)) for (const [index, inner] of value.entries()) value[index] = harmless(inner);
  else if (typeof value === 'object' && value !== null) {
    Reflect.deleteProperty(value, '__proto__');
    const fields = value as Record<string, unknown>;
    for (const name in fields) fields[name] = harmless(fields[name]);
  }
  return value;
}
