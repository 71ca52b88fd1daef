/*
 * Checks the linter's import rules on a small tree of sources made for it. The table gives each
 * file its content and the one rule it must break, or none. Everything is written to a temporary
 * folder beside copies of the project's Biome configuration and plugin, the linter runs once over
 * the whole, and each test then picks its own file's diagnostics from that shared result.
 */
import { spawnSync } from 'node:child_process';
import { cp, mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, test } from 'vitest';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Each file, and whether the linter takes its import. */
const files: Record<string, [line: string, fault?: string]> = {
  'src/platform/ids.ts': ["export { roster } from '../model/roster/roster';", 'noRestrictedImports'],
  'src/model/roster/roster.ts': ["export const roster = () => import('../../ui/theme');", 'noRestrictedImports'],
  'src/ui/theme.ts': ["export type { Router } from '../frame/router';", 'noRestrictedImports'],
  'src/frame/router.ts': ["export type { Login as Router } from '../screens/signin/login';", 'noRestrictedImports'],
  'src/screens/signin/login.ts': ["export type { App as Login } from '../../app/client';", 'noRestrictedImports'],
  'src/screens/signin/fine.ts': ["export type { Router } from '../../frame/router';"],
  'src/screens/signin/dialog.ts': ["export type { DialogProps } from '@mui/material/Dialog';", 'noRestrictedImports'],
  'src/app/client.ts': ["export type { Login as App } from '../screens/signin/login';"],

  'src/model/team.server.ts': ["export { one } from './one.server';"],
  'src/model/team.client.ts': ["export { one } from './one.server';", 'plugin'],
  'src/model/team.ts': ["import { type One, one } from './one.server';\nexport const two: One = one;", 'plugin'],
  'src/model/all.ts': ["export * from './one.server';", 'plugin'],
  'src/model/lazy.ts': ["export const one = () => import('./one.server');", 'plugin'],
  'src/model/typed.ts': ["import type { One } from './one.server';\nexport const two: One = 1;"],
  'src/model/one.server.ts': ['export const one = 1;\nexport type One = number;'],

  'src/ui/hen.ts': ["import { egg } from './egg';\nexport const hen = () => egg;", 'noImportCycles'],
  'src/ui/egg.ts': ["import { hen } from './hen';\nexport const egg = () => hen;", 'noImportCycles'],
};

let folder = '';
let found: { category: string; location: { path: string | { file: string } } }[] = [];

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'layers-'));
  await mkdir(join(folder, '.git'));
  // Lets the tree use the project's packages without a copy. Removing the folder later takes away
  // the link, not what it points to.
  await symlink(join(root, 'node_modules'), join(folder, 'node_modules'));
  for (const name of ['biome.json', 'scripts/server-imports.grit']) await cp(join(root, name), join(folder, name));
  await writeFile(join(folder, '.gitignore'), 'node_modules');
  // All files must be there before the linter runs, as they import each other: `hen.ts` and
  // `egg.ts` only form a cycle together.
  for (const [name, [line]] of Object.entries(files)) {
    await mkdir(dirname(join(folder, name)), { recursive: true });
    await writeFile(join(folder, name), `${line}\n`);
  }
  const linter = join(root, 'node_modules/@biomejs/biome/bin/biome');
  // The faults are expected, and `spawnSync` doesn't throw when the linter exits with an error for
  // them. Without the last option Biome cuts the list of diagnostics short, and some files would
  // seem to have no fault.
  const { stdout } = spawnSync(process.execPath, [linter, 'lint', '--reporter=json', '--max-diagnostics=none'], {
    cwd: folder,
    encoding: 'utf8',
  });
  found = JSON.parse(stdout).diagnostics;
});

afterAll(() => rm(folder, { recursive: true }));

test.each(Object.entries(files))('imports follow the layers in %s', (name, [, fault]) => {
  // The path comes as a text or as an object with `file`; as JSON, both can be searched for the
  // name.
  const faults = found.filter(({ location }) => JSON.stringify(location.path).includes(name));
  // Only the last part of a category counts, so `lint/style/noRestrictedImports` becomes
  // `noRestrictedImports`. The whole list is compared: a second diagnostic fails the test as well
  // as a missing one.
  expect(faults.map(({ category }) => category.split('/').at(-1))).toEqual(fault ? [fault] : []);
});
