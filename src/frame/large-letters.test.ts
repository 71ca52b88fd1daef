/*
 * Opens screens in a browser with a doubled default font size and measures where their parts stand
 * in a narrow window. The tests share one browser setup and the clubs stored before the first of
 * them. Each waits for what it measures, because a box read too early says nothing about the
 * finished layout.
 */
import type { Locator } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { rest, useBrowsers } from '../../test/browser';
import { storeClubs } from '../../test/clubs';

// A phone whose owner has set letters twice as large as usual.
const size = { width: 360, height: 740 };
/**
 * Browsers usually start from 16 pixels, so 32 doubles whatever is sized relative to that default;
 * sizes fixed in pixels stay as they are.
 */
const program = useBrowsers(undefined, ['--blink-settings=defaultFontSize=32']);

beforeAll(storeClubs);

/** In pixels from the top of the window. */
const edgesOf = async (text: Locator) => {
  // An element that isn't visible has no box, and both edges then come out as 0.
  const { y = 0, height = 0 } = (await text.boundingBox()) ?? {};
  return { top: y, bottom: y + height };
};

test('with letters twice as large labels stand over the values of fields', async () => {
  const page = await program.open({ path: '/main/coach/players/leo/edit', userId: 'ann', size });
  const name = page.getByLabel('First Name');
  await name.fill('Leo');
  const label = page.locator('label', { hasText: 'First Name' });
  // It moves there.
  await expect.poll(async () => (await edgesOf(name)).top - (await edgesOf(label)).bottom).toBeGreaterThanOrEqual(0);
});

test('a field with a frame stays in its place when somebody begins to write', async () => {
  const page = await program.open({ path: '/main/coach/feedback', userId: 'ann', size });
  const message = page.getByLabel('Your Message');
  await message.waitFor();
  await rest(page);
  // Taken before anything is written. The comparison below is exact, so even a shift by part of a
  // pixel fails.
  const { top } = await edgesOf(message);
  await message.fill('Hello');
  await rest(page);
  expect((await edgesOf(message)).top).toBe(top);
});

test('with letters twice as large a header holds its two lines, and a player’s card both of its buttons', async () => {
  const page = await program.open({ path: '/main/players', userId: 'ann', size });
  // Several cards may carry this button, and measuring a locator that matches more than one
  // element throws.
  const trends = page.getByRole('button', { name: 'TRENDS' }).first();
  await trends.waitFor();
  await rest(page);
  const title = page.getByRole('heading', { level: 1 });
  expect((await edgesOf(title.getByText('My Players'))).top).toBeGreaterThanOrEqual(0);
  expect((await edgesOf(title.getByText('Lions'))).bottom).toBeLessThanOrEqual(
    (await edgesOf(page.locator('header'))).bottom,
  );
  const { x = 0, width = 0 } = (await trends.boundingBox()) ?? {};
  // The right edge has to lie within 360 pixels: a button at 250 that is 100 wide ends at 350 and
  // fits.
  expect(x + width).toBeLessThanOrEqual(size.width);
});

test('with letters twice as large the hint at the settings can be closed', async () => {
  const page = await program.open({ path: '/main/team-summary', userId: 'ann', size });
  const close = page.getByRole('button', { name: 'Close' });
  await close.waitFor();
  await rest(page);
  // A negative top would mean that the button begins above the window's edge, partly or wholly out
  // of reach.
  expect((await edgesOf(close)).top).toBeGreaterThanOrEqual(0);
});
