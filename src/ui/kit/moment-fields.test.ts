/*
 * Types into date and time fields of a real browser, key by key, and reads back what they hold
 * once they are left. `type` presses the keys and `at` finds a field by its exact label; the clubs
 * are stored once, before the first test opens a page. Whole values must stay, and half typed ones
 * must give way to the old value.
 */
import type { Locator, Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { desktop, useBrowsers } from '../../../test/browser';
import { storeClubs } from '../../../test/clubs';

const program = useBrowsers();
beforeAll(storeClubs);

/** Key by key from the field's first part, as somebody does who came by the Tab key, and on to the next field. */
async function type(field: Locator, keys: string[]): Promise<void> {
  // A part that is full passes the focus on to the next one, so no separators are pressed. Leaving
  // the field comes last, because that is when a half typed value is put back.
  await field.focus();
  for (const key of keys) await field.page().keyboard.press(key);
  await field.blur();
}
const at = (page: Page, label: string) => page.getByLabel(label, { exact: true });

// The keys go in as month, day and year. 12010026 gives the year 0026, which lies before the first
// day allowed, 2000-01-01, so the old date comes back.
test.each<[what: string, becomes: string, typed: string[]]>([
  ['the keys 01152027', '2027-01-15', [...'01152027']],
  ['the keys 12012026', '2026-12-01', [...'12012026']],
  ['the keys 12010026', 'what it was', [...'12010026']],
  ['a Backspace', 'what it was', ['Backspace']],
  ['a Backspace in each part', 'what it was', ['Backspace', 'Tab', 'Backspace', 'Tab', 'Backspace']],
])('after %s the date of a session is %s', async (_, becomes, typed) => {
  const page = await program.open({ path: '/main/coach/teamsession/add', userId: 'ann' });
  const date = at(page, 'Team Session Date');
  const before = await date.inputValue();
  await type(date, typed);
  expect(await date.inputValue()).toBe(becomes === 'what it was' ? before : becomes);
});

test('a time is typed over another one, and only an optional one can be emptied', async () => {
  const page = await program.open({ path: '/main/coach/teamsession/add', userId: 'ann' });
  const time = at(page, 'Start Time');
  await type(time, [...'0130P']);
  expect(await time.inputValue()).toBe('13:30');
  await type(time, ['Backspace', 'Tab', 'Backspace', 'Tab', 'Backspace']);
  expect(await time.inputValue()).toBe('13:30');

  await page.goto('/main/coach/announcements/add');
  await page.getByLabel('Send Later').check();
  const optional = at(page, 'Time?');
  await type(optional, [...'11']);
  // While an hour stands alone, the value is empty and `badInput` is true. It turns false once
  // leaving the field has wiped the lone 11.
  expect(await optional.evaluate((field: HTMLInputElement) => field.validity.badInput)).toBe(false);
  await type(optional, [...'1159P']);
  expect(await optional.inputValue()).toBe('23:59');
  // Firefox empties all parts of a half typed field when this changes.
  const written = await optional.getAttribute('value');
  await optional.press('Backspace');
  expect(await optional.getAttribute('value')).toBe(written);
  // One empty part among filled ones is bad input, not an emptied field, so 23:59 returns. Three
  // empty parts, as typed next, count as emptied and clear the time.
  await optional.blur();
  expect(await optional.inputValue()).toBe('23:59');
  await type(optional, ['Backspace', 'Tab', 'Backspace', 'Tab', 'Backspace']);
  await page.getByText('Without a time it is sent at once.').waitFor();
});

test('the days of the team reports can be typed, too', async () => {
  const page = await program.open({ path: '/main/coach/teamreports', userId: 'ann' });
  await type(at(page, 'Start Date'), [...'03152024']);
  await page.getByText('03/15/2024').waitFor();
});

test('a day of a report’s range takes the other one along only where it ends up beyond it', async () => {
  const page = await program.open({ path: '/main/coach/settings/reports/monthly-load/lions', userId: 'ann' });
  const days = [at(page, 'Start Date'), at(page, 'End Date')] as const;
  const [start, end] = days;
  const range = () => Promise.all(days.map((day) => day.inputValue()));
  await type(start, [...'12052025']);
  await type(end, [...'12202025']);
  // On the way to December it is January for a moment.
  await type(end, [...'12152025']);
  // The 1 of 12 makes the end 2025-01-20 for a moment, which is before the start. The start must
  // not stay behind in January.
  expect(await range()).toEqual(['2025-12-05', '2025-12-15']);
  await type(start, [...'12252025']);
  expect(await range()).toEqual(['2025-12-25', '2025-12-25']);
});

test('with letters of 150 % the name of a date is not hidden by its value', async () => {
  const page = await program.open({ path: '/main/coach/teamsession/add', userId: 'ann' });
  await page.addStyleTag({ content: 'html { font-size: 150% !important }' });
  const label = page.locator('label', { hasText: 'Team Session Date' });
  const isOnTop = () =>
    label.evaluate((name) => {
      const { left, bottom } = name.getBoundingClientRect();
      return document.elementFromPoint(left + 10, bottom - 4) === name;
    });
  expect(await isOnTop()).toBe(true);
  // Nor does it shine through the form's buttons, below which it scrolls.
  const size = page.viewportSize() ?? desktop;
  const bottom = await label.evaluate((name) => name.getBoundingClientRect().bottom);
  // The window now ends 10 pixels below the label, so the probed point is still inside it, 14
  // pixels above the lower edge.
  await page.setViewportSize({ ...size, height: Math.round(bottom) + 10 });
  expect(await isOnTop()).toBe(false);
});
