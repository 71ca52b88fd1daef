import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const dist = join(root, 'dist');
const sources = ['src', 'public', 'index.html', 'vite.config.ts', 'package-lock.json'];
const serverOnly = /\.(server|test)\.tsx?$/;
/** Settings that become part of the client. */
export const clientSettings = [
  'APP_STORE_URL',
  'PLAY_STORE_URL',
  'SHOW_DEMO',
  'LIVE_HEART_RATE_ACCOUNT_ID',
  'LIVE_EMG_TRANSMITTER',
  'STUN_HOST',
  'BIOMETRICS_API_URL',
];
const week = 7 * 24 * 60 * 60 * 1000;

/**
 * The folder with the client built from the present sources. Each state of them has a folder of its own, so that
 * nothing changes under a server that is running.
 * @returns {string}
 */
export function buildClient() {
  const name = fingerprint();
  const folder = join(dist, name);
  if (!existsSync(folder)) {
    console.log('Building the client …');
    const building = `${folder}.${process.pid}`;
    const vite = join(root, 'node_modules/vite/bin/vite.js');
    // Several may build at once, such as the tests of a fresh clone: each has a folder of its own, so none needs a lock.
    const options = ['--outDir', building, '--bypass-lock', '--logLevel', 'warn'];
    const { status } = spawnSync(process.execPath, [vite, 'build', ...options], {
      cwd: root,
      stdio: 'inherit',
      env: { ...process.env, NODE_ENV: 'production' },
    });
    if (status !== 0) throw new Error('The client could not be built');
    try {
      renameSync(building, folder);
    } catch (error) {
      // Another process may have built the same meanwhile.
      if (!existsSync(folder)) throw error;
      rmSync(building, { recursive: true });
    }
    removeOld(name);
  }
  return folder;
}

function fingerprint() {
  const hash = createHash('sha256');
  for (const name of clientSettings) hash.update(`${process.env[name] ?? ''}\0`);
  for (const file of sources.flatMap(filesIn)) {
    hash.update(`${file}\0`);
    hash.update(readFileSync(join(root, file)));
  }
  return hash.digest('hex').slice(0, 16);
}

/** @param {string} path @returns {string[]} */
function filesIn(path) {
  const found = statSync(join(root, path), { throwIfNoEntry: false });
  if (!found) return [];
  if (!found.isDirectory()) return serverOnly.test(path) ? [] : [path];
  return readdirSync(join(root, path))
    .sort()
    .flatMap((name) => filesIn(`${path}/${name}`));
}

/** @param {string} current */
function removeOld(current) {
  for (const name of readdirSync(dist)) {
    const folder = join(dist, name);
    const built = statSync(folder, { throwIfNoEntry: false })?.mtimeMs ?? Date.now();
    if (name !== current && Date.now() - built > week) rmSync(folder, { recursive: true, force: true });
  }
}
