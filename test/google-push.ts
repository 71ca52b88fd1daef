import { generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll } from 'vitest';
import { settings, useSettings } from '../src/platform/settings.server';

interface Notice {
  token: string;
  data: Record<string, string>;
}

/**
 * Gives the tests of a file a push service for Android phones, which knows no phone called "gone" and has no time for "busy".
 * The returned function gives what it has taken since it was last asked.
 */
export function useGooglePush(): () => Notice[] {
  const taken: Notice[] = [];
  const server = createServer(async (request, response) => {
    const body = await text(request);
    if (request.url === '/token') return response.end('{"access_token":"pass","expires_in":3600}');
    const { message } = JSON.parse(body);
    const failure = { gone: 404, busy: 503 }[String(message.token)];
    if (failure) return response.writeHead(failure).end('{}');
    taken.push(message);
    return response.end('{}');
  });

  beforeAll(async () => {
    await once(server.listen(0, '127.0.0.1'), 'listening');
    const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    const key = generateKeyPairSync('rsa', { modulusLength: 2048 }).privateKey;
    const googlePush = { project: 'club', account: 'push@club.example', key, tokenUrl: `${url}/token`, url };
    useSettings({ ...settings(), googlePush });
  });

  afterAll(() => {
    server.close();
  });

  return () => taken.splice(0);
}
