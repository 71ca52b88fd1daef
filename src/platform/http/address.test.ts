import { once } from 'node:events';
import { createServer, get } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { readSettings, useSettings } from '../settings.server';
import { addressOf } from './address.server';

const server = createServer((request, response) => response.end(addressOf(request)));

// Port 0 lets the system choose a free one, which each test reads from the server.
beforeAll(() => once(server.listen(0, '127.0.0.1'), 'listening'));
afterAll(() => server.close());

test.each([
  ['without a proxy the header of one is ignored', 'false', '10.0.0.1', '127.0.0.1'],
  ['behind a proxy it is the one that the proxy names', 'true', '10.0.0.1', '10.0.0.1'],
  ['behind a proxy what the client itself wrote in the header is ignored', 'true', '1.2.3.4, 10.0.0.1', '10.0.0.1'],
  ['a request that came around the proxy has its own', 'true', '', '127.0.0.1'],
])('the address of a caller: %s', async (_, trust, forwarded, address) => {
  useSettings(readSettings({ TRUST_PROXY: trust }));
  const { port } = server.address() as AddressInfo;
  const [response] = await once(get({ port, headers: { 'x-forwarded-for': forwarded } }), 'response');
  expect(String(await response.setEncoding('utf8').toArray())).toBe(address);
});
