import { log } from '../platform/log.server';
import { WrongSetting } from '../platform/settings.server';
import { CannotOpen } from '../platform/store/cannot-open.server';
import { type ServerOptions, startServer } from './server';

/** Milliseconds for what is running when the server is to end. */
const patience = 10_000;

/** Runs the server as this process. What stops its start is told in one line, and a signal ends it in good order. */
export async function runServer(options: ServerOptions): Promise<void> {
  try {
    const server = await startServer(process.env, options);
    console.log(`Ready: open ${server.url}`);
    const end = async () => {
      log.info('Stopping; running calls may finish');
      // Whatever runs the server kills it soon after. What is stored stays, and what isn't whole is taken back.
      setTimeout(() => {
        log.end('Some calls took too long to wait for');
        process.exit();
      }, patience);
      await server.stop();
      process.exit();
    };
    for (const signal of ['SIGTERM', 'SIGINT'] as const) {
      // A second signal ends the process at once.
      process.once(signal, end);
    }
  } catch (error) {
    failStart(error);
  }
}

export function failStart(error: unknown): never {
  console.error(explain(error));
  process.exit(1);
}

const reasons: Record<string, (error: NodeJS.ErrnoException & { port?: number; address?: string }) => string> = {
  EADDRINUSE: ({ port }) => `Port ${port} is taken by another program; choose one with PORT=…`,
  EADDRNOTAVAIL: ({ address }) => `This machine has no address ${address}; choose one with HOST=…`,
  // The answers of PostgreSQL to a wrong user, password or database, to a user without rights, and on a full disk.
  ...Object.fromEntries(['28000', '28P01', '3D000', '42501', '53100'].map((code) => [code, refused])),
};

function refused({ message }: Error): string {
  return `The database refuses this program: ${message}`;
}

function explain(error: unknown): string {
  if (error instanceof WrongSetting || error instanceof CannotOpen) return error.message;
  if (!(error instanceof Error)) return String(error);
  const { code = '', syscall } = error as NodeJS.ErrnoException;
  // The system's own refusals, such as a folder that may not be written, explain themselves.
  return (
    reasons[code]?.(error) ?? (syscall ? `The server can't start: ${error.message}` : (error.stack ?? error.message))
  );
}
