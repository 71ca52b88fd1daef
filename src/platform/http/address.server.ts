import type { IncomingMessage } from 'node:http';
import { log } from '../log.server';
import { settings } from '../settings.server';

/** The address that a request comes from. Only the last hop that a proxy notes is its own: the client can write the others. */
export function addressOf(request: IncomingMessage): string {
  const noted = request.headers['x-forwarded-for'];
  const forwarded = settings().trustProxy ? noted : undefined;
  if (noted && !forwarded) tellOfProxy();
  return forwarded?.toString().split(',').at(-1)?.trim() || (request.socket.remoteAddress ?? '');
}

let isTold = false;

function tellOfProxy(): void {
  if (isTold) return;
  isTold = true;
  log.info('Requests come through a proxy, and all count as from one address. If it is yours, set TRUST_PROXY=true');
}

/** The names by which browsers know this server, without ports, which a proxy may leave out. */
export const ownHosts = ({ headers: { host } }: IncomingMessage): string[] => [
  ...new Set([`http://${host}`, settings().rootUrl].flatMap((url) => hostIn(url) ?? [])),
];

/** The page of the phone app comes with the app, which calls its place so: on Android and on iPhones. */
const phoneApps = ['https://localhost', 'capacitor://localhost'];

/** Whether a link is opened by a page of this server, by its phone app, or by a program, which names no page. */
export function isOwnPage(request: IncomingMessage): boolean {
  const { origin } = request.headers;
  return origin === undefined || phoneApps.includes(origin) || ownHosts(request).includes(hostIn(origin) ?? '');
}

const hostIn = (url: string): string | undefined => (URL.canParse(url) ? new URL(url).hostname : undefined);
