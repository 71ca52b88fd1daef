/*
 * Runs the real `deploy/run` from a copy in a temporary folder, where small scripts take the place
 * of `docker`, `git` and `sleep`. `program` writes such a script, `configure` writes the settings
 * of one environment, and `run` starts the deployment with these scripts first on the path. It
 * gives back what the deployment printed and a log of the calls to Docker, and the tests judge by
 * these two, mostly by the order of the calls or by the absence of one.
 */
import { execFile } from 'node:child_process';
import { chmod, cp, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, test } from 'vitest';

/** `deploy/run` with a stand-in for Docker, which writes down what it is asked and answers as a test has it. */

let folder = '';

beforeEach(async () => {
  // Each test has a folder of its own, so it can change settings and add key files without
  // touching the repository or another test.
  folder = await mkdtemp(join(tmpdir(), 'deploy-'));
  await cp(fileURLToPath(new URL('../deploy', import.meta.url)), join(folder, 'deploy'), { recursive: true });
  await mkdir(join(folder, 'bin'));
  // Waiting takes no time.
  await program('sleep', '');
  // Whatever git is asked, it says v1.
  await program('git', 'echo v1');
  await configure('app', { MACHINE: 'new', DATABASE_URL: 'postgres://production' });
  // `app` and `app_old` share one database on two machines, which is why only one of them may work
  // with it at a time. `stage` has its own and names production's as the source of a copy.
  await configure('app_old', { MACHINE: 'old', DATABASE_URL: 'postgres://production' });
  await configure('stage', {
    MACHINE: 'new',
    DATABASE_URL: 'postgres://stage',
    PRODUCTION_DATABASE_URL: 'postgres://production',
  });
});

afterEach(() => rm(folder, { recursive: true }));

async function program(name: string, script: string): Promise<void> {
  await writeFile(join(folder, 'bin', name), `#!/usr/bin/env bash\n${script}\n`);
  // `writeFile` creates files that can't be executed.
  await chmod(join(folder, 'bin', name), 0o755);
}

/**
 * The file is written anew each time, so a test that configures an environment again has to repeat
 * the settings it wants to keep.
 */
const configure = (environment: string, set: Record<string, string>) =>
  writeFile(
    join(folder, 'deploy', environment, 'private.env'),
    Object.entries({ DOMAIN: `${environment}.example.org`, CONTACT: 'ann@example.org', ...set })
      .map(([name, value]) => `${name}=${value}\n`)
      .join(''),
  );

/** `answers` says what Docker answers to what its words hold, as the branches of a `case`. */
async function run(words: string[], answers: string, environment: NodeJS.ProcessEnv = {}) {
  const asked = join(folder, 'asked');
  // A `case` takes the first branch that fits, so the answers of a test go before the usual ones.
  // Each call becomes a line such as `old: stop standby`, with the database address in brackets if
  // one is set. For `cp -` the archive on standard input is listed too, which brings modes and
  // owners of the files into the log. A call that fits no branch succeeds and prints nothing.
  await program(
    'docker',
    `echo "\${DOCKER_HOST#ssh://}: $*\${DATABASE_URL:+ [$DATABASE_URL]}" >>"${asked}"
    case "$*" in
      ${answers}
      *'ps --all'*) echo server ;;
      *inspect*Health*) echo healthy 0 ;;
      'cp - '*) tar --list --verbose --numeric-owner >>"${asked}" ;;
    esac`,
  );
  // The folder `bin` has to come first, or the installed programs would be found before these.
  const env = { ...process.env, PATH: `${join(folder, 'bin')}:${process.env.PATH}`, ...environment };
  // This never rejects, since many tests expect a failure: the exit code ends up at the end of the
  // text, as in `failed with 3`.
  const said = await new Promise<string>((resolve) =>
    execFile(join(folder, 'deploy/run'), words, { env }, (error, out, failure) =>
      resolve(`${out}${failure}${error ? `failed with ${error.code}` : ''}`),
    ),
  );
  // There is no log when Docker was never called.
  return { said, asked: await readFile(asked, 'utf8').catch(() => '') };
}

