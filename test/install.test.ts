/*
 * Runs a copy of `scripts/install.js` in a temporary folder where a fake `npm` comes first on the
 * PATH. Since its `npm ci` never returns, a start that exits with code 0 is one that found nothing
 * to install. The test first interrupts a start while a package is missing, then adds the package
 * and starts again.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cp, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const script = fileURLToPath(new URL('../scripts/install.js', import.meta.url));
const lock = JSON.stringify({ packages: { '': {}, 'node_modules/one': { version: '1.0.0' } } });
let folder: string;

/** A clone whose `npm ci` notes its process and goes on for ever, whatever signal comes. */
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'install-'));
  await mkdir(join(folder, 'scripts'));
  await cp(script, join(folder, 'scripts/install.js'));
  await writeFile(join(folder, 'package.json'), '{ "type": "module" }');
  await writeFile(join(folder, 'package-lock.json'), lock);
  const npm = `#!/bin/sh\ntrap '' INT TERM HUP\n[ "$1" = ci ] || exit 0\necho $$ > installing\nwhile :; do sleep 1; done\n`;
  await writeFile(join(folder, 'npm'), npm, { mode: 0o755 });
});
afterEach(() => rm(folder, { recursive: true }));

const install = () =>
  spawn(process.execPath, ['scripts/install.js'], {
    cwd: folder,
    env: { ...process.env, PATH: `${folder}${delimiter}${process.env.PATH}` },
  });

async function processOfNpm(): Promise<number> {
  return vi.waitFor(async () => {
    // The shell creates the file before it writes to it, so a read in between gives an empty text
    // and thus 0. Like a missing file, that makes `waitFor` try again.
    const id = Number(await readFile(join(folder, 'installing'), 'utf8'));
    expect(id).toBeGreaterThan(0);
    return id;
  });
}

const isRunning = (id: number): boolean => {
  try {
    // Signal 0 only checks that the process exists, and throws if it doesn't.
    return process.kill(id, 0);
  } catch {
    return false;
  }
};

test('whoever ends the first start ends the installation too, and packages that are missing are installed again', async () => {
  // npm lists what isn't there.
  await mkdir(join(folder, 'node_modules'));
  await writeFile(join(folder, 'node_modules/.package-lock.json'), lock);
  const interrupted = install();
  const ended = once(interrupted, 'close');
  const npm = await processOfNpm();
  interrupted.kill('SIGINT');
  expect(await ended).toEqual([null, 'SIGINT']);
  await vi.waitFor(() => expect(isRunning(npm)).toBe(false));

  await rm(join(folder, 'installing'));
  // Both lock files were equal from the start, so this folder is all that differs from the first
  // run.
  await mkdir(join(folder, 'node_modules/one'));
  await writeFile(join(folder, 'node_modules/one/package.json'), '{}');
  expect(await once(install(), 'close')).toEqual([0, null]);
});
