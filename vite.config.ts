import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, gzip } from 'node:zlib';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { clientSettings } from './scripts/build.js';

/**
 * Code that comes as one file. Whatever several screens share has a file of its own otherwise, and a phone in a weak network
 * waits longer for twenty small files than for one.
 */
const together = [
  { name: 'page', tags: ['$initial' as const], priority: 2 },
  // Players' screens need these too, and nothing else of a coach's.
  {
    name: 'pieces',
    test: /icons-material|src\/(ui\/kit\/(rows|states|card|tap|loaded|late)|platform\/time\/said-time)/,
    minShareCount: 2,
    priority: 1,
  },
  // The server has a coach's page bring these two along.
  { name: 'home', test: /team-summary-container/ },
];

export default defineConfig({
  plugins: [react(), compressed()],
  envPrefix: clientSettings,
  build: {
    emptyOutDir: true,
    chunkSizeWarningLimit: 1000,
    rolldownOptions: { output: { codeSplitting: { groups: together } } },
  },
});

/** Puts a compressed copy beside each text file of the build, which the server hands out as it is. */
function compressed(): Plugin {
  return {
    name: 'compressed',
    apply: 'build',
    async writeBundle({ dir = '' }) {
      const files = await readdir(dir, { recursive: true });
      await Promise.all(
        files.filter((file) => /\.(js|css|html|svg|json)$/.test(file)).map((file) => compress(join(dir, file))),
      );
    },
  };
}

async function compress(file: string): Promise<void> {
  const content = await readFile(file);
  await Promise.all([
    promisify(brotliCompress)(content).then((bytes) => writeFile(`${file}.br`, bytes)),
    promisify(gzip)(content).then((bytes) => writeFile(`${file}.gz`, bytes)),
  ]);
}