test('production is updated while nothing else can take over its database, and by its own settings', async () => {
  await configure('app', { MACHINE: 'new', DATABASE_URL: 'postgres://production', APPLE_PUSH_KEY: '"push.p8"' });
  await writeFile(join(folder, 'deploy/app/push.p8'), 'a key');
  // The address in the caller's environment differs from the one in the settings, to show which of
  // them wins.
  const { said, asked } = await run(['app', 'up', 'v2'], "*'project=app_old '*) echo standby ;;", {
    DATABASE_URL: 'postgres://elsewhere',
  });
  expect(said).toContain('app answers at https://app.example.org');
  const steps = [
    'old: stop standby',
    'new: compose.* create ',
    '-r-------- 1000/1000 .* push.p8',
    'new: compose.* up ',
  ];
  // With the flag `s` a dot also matches line ends, so the steps must come in this order, whatever
  // is called between them.
  expect(asked).toMatch(new RegExp([...steps, 'inspect', 'old: start standby'].join('.*'), 's'));
  // The space after `app` leaves out the lines of `app_old`.
  const ofSite = asked.split('\n').filter((line) => line.includes('--project-name app '));
  expect(ofSite.join()).not.toContain('elsewhere');
});

test.each([
  [
    'stands by',
    "*inspect*) echo starting 0 ;; 'logs '*) echo 'This one stands by and takes over' ;;",
    "app doesn't answer",
  ],
  ['ends at each start', '*inspect*) echo starting 5 ;;', 'app fails at each start'],
])('production that %s isn’t taken for one that answers', async (_, answers, reason) => {
  // The branch for `app_old` goes first, so that the broader patterns of the rows can't catch that
  // question.
  const { said } = await run(['app', 'up', 'v2'], `*'project=app_old '*) echo standby ;; ${answers}`);
  expect(said).toContain(reason);
  // The last word comes from `run`, so the command that brings the old site back is the end of the
  // output, and the exit code isn't zero.
  expect(said).toMatch(/start again .*:\s+docker --host ssh:\/\/old start standby\s+failed/);
});

test.each([
  ['a version that isn’t there', "'image inspect'*) exit 1 ;;", {}, 'new has no version v2'],
  ['a key file that is missing', '', { APPLE_PUSH_KEY: 'push.p8' }, 'deploy/app/push.p8 is missing'],
  [
    'a machine that can’t be asked what stands by there',
    "'ps --quiet'*) exit 1 ;;",
    {},
    "machine of app_old can't be reached",
  ],
])('production goes on when an update comes upon %s', async (_, answers, set, reason) => {
  await configure('app', { MACHINE: 'new', DATABASE_URL: 'postgres://production', ...set });
  // Here the answers of the row go first: `ps --quiet` has to fail before the branch for `app_old`
  // can answer it.
  const { said, asked } = await run(['app', 'up', 'v2'], `${answers} *'project=app_old '*) echo standby ;;`);
  expect(said).toContain(reason);
  // Neither call in the log means that the update broke off before it touched a running container.
  expect(asked).not.toMatch(/ stop | create --force/);
});

/**
 * `DATABASE_URL` is also a part of `PRODUCTION_DATABASE_URL`, so production has to be asked about
 * in the first branch. Otherwise both would get the version of the stage.
 */
const versions = (production: number, stage: number) =>
  `*PRODUCTION_DATABASE_URL*psql*) echo ${production} ;; *DATABASE_URL*psql*) echo ${stage} ;;`;

test('a copy is made with the tools of production’s database, and the site is started again when that fails', async () => {
  const { said, asked } = await run(['stage', 'copy'], `${versions(15, 15)} *pg_dump*) exit 3 ;;`);
  // `server` is what the usual answer to `ps --all` names. The 15 in the image is the version that
  // production's database gave.
  expect(asked).toMatch(/stop server.*postgres:15 bash.*pg_dump.*start server/s);
  expect(said).toContain('failed with 3');
});

test.each([
  ['can’t be reached', '*psql*) exit 2 ;;', "can't be reached"],
  ['is too old', versions(17, 15), "can't take the data of production's PostgreSQL 17"],
])('a site whose database %s isn’t stopped for a copy', async (_, answers, reason) => {
  const { said, asked } = await run(['stage', 'copy'], answers);
  expect(said).toContain(reason);
  expect(asked).not.toContain('stop server');
});

test('production’s database isn’t replaced by itself', async () => {
  const own = 'postgres://production';
  // Both addresses are the same, so a copy would have the database as source and target at once.
  await configure('stage', { MACHINE: 'new', DATABASE_URL: own, PRODUCTION_DATABASE_URL: own });
  expect((await run(['stage', 'copy'], versions(15, 15))).said).toContain("production's own database");
});
