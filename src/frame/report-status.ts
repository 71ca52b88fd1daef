import { server } from '../platform/server.client';

/** Tells the server how far the page has come. Nobody waits for it, and codes and tokens are never part of it. */
export const reportStatus = (status: string | Readonly<Record<string, unknown>>): void =>
  void server()
    .call('logserver', status)
    .catch(() => {});
