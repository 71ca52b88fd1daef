/*
 * Runs the web server on one of two builds that lie side by side, and asks for files of both
 * before and after the other is removed.
 */
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { useSettingsOf } from '../../../test/settings';
import { openWeb } from './web.server';

const settings = useSettingsOf({});

test('pages that were open during an update still get the code of their build, until that is removed', async () => {
  const builds = join(settings.dataDir(), 'dist');
  // Each file contains the name of its build, so an answer shows which folder it came from. Both
  // must exist before `openWeb`, which lists the neighbouring folders once.
  for (const build of ['new', 'old']) {
    await mkdir(join(builds, build, 'assets'), { recursive: true });
    await writeFile(join(builds, build, 'index.html'), build);
    await writeFile(join(builds, build, `assets/home-${build}.js`), build);
  }
  const web = await openWeb(join(builds, 'new'));
  const address = await web.listen({ port: 0, host: '127.0.0.1' });
  const get = async (path: string) => {
    const answer = await fetch(address + path);
    return answer.ok ? `${await answer.text()} ${answer.headers.get('cache-control')}` : answer.status;
  };

  expect(await get('/assets/home-new.js')).toBe('new public, max-age=31536000, immutable');
  expect(await get('/assets/home-old.js')).toBe('old public, max-age=31536000, immutable');
  // No file has this path, so the page of the new build answers, which browsers must revalidate.
  expect(await get('/any/path')).toBe('new no-cache');
  // Earlier builds are looked up on disk at each request, so the removal shows without a restart.
  await rm(join(builds, 'old'), { recursive: true });
  expect(await get('/assets/home-old.js')).toBe(404);
  await web.close();
});
