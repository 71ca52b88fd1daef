import { makeWay } from '../ddp/callers.server';

/** The service was reached and said no. */
export class Refused extends Error {
  constructor(
    service: string,
    readonly status: number,
    reason = '',
  ) {
    super(`${service} refused with ${`${status} ${reason}`.trim()}`);
  }
}

interface Post {
  /** How failures name the service. Its address stays out of them, as it may hold a password. */
  service: string;
  url: string;
  body: string | URLSearchParams;
  headers?: Record<string, string>;
}

/** Posts to an outside service and gives its answer, or fails when it doesn't accept or keeps silent. */
export async function post({ service, url, body, headers }: Post): Promise<string> {
  makeWay();
  // A redirect would lose the message and still look like success.
  const signal = AbortSignal.timeout(15_000);
  const request = fetch(url, { method: 'POST', body, headers, signal, redirect: 'error' });
  const response = await request.catch((error: Error) => {
    const { message } = error.cause instanceof Error ? error.cause : error;
    throw new Error(`${service} can't be reached: ${message}`);
  });
  if (!response.ok) {
    await response.body?.cancel();
    throw new Refused(service, response.status, response.statusText);
  }
  return response.text();
}

export const json = { 'content-type': 'application/json' };
