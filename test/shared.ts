import { fork } from 'node:child_process';
import { once } from 'node:events';
import { Socket } from 'node:net';
import { fileURLToPath } from 'node:url';
import type { EmbeddedDatabase } from '../src/platform/store/embedded.server';

/** Starts the process that the test files share, and ends it after them. */
export default async function startLender(): Promise<() => Promise<void>> {
  const lender = fork(fileURLToPath(new URL('lender.ts', import.meta.url)), { execArgv: ['--import', 'tsx'] });
  const [port] = await once(lender, 'message');
  process.env.TEST_LENDER = String(port);
  return async () => {
    const ended = once(lender, 'exit');
    lender.disconnect();
    await ended;
  };
}

/** Asks that process, which only the tests have, and not what is measured. */
async function ask(wanted: 'client' | 'database'): Promise<{ answer: string; socket: Socket } | undefined> {
  const lender = process.env.TEST_LENDER;
  if (!lender) return undefined;
  const socket = new Socket().connect(Number(lender), '127.0.0.1');
  socket.write(wanted);
  const [answer] = await once(socket, 'data');
  return { answer: String(answer), socket };
}

/** Has the client built, so that whoever needs it finds it. */
export async function haveClientBuilt(): Promise<void> {
  const asked = await ask('client');
  asked?.socket.destroy();
}

/** An empty embedded database that runs already, until it is closed. */
export async function borrowDatabase(): Promise<Pick<EmbeddedDatabase, 'connect' | 'close'> | undefined> {
  const loan = await ask('database');
  if (!loan) return undefined;
  const { answer, socket } = loan;
  return {
    connect: () => new Line(Number(answer)),
    close: async () => {
      const closed = once(socket, 'close');
      socket.end();
      await closed;
    },
  };
}

/** A connection to one port, wherever the driver means to go. */
class Line extends Socket {
  constructor(private readonly port: number) {
    super();
  }

  override connect(): this {
    return super.connect(this.port, '127.0.0.1');
  }
}
