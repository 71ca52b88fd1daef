import { remote } from '../../platform/server.client';
import type { supportMethods } from './support.server';

const server = remote<typeof supportMethods>();

export const { sendFeedbackEmail, sendDidNotReceiveTextEmail } = server;

/** Writes a report into the server's log. Nobody waits for it, and one that is lost does no harm. */
export function logserver(report: unknown): void {
  server.logserver(report).catch(() => {});
}
