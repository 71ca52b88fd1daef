import { spawn, spawnSync } from 'node:child_process';
import { lookup } from 'node:dns/promises';
import { once } from 'node:events';
import { accessSync, constants, existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { fileURLToPath } from 'node:url';

// Installs the packages that the lock file names, unless all of them are here. It runs before anything else on a fresh
// clone, so it uses nothing but Node.js.

const root = fileURLToPath(new URL('..', import.meta.url));
const isWindows = process.platform === 'win32';
const signals = ['SIGINT', 'SIGTERM', 'SIGHUP'];
const [major = 0, minor = 0] = process.versions.node.split('.').map(Number);

if (major < 20 || (major === 20 && minor < 19))
  stop(`This program needs Node.js 20.19 or later; this is ${process.version}`);
if (!isInstalled()) {
  console.log('Installing packages …');
  const isOnline = await isSourceKnown();
  const options = ['--include=dev', '--no-audit', '--no-fund', `--loglevel=${isOnline ? 'error' : 'silent'}`];
  // Without a network only what was loaded before can be had, and trying again takes minutes.
  const failure = await install(['ci', ...options, ...(isOnline ? [] : ['--fetch-retries=0'])]);
  const reason = isOnline ? failure : 'they come from the network, which this machine can’t reach';
  if (failure !== undefined) stop(`The packages could not be installed${reason ? `: ${reason}` : ''}`);
}

/**
 * Returns why npm failed, if it did. No signal stops npm, and it would work on behind the next start: so a signal to this process
 * ends it with all that it has started.
 * @param {string[]} words
 */
async function install(words) {
  const npm = spawn('npm', words, { ...surroundings(), stdio: ['ignore', 'inherit', 'inherit'], detached: !isWindows });
  const ended = once(npm, 'close').then(
    ([status]) => (status === 0 ? undefined : ''),
    (error) => error.message,
  );
  let stoppedBy;
  const end = (signal) => {
    stoppedBy = signal;
    try {
      if (isWindows) npm.kill();
      else process.kill(-npm.pid, 'SIGKILL');
    } catch {
      // It has just ended by itself.
    }
  };
  for (const signal of signals) process.once(signal, end);
  const failure = await ended;
  for (const signal of signals) process.off(signal, end);
  if (stoppedBy) process.kill(process.pid, stoppedBy);
  return failure;
}

function surroundings() {
  return { cwd: root, shell: isWindows, env: { ...process.env, ...placeForDownloads() } };
}

/** Whether this machine finds the place from which npm loads packages. */
async function isSourceKnown() {
  try {
    const { stdout } = spawnSync('npm', ['config', 'get', 'registry'], { ...surroundings(), encoding: 'utf8' });
    await lookup(new URL(stdout.trim()).hostname);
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
    ([path, { version, optional }]) =>
      // Packages for other machines are optional and stay away. What npm lists may be gone since.
      path === '' || optional || (installed[path]?.version === version && existsSync(`${root}/${path}/package.json`)),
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
