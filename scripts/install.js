import { spawnSync } from 'node:child_process';
import { lookup } from 'node:dns/promises';
import { accessSync, constants, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { fileURLToPath } from 'node:url';

// Installs the packages that the lock file names, unless all of them are here. It runs before anything else on a fresh
// clone, so it uses nothing but Node.js.

const root = fileURLToPath(new URL('..', import.meta.url));
const [major = 0, minor = 0] = process.versions.node.split('.').map(Number);

if (major < 20 || (major === 20 && minor < 19))
  stop(`This program needs Node.js 20.19 or later; this is ${process.version}`);
if (!isInstalled()) {
  console.log('Installing packages …');
  const isOnline = await isSourceKnown();
  const options = ['--include=dev', '--no-audit', '--no-fund', `--loglevel=${isOnline ? 'error' : 'silent'}`];
  // Without a network only what was loaded before can be had, and trying again takes minutes.
  const { status, error } = npm(['ci', ...options, ...(isOnline ? [] : ['--fetch-retries=0'])], 'inherit');
  const reason = isOnline ? error?.message : 'they come from the network, which this machine can’t reach';
  if (status !== 0) stop(`The packages could not be installed${reason ? `: ${reason}` : ''}`);
}

/**
 * @param {string[]} words
 * @param {'inherit' | 'pipe'} stdio
 */
function npm(words, stdio) {
  return spawnSync('npm', words, {
    cwd: root,
    stdio,
    encoding: 'utf8',
    shell: process.platform === 'win32',
    env: { ...process.env, ...placeForDownloads() },
  });
}

/** Whether this machine finds the place from which npm loads packages. */
async function isSourceKnown() {
  try {
    await lookup(new URL(npm(['config', 'get', 'registry'], 'pipe').stdout.trim()).hostname);
    return true;
  } catch {
    return false;
  }
}

/** The user of a service may have no home folder, where npm keeps what it has loaded. */
function placeForDownloads() {
  try {
    accessSync(homedir(), constants.W_OK);
    return {};
  } catch {
    return { npm_config_cache: `${root}/.cache/npm` };
  }
}

function isInstalled() {
  const installed = packagesIn('node_modules/.package-lock.json');
  return Object.entries(packagesIn('package-lock.json')).every(
    // Packages for other machines are optional and stay away.
    ([path, { version, optional }]) => path === '' || optional || installed[path]?.version === version,
  );
}

/** @returns {Record<string, { version: string, optional?: boolean }>} */
function packagesIn(file) {
  try {
    return JSON.parse(readFileSync(`${root}/${file}`, 'utf8')).packages;
  } catch {
    return {};
  }
}

/** @param {string} reason */
function stop(reason) {
  console.error(reason);
  process.exit(1);
}
