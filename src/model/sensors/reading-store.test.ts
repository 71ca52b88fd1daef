/*
 * Tries the reading store from end to end against a local HTTP server that notes each request and
 * answers from a prepared list. Each attempt stubs the address, imports the client anew and reads
 * the outcome from what was printed. The client module keeps its first store together with that
 * store's address, so modules are reset between attempts.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => {
  vi.unstubAllEnvs();
  vi.resetModules();
  vi.restoreAllMocks();
});

/** What the browser's console says after the attempt. */
async function tried(host: string): Promise<string> {
  // Must come before the first `getClient`, which reads the address once and keeps it.
  vi.stubEnv('BIOMETRICS_API_URL', host);
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  const { DataClient, testBiometricsApi } = await import('./reading-store.client');
  expect(DataClient.getClient()).toBe(DataClient.getClient());
  await testBiometricsApi();
  return log.mock.calls.flat().join(' ');
}

test('a sensor reading is sent to the outside service, where one is set', async () => {
  const asked: { url: string | undefined; body: string }[] = [];
  // Taken in order: the first attempt gets a count of 1, the second an error that `mutate` throws
  // and the trial prints.
  const answers = ['{"data":{"addBiometricReading":{"insertedCount":1}}}', '{"errors":[{"message":"It is full"}]}'];
  const service = createServer(async (request, response) => {
    asked.push({ url: request.url, body: await text(request) });
    response.end(answers.shift());
  }).listen(0, '127.0.0.1');
  await once(service, 'listening');
  const host = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;

  expect(await tried(host)).toContain('addBiometricReading Successfully inserted (1) documents {"data"');
  expect(asked[0]?.url).toBe('/dev/graphql');
  const { query, variables } = JSON.parse(asked[0]?.body ?? '');
  expect(query).toContain('addBiometricReading(reading: $reading) { insertedCount }');
  expect(variables.reading).toMatchObject({ counter: 99, moduleTime: expect.stringMatching(/^\d{4}-.*Z$/) });

  vi.resetModules();
  expect(await tried(host)).toContain('addBiometricReading error Error: It is full');
  service.close();

  vi.resetModules();
  expect(await tried('')).toContain('Successfully inserted (0) documents');
  // Still the two requests from before: the third attempt printed a count of 0 without sending
  // anything.
  expect(asked).toHaveLength(2);
});
