import { id } from '../src/platform/ddp/arguments.server';
import { caller, runAs } from '../src/platform/ddp/caller.server';
import { methods } from '../src/platform/ddp/contract.server';
import { WireClient } from './wire';

/** Lets the client of a test become anybody at once. Serve it beside the methods that the test is about. */
export const becoming = methods({
  become: { args: [id], may: () => true, run: (userId) => caller()?.signIn({ userId, session: userId }) },
});

/** Does something on the server as if this user had called. */
export const runFor = <T>(userId: string | null, work: () => T): T =>
  runAs({ userId, session: null, connectionId: 'any', address: '', signIn: () => {} }, work);

export async function clientOf(url: string, userId: string): Promise<WireClient> {
  const client = await WireClient.connect(url);
  await client.call('become', userId);
  return client;
}
