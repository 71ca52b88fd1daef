import { vi } from 'vitest';
import { WebSocket } from 'ws';

/** Lends the test what a page uses of its browser, with the endpoint as its server, until the globals are unstubbed. */
export function stubPage<T extends object>(url: string, more?: T) {
  const page = Object.assign(new EventTarget(), { location: { protocol: 'http:', host: new URL(url).host } }, more);
  vi.stubGlobal('window', page);
  vi.stubGlobal('WebSocket', WebSocket);
  return page;
}
