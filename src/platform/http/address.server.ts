import type { IncomingMessage } from 'node:http';
import { settings } from '../settings.server';

/** The address that a request comes from. Only the last hop that a proxy notes is its own: the client can write the others. */
export function addressOf(request: IncomingMessage): string {
  const forwarded = settings().trustProxy ? request.headers['x-forwarded-for'] : undefined;
  return forwarded?.toString().split(',').at(-1)?.trim() || (request.socket.remoteAddress ?? '');
}

/** The name by which a browser knows this server, without a port, which a proxy may leave out. */
export function hostOf({ headers: { host } }: IncomingMessage): string | undefined {
  return hostnameIn(`http://${host}`);
}

/** Whether a link is opened by a page of this server, or by a program, which names no page. */
export function isOwnPage(request: IncomingMessage): boolean {
  const { origin } = request.headers;
  if (origin === undefined) return true;
  const host = hostnameIn(origin);
  return host !== undefined && [hostOf(request), hostnameIn(settings().rootUrl)].includes(host);
}

const hostnameIn = (url: string): string | undefined => (URL.canParse(url) ? new URL(url).hostname : undefined);
