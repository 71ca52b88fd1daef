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
  const harmless = isSuspect ? JSON.stringify(JSON.parse(text, harmlessValue)) : text;
  const message = fromText(harmless);
  if (typeof message !== 'object' || message === null) throw new Failure(400, 'Bad request');
  return message as ClientMessage;
}

/** More than any message of ours holds, and little enough to be read in a moment. */
const most = { levels: 500, values: 250_000 };

/** Whether going through the message would take all the stack, or hold up everybody else. */
function isTooMuch(json: string): boolean {
  // Most messages can't be: to count their brackets, those in texts too, is quick.
  if (json.length < most.values && countOf('{', json) + countOf('[', json) < most.levels) return false;
  let levels = 0;
  let values = 0;
  let isInText = false;
  for (let at = 0; at < json.length; at++) {
    const sign = json[at];
    if (sign === '"') isInText = !isInText;
    else if (isInText) at += sign === '\\' ? 1 : 0;
    else if (sign === '[' || sign === '{') levels++;
    else if (sign === ']' || sign === '}') levels--;
    else if (sign === ',') values++;
    if (levels > most.levels || values > most.values) return true;
  }
  return false;
}

function countOf(sign: string, text: string): number {
  let count = 0;
  for (let at = text.indexOf(sign); at >= 0; at = text.indexOf(sign, at + 1)) count++;
  return count;
}

function harmlessValue(key: string, value: unknown): unknown {
  if (key === '__proto__') return undefined;
  return typeof value === 'string' ? storableText(value) : value;
}
