import { spawnSync } from 'node:child_process';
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
  const { status, error } = spawnSync('npm', ['ci', '--include=dev', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
    env: { ...process.env, ...placeForDownloads() },
  });
  if (status !== 0) stop(`The packages could not be installed${error ? `: ${error.message}` : ''}`);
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
