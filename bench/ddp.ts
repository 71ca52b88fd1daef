import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { request } from 'node:http';
import type { Socket } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { WebSocket } from 'ws';
import { toText } from '../src/platform/values';
import makeEmptyDatabase from '../test/empty-database';
import type { Measurement } from './measurement';

const subscribers = 1000;
const callers = 50;

/**
 * What the wire costs beside a bare `ws` that moves the same bytes. Both serve from processes of their own, and take
 * turns, so that whatever else the machine does meets both.
 */
export async function measureDdp(): Promise<Measurement[]> {
  await makeEmptyDatabase();
  const ours = await Subject.start('wire');
  const raw = await Subject.start('bare');
  const both = async (measure: (subject: Subject) => Promise<number>, times = 1) => {
    const best = { ours: Number.POSITIVE_INFINITY, raw: Number.POSITIVE_INFINITY };
    for (let time = 0; time < times; time++) {
      best.ours = Math.min(best.ours, await measure(ours));
      best.raw = Math.min(best.raw, await measure(raw));
    }
    return best;
  };
  try {
    const call = await both(timeOfCall, 6);
    // The first ones pay for what is made once and serves all.
    await both((subject) => subject.connect(100));
    const memory = await both((subject) => subject.connect(subscribers));
    const change = await both((subject) => subject.change(), 30);
    return [
      { what: `a trivial call, ${callers} clients at once`, ...call, unit: 'µs', aim: 2 * call.raw },
      { what: `one changed document for ${subscribers} subscribers`, ...change, unit: 'ms', aim: 3 * change.raw },
      { what: 'memory of an idle subscriber', ...memory, unit: 'kB', aim: 3 * memory.raw },
    ];
  } finally {
    await Promise.all([ours.stop(), raw.stop()]);
  }
}

/** A server of `ddp-server.ts`, with the clients that watch it. */
class Subject {
  private readonly clients: WebSocket[] = [];

  private constructor(
    private readonly process: ChildProcess,
    readonly port: number,
  ) {}

  static async start(kind: 'wire' | 'bare'): Promise<Subject> {
    const process = fork(fileURLToPath(new URL('ddp-server.ts', import.meta.url)), [kind]);
    const [port] = await once(process, 'message');
    return new Subject(process, port);
  }

  /** Adds clients that subscribe to one team, and returns by how many kB each of them makes the server grow. */
  async connect(count: number): Promise<number> {
    const before = await this.tell('memory');
    for (let client = 0; client < count; client++) this.clients.push(await this.subscriber());
    await pause(500);
    return ((await this.tell('memory')) - before) / count / 1024;
  }

  /** Milliseconds until a change has reached all clients. */
  async change(): Promise<number> {
    const all = Promise.all(this.clients.map((client) => once(client, 'message')));
    const start = performance.now();
    void this.tell('change');
    await all;
    const time = performance.now() - start;
    await pause(20);
    return time;
  }

  async stop(): Promise<void> {
    for (const client of this.clients) client.terminate();
    const ended = once(this.process, 'exit');
    this.process.send('stop');
    await ended;
  }

  private async tell(command: 'change' | 'memory'): Promise<number> {
    this.process.send(command);
    const [answer] = await once(this.process, 'message');
    return answer;
  }

  private async subscriber(): Promise<WebSocket> {
    const client = new WebSocket(`ws://127.0.0.1:${this.port}/websocket`);
    await once(client, 'open');
    client.send(toText({ msg: 'connect', version: '1', support: ['1'] }));
    await once(client, 'message');
    const last = new Promise<void>((resolve) => {
      client.on('message', (data) => {
        // The bare server sends back the request.
        if (/"(ready|sub)"/.test(String(data))) resolve();
      });
    });
    client.send(toText({ msg: 'sub', id: 'members', name: 'members', params: ['team'] }));
    await last;
    client.removeAllListeners('message');
    return client;
  }
}

/** Microseconds that a call takes while all callers always have one under way. */
async function timeOfCall({ port }: Subject): Promise<number> {
  const sockets = await Promise.all(Array.from({ length: callers }, () => openSocket(port)));
  const call = frame({ msg: 'method', id: '1', method: 'hello', params: ['somebody'] });
  const [first] = sockets as [Socket];
  await exchange(first, call);
  const { length } = await exchange(first, call);

  let calls = 0;
  for (const socket of sockets) {
    let missing = length;
    socket.on('data', (data) => {
      missing -= data.length;
      if (missing > 0) return;
      missing = length;
      calls++;
      socket.write(call);
    });
    socket.write(call);
  }
  await pause(200);
  calls = 0;
  const start = performance.now();
  await pause(1000);
  const time = performance.now() - start;
  for (const socket of sockets) socket.destroy();
  return (1000 * time) / calls;
}

/** A client that does next to nothing itself, so that the server sets the pace: it only counts the bytes that come. */
async function openSocket(port: number): Promise<Socket> {
  const headers = {
    connection: 'Upgrade',
    upgrade: 'websocket',
    'sec-websocket-version': '13',
    'sec-websocket-key': Buffer.alloc(16).toString('base64'),
  };
  const asked = request({ port, host: '127.0.0.1', path: '/websocket', headers });
  asked.end();
  const [, socket] = (await once(asked, 'upgrade')) as [unknown, Socket];
  await exchange(socket, frame({ msg: 'connect', version: '1', support: ['1'] }));
  return socket;
}

/** A short text frame with a mask of zeros, which leaves the text as it is. */
function frame(message: object): Buffer {
  const text = Buffer.from(toText(message));
  return Buffer.concat([Buffer.from([0x81, 0x80 + text.length, 0, 0, 0, 0]), text]);
}

/** Sends the bytes and returns what comes back until nothing more does. */
async function exchange(socket: Socket, bytes: Buffer): Promise<Buffer> {
  const chunks: Buffer[] = [];
  const collect = (chunk: Buffer) => chunks.push(chunk);
  socket.on('data', collect);
  socket.write(bytes);
  await pause(100);
  socket.off('data', collect);
  return Buffer.concat(chunks);
}
