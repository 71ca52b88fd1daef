/*
 * Checks the platform, the server's address and Node.js first, then builds the client, adds the
 * native project if its folder is missing, writes the declarations into it and syncs. The order
 * matters: declareNative reads files that `cap add` creates, and the sync copies the built client
 * into the project.
 */
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { declareNative } from './native';

// Makes the phone app's native project, or brings it up to date:
// SERVER_URL=https://monitor.example.org npm run phone -- android

const here = fileURLToPath(new URL('.', import.meta.url));
const [platform = ''] = process.argv.slice(2);
if (!['android', 'ios'].includes(platform)) stop('Say for which phones: npm run phone -- android, or ios');
if (!/^https?:\/\/[^/]+$/.test(process.env.SERVER_URL ?? ''))
  stop('SERVER_URL must be the address of the server, such as https://monitor.example.org');
if (Number(process.versions.node.split('.')[0]) < 22) stop('The phone app needs Node.js 22 or later to be built');

if (!existsSync(`${here}node_modules`)) run('npm', 'ci', '--no-audit', '--no-fund');
run('npx', 'vite', 'build', '--config', 'vite.config.ts');
if (!existsSync(`${here}${platform}`)) run('npx', 'cap', 'add', platform);
declareNative(here, platform);
run('npx', 'cap', 'sync', platform);
console.log(`The project is in phone/${platform}. To open it: cd phone && npx cap open ${platform}`);

function run(command: string, ...words: string[]): void {
  // On Windows npm and npx are scripts, which need a shell to start.
  const { status } = spawnSync(command, words, { cwd: here, stdio: 'inherit', shell: process.platform === 'win32' });
  // A command that a signal ended has a null status, which becomes exit code 1. No later step runs
  // after a failure.
  if (status !== 0) process.exit(status ?? 1);
}

function stop(reason: string): never {
  console.error(reason);
  process.exit(1);
}
