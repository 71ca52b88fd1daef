import { once } from 'node:events';
import { mkdtemp, readdir, rm, symlink } from 'node:fs/promises';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { newId } from '../ids';
import { CannotOpen } from './cannot-open.server';

const prefix = 'in-use-';

/**
 * Keeps a folder to one process. The lock is a listening socket with a name of its own, so it ends with the process,
 * however that ends. Whoever comes listens first and then looks for others that answer: of two that start at once
 * at least one sees the other, and a socket that nobody answers on can be removed, as its name is never used again.
 */
export async function lockFolder(folder: string): Promise<() => Promise<void>> {
  // A socket's path may have about 100 characters, a folder's far more: the way through a short link always fits.
  const way = await mkdtemp(join(tmpdir(), 'lock-'));
  const here = join(way, 'f');
  await symlink(folder, here);
  try {
    const name = `${prefix}${newId(8)}`;
    const server = createServer((socket) => socket.destroy());
    server.listen(join(here, name));
    await once(server, 'listening');
    server.unref();
    for (const other of await readdir(folder)) {
      if (!other.startsWith(prefix) || other === name) continue;
      if (await answers(join(here, other))) {
        await new Promise((closed) => server.close(closed));
        throw new CannotOpen(`Another process is using the data folder ${folder}. End it first`);
      }
      await rm(join(folder, other), { force: true });
    }
    return async () => {
      await new Promise((closed) => server.close(closed));
      await rm(join(folder, name), { force: true });
    };
  } finally {
    await rm(way, { recursive: true, force: true });
  }
}

function answers(path: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(path);
    socket.once('connect', () => {
      socket.destroy();
      resolve(true);
    });
    // Any other error, such as a missing right, may hide a living owner.
    socket.once('error', (error: NodeJS.ErrnoException) =>
      resolve(!['ECONNREFUSED', 'ENOENT'].includes(error.code ?? '')),
    );
  });
}
