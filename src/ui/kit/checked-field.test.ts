/*
 * Runs the form for a new tag in a browser, from a missing name through an ambiguous number to a
 * stored record. The steps build on each other: each send that fails leaves the form open for the
 * next entry.
 */
import { beforeAll, expect, test } from 'vitest';
import { useBrowsers } from '../../../test/browser';
import { storeClubs } from '../../../test/clubs';
import { teamSessionTags } from '../../model/sessions/records.server';

const program = useBrowsers();
beforeAll(storeClubs);

test('a form says beside its fields what is missing or unclear, and stores a number with a comma as it was meant', async () => {
  const page = await program.open({ path: '/main/coach/tags/add', userId: 'ann' });
  const [name, load] = [page.getByLabel('Tag Name'), page.getByLabel('Default load per minute')];
  const send = () => page.getByRole('button', { name: 'Add New Tag' }).click();
  // Polls, since the focus may move a moment after the click.
  const hasFocus = (field: typeof name) => expect.poll(() => field.evaluate((one) => one === document.activeElement));
  await send();
  await page.getByText('Tag name is required.').waitFor();
  await hasFocus(name).toBe(true);
  await name.pressSequentially('Sprints');
  // Typing adds to what is there, so the field is emptied first.
  await load.fill('');
  await load.pressSequentially('1,000');
  await page.getByText('Please enter this number without a comma.').waitFor();
  await send();
  await hasFocus(load).toBe(true);
  await load.fill('');
  await load.pressSequentially('2,5');
  await send();
  // One record in the list also proves that the two earlier sends stored nothing.
  await expect.poll(() => teamSessionTags.find({})).toMatchObject([{ name: 'Sprints', defaultLoadPerMinute: 2.5 }]);
});
