import { once } from 'node:events';
import { type IncomingMessage, request as plain } from 'node:http';
import { request as secure } from 'node:https';
import { text } from 'node:stream/consumers';
import { makeWay } from '../ddp/callers.server';
import { NotTaken, Refused } from './not-taken.server';
import { silence } from './silence.server';

interface Post {
  /** How failures name the service. Its address stays out of them, as it may hold a password. */
  service: string;
  whose?: string | undefined;
  url: string;
  body: string;
  headers: Record<string, string>;
  patience?: number | undefined;
}

/** Posts to an outside service and gives its answer, or fails when it doesn't accept or keeps silent. */
export async function post({ service, whose, url, body, headers, patience = silence.awaited }: Post): Promise<string> {
  makeWay();
  const signal = AbortSignal.timeout(patience);
  try {
    // Unlike `fetch` it waits for as long as it is told to.
    const request = (new URL(url).protocol === 'https:' ? secure : plain)(url, { method: 'POST', headers, signal });
    request.end(body);
    const [response]: IncomingMessage[] = await once(request, 'response');
    const answer = response ? await text(response) : '';
    const { statusCode = 0, statusMessage } = response ?? {};
    if (statusCode < 200 || statusCode > 299) throw new Refused(service, whose, statusCode, statusMessage);
    return answer;
  } catch (error) {
    if (error instanceof Refused) throw error;
    throw new NotTaken(service, whose, signal.aborted ? 'it keeps silent' : reasonOf(error));
  }
}

/** Where several addresses were tried in vain there is only a code. */
const reasonOf = (error: unknown): string =>
  error instanceof Error ? error.message || String((error as NodeJS.ErrnoException).code) : String(error);

export const json = { 'content-type': 'application/json' };
export const form = { 'content-type': 'application/x-www-form-urlencoded' };
