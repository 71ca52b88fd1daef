import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll } from 'vitest';

interface Text {
  to: string;
  body: string;
}

interface TextService {
  url: () => string;
  /** All that it was to send since it was last told how to answer, with what it refused. */
  asked: () => readonly Text[];
  /** How it answers what comes next, one after the other: with a status, after so many milliseconds. The rest it takes at once. */
  answer: (...answers: { status?: number; after?: number }[]) => void;
}

/** Gives the tests of a file a service for text messages. */
export function useTextService(): TextService {
  let asked: Text[] = [];
  let answers: { status?: number; after?: number }[] = [];
  const server = createServer(async (request, response) => {
    asked.push(JSON.parse(await text(request)));
    const { status = 201, after = 0 } = answers.shift() ?? {};
    if (after) await pause(after);
    response.writeHead(status).end();
  });

  beforeAll(async () => void (await once(server.listen(0, '127.0.0.1'), 'listening')));
  afterAll(() => void server.close());

  return {
    url: () => `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    asked: () => asked,
    answer: (...next) => {
      asked = [];
      answers = next;
    },
  };
}
