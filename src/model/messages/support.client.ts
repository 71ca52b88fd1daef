import { remote } from '../../platform/server.client';
import type { supportMethods } from './support.server';

const server = remote<typeof supportMethods>();

export const { sendFeedbackEmail, sendDidNotReceiveTextEmail } = server;

/** What is to be said of a mail that is "sent" where the server has nobody to give it to. */
export async function whereMailIs(): Promise<string> {
  const hasMailServer = await server.hasMailServer({}).catch((error) => console.error(error));
  return hasMailServer === false ? 'No mail server is set up: you find it in the outbox.' : '';
}

/**
 * Writes into the server's log how far the page has come. Nobody waits for it, one that is lost does no harm, and codes and
 * tokens are never part of it.
 */
export function logserver(report: unknown): void {
  server.logserver(report).catch(() => {});
}
