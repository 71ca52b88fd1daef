import { remote } from '../../platform/server.client';
import type { supportMethods } from './support.server';

const server = remote<typeof supportMethods>();

export const { sendFeedbackEmail, sendDidNotReceiveTextEmail } = server;

/**
 * Writes into the server's log how far the page has come. Nobody waits for it, one that is lost does no harm, and codes and
 * tokens are never part of it.
 */
export function logserver(report: unknown): void {
  server.logserver(report).catch(() => {});
}
