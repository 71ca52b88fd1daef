import { fork } from 'node:child_process';
import { once } from 'node:events';
import { Socket } from 'node:net';
import { fileURLToPath } from 'node:url';
import type { EmbeddedDatabase } from '../src/platform/store/embedded.server';

/** Starts the process that lends databases before all tests, and ends it after them. */
export default async function lendDatabases(): Promise<() => Promise<void>> {
  const lender = fork(fileURLToPath(new URL('database-lender.ts', import.meta.url)), { execArgv: ['--import', 'tsx'] });
  const [port] = await once(lender, 'message');
  process.env.DATABASE_LENDER = String(port);
  return async () => {
    const ended = once(lender, 'exit');
    lender.disconnect();
    await ended;
  };
}

/** An empty embedded database that runs already, until it is closed. Only the tests have one, not what is measured. */
export async function borrowDatabase(): Promise<Pick<EmbeddedDatabase, 'connect' | 'close'> | undefined> {
  const lender = process.env.DATABASE_LENDER;
  if (!lender) return undefined;
  const loan = new Socket().connect(Number(lender), '127.0.0.1');
  const [port] = await once(loan, 'data');
  return {
    connect: () => new Line(Number(port)),
    close: async () => {
      const closed = once(loan, 'close');
      loan.end();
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
