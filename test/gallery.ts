import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build, preview } from 'vite';
import { freePort } from './program';

/** The gallery of widgets on a free port. It isn't part of the app, so it's built here as the app is. */
export async function startGallery(): Promise<{ url: string; stop: () => Promise<void> }> {
  const outDir = await mkdtemp(join(tmpdir(), 'gallery-'));
  const quiet = { logLevel: 'warn' } as const;
  await build({ ...quiet, build: { outDir, rolldownOptions: { input: 'gallery.html' } } });
  const port = await freePort();
  const server = await preview({ ...quiet, build: { outDir }, preview: { host: '127.0.0.1', port } });
  return {
    url: `http://127.0.0.1:${port}`,
    stop: async () => {
      await server.close();
      await rm(outDir, { recursive: true });
    },
  };
}
