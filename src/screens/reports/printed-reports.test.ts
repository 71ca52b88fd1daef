/*
 * Prints reports from the gallery in a real browser and checks paper size, number of sheets,
 * overflow and page numbers. Phone windows are among the cases because the paper layout must not
 * depend on the window.
 */
import { expect, test } from 'vitest';
import { desktop, phone, useGallery } from '../../../test/browser';
import { printed } from '../../../test/pdf';

const gallery = useGallery();

const upright = [8.5, 11];
const across = [11, 8.5];

test.each([
  ['wellness-reports/a day of 60', phone, upright, 7],
  ['wellness-reports/a first week of 3', desktop, upright, 2],
  ['biometric-reports/Calyxa, a session of 60', phone, across, 12],
  ['biometric-reports/Calyxa, a day of 15 groups', desktop, across, 4],
  ['wellness-reports/a day of 15 groups', desktop, upright, 3],
  ['biometric-reports/Calyxa, a week of 60', desktop, across, 5],
])('%s printed from a window of %j fills its sheets and no other', async (name, size, paper, count) => {
  const page = await gallery.open(encodeURIComponent(name), { size });
  // The attribute appears once fonts are loaded and a further frame is drawn.
  await page.locator('#pdf-content-area[data-whole]').waitFor();
  const { pages, sizes } = await printed(page);
  expect(sizes).toEqual(Array.from({ length: count }, () => paper));
  const tooTall = await page
    .locator('.report--on-paper .sheet__content')
    .evaluateAll((all) => all.filter((content) => content.scrollHeight > content.clientHeight).length);
  expect(tooTall).toBe(0);
  // Sheets are numbered only when there are several, so each case needs a count of at least 2.
  for (const [index, text] of pages.entries()) expect(text).toContain(`Page ${index + 1} of ${count}`);
  await page.context().close();
});
