import type { IncomingMessage } from 'node:http';
import { settings } from '../settings.server';

/** The address that a request comes from. Only the last hop that a proxy notes is its own: the client can write the others. */
export function addressOf(request: IncomingMessage): string {
  const forwarded = settings().trustProxy ? request.headers['x-forwarded-for'] : undefined;
  return forwarded?.toString().split(',').at(-1)?.trim() || (request.socket.remoteAddress ?? '');
}
