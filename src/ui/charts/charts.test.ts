/*
 * Opens pages of a gallery of charts in a browser and checks what can be measured there: boxes of
 * texts, computed colours, figures with their dates and the width of a selection. The tests first
 * wait until something of the chart is drawn, because many of the reads that follow don't wait by
 * themselves. Where places or widths matter they also wait for the fonts, since letters that
 * arrive later change the layout. `illegible` does its measuring inside the page, while `drag` and
 * `swipe` make the same movement with a mouse and with a finger.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { phone, rest, useGallery } from '../../../test/browser';

const gallery = useGallery();

const sizes = { phone, desktop: { width: 1366, height: 768 } };

// `as const` keeps the names of the sizes as literal types, without which `sizes[size]` would not
// compile.
test.each([
  ['report-charts', 'phone', '100%'],
  ['report-charts', 'phone', '125%'],
  ['report-charts', 'desktop', '100%'],
  ['player-charts', 'phone', '125%'],
  ['player-charts', 'desktop', '100%'],
  ['live-charts', 'phone', '100%'],
] as const)('in %s on a %s with letters of %s every text is legible', async (name, size, letters) => {
  // Errors of the page and illegible texts end up in one list, so a failing run names them all
  // together.
  const faults: string[] = [];
  const page = await gallery.open(name, {
    size: sizes[size],
    onOpen: async (opened) => {
      opened.on('pageerror', ({ message }) => faults.push(message));
      // As a setting of the device, it's there before anything is drawn.
      await opened.addInitScript((fontSize) => {
        // The root element may not exist yet when an init script runs. By the time the ready state
        // changes it does, and its style can be set.
        document.addEventListener('readystatechange', () =>
          Object.assign(document.documentElement.style, { fontSize }),
        );
      }, letters);
    },
  });
  await page.locator('svg.chart text').first().waitFor();
  await page.evaluate(() => document.fonts.ready);
  await rest(page);
  // The source of `illegible` is sent to the page and runs there, so it can't use anything from
  // this module, not even the `texts` helper.
  faults.push(...(await page.evaluate(illegible)));
  expect(faults).toEqual([]);
});

/** The texts that touch another one of their chart, or that reach out of their card. Runs in the page. */
function illegible(): string[] {
  return [...document.querySelectorAll('svg.chart')].flatMap((chart) => {
    // A chart outside of a card gives undefined, and its texts are then only compared with each
    // other.
    const card = chart.closest('.card')?.getBoundingClientRect();
    // Slanting names lie in each other's boxes.
    const texts = [...chart.querySelectorAll('text:not([transform*=rotate])')].map((element) => ({
      text: `${element.textContent}`,
      box: element.getBoundingClientRect(),
    }));
    return texts.flatMap(({ text, box }, index) => {
      // Looking only at the texts after this one reports a pair once. Boxes count as touching when
      // they share more than 1 px across and more than 8 px in height, because a box is taller
      // than its letters: two boxes 16 px high at 0 and 10 share 6 px and pass, at 0 and 5 they
      // share 11 px and don't.
      const other = texts
        .slice(index + 1)
        .find(
          ({ box: next }) =>
            box.left < next.right - 1 &&
            next.left < box.right - 1 &&
            box.top + 4 < next.bottom - 4 &&
            next.top + 4 < box.bottom - 4,
        );
      const isOut = card && (box.left < card.left || box.right > card.right || box.bottom > card.bottom);
      return [
        ...(other ? [`${chart.id}: "${text}" lies on "${other.text}"`] : []),
        ...(isOut ? [`${chart.id}: "${text}" is cut`] : []),
      ];
    });
  });
}

/**
 * `allTextContents` doesn't wait and gives an empty list when nothing matches, so the chart has to
 * be drawn before this is called.
 */
const texts = (chart: Locator, selector: string) => chart.locator(selector).allTextContents();

test('the system’s high contrast leaves legends their colours, marks what is chosen, and loses no figure on its ground', async () => {
  const page = await gallery.open('report-charts', {
    onOpen: (opened) => opened.emulateMedia({ forcedColors: 'active', colorScheme: 'dark' }),
  });
  // The callback runs in the page and can't see `property` there, which is why it is handed over
  // as an argument.
  const drawnIn = (of: Locator, property: string) =>
    of.evaluateAll((all, name) => all.map((one) => getComputedStyle(one).getPropertyValue(name)), property);
  const compared = page.locator('.card', { hasText: 'Lines: three with a legend' });
  await compared.locator('path').first().waitFor();
  const black = 'rgb(0, 0, 0)';
  const legend = await drawnIn(compared.locator('.chart-legend i'), 'background-color');
  // Three legend colours and black make four only if the three differ from each other and none is
  // black. Two equal ones, or a black one, would leave three.
  expect(new Set([...legend, black]).size).toBe(4);
  // The paths may have further strokes; what counts is that each colour of the legend is found on
  // one of them.
  expect(await drawnIn(compared.locator('path'), 'stroke')).toEqual(expect.arrayContaining(legend));
  expect(await drawnIn(compared.locator('text'), 'fill')).not.toContain(black);
  const [chosen, other] = await drawnIn(page.locator('.either button'), 'background-color');
  // The system's palette decides on the colours themselves, so only their difference is checked.
  expect(chosen).not.toBe(other);
});

test('with the system’s high contrast the directions of a distance can be read', async () => {
  const page = await gallery.open('player-charts', {
    onOpen: (opened) => opened.emulateMedia({ forcedColors: 'active', colorScheme: 'dark' }),
  });
  // Reads the computed fill, as the attribute would not tell what the forced colours make of it.
  const fillOf = (of: Locator) => of.evaluate((drawn) => getComputedStyle(drawn).fill);
  const chart = page.getByRole('img', { name: 'Forward' }).first();
  // SVG paints in document order, so the first rectangle lies beneath the text and the later ones.
  const ground = await fillOf(chart.locator('rect').first());
  expect(await fillOf(chart.getByText('Forward'))).not.toBe(ground);
  expect(await fillOf(chart.locator('rect').last())).not.toBe(ground);
});

test('only loads above the limit turn red, and a day without load has no figure', async () => {
  const page = await gallery.open('report-charts');
  const chart = page.locator('#report_bar_graph_limits');
  await chart.waitFor();
  expect(
    await chart.locator('rect[fill^="#"]').evaluateAll((bars) => bars.map((bar) => bar.getAttribute('fill'))),
  ).toEqual(['#00A3DA', '#00A3DA', '#F34833', '#00A3DA']);
  // Four bars but three figures: the last bar is the day without load. Together with the colours
  // this sets the edge of the limit: 3000 is still blue, 3001 is red.
  expect(await texts(chart, '.chart__value')).toEqual(['2999', '3000', '3001']);
});

test('the load of recent days keeps the newest ones when it gets narrow, and shows the average that is chosen', async () => {
  const page = await gallery.open('report-charts');
  const chart = page.locator('#acute-chronic-load-graph-recent');
  const card = page.locator('.card', { has: chart });
  // The path data serves as a fingerprint of the average's line: another average gives other
  // points and so another string.
  const line = () => chart.locator('path[stroke="#F34833"]').getAttribute('d');
  await chart.locator('.chart__value').first().waitFor();
  await page.evaluate(() => document.fonts.ready);
  const wide = await texts(chart, '.chart__value');
  const week = await line();
  await card.getByRole('button', { name: '21-day' }).click();
  await expect.poll(line).not.toBe(week);

  await page.setViewportSize(phone);
  await expect.poll(async () => (await texts(chart, '.chart__value')).length).toBe(7);
  // The figures run from the oldest day to the newest, so the last seven of the wide chart are
  // those that must remain.
  expect(await texts(chart, '.chart__value')).toEqual(wide.slice(-7));
});

test('where bars are crowded each figure stands over the date of its own bar', async () => {
  const page = await gallery.open('report-charts', { size: phone });
  const chart = page.locator('#report_bar_graph_weeks');
  await chart.locator('.chart__value').first().waitFor();
  // The room for figures is measured anew once the letters are there.
  await page.evaluate(() => document.fonts.ready);
  await rest(page);
  const said = await chart.getAttribute('aria-label');
  // Picks the dates, such as 03/14, out of all texts of the chart, among which are also the
  // figures.
  const dates = (await texts(chart, 'text')).filter((text) => /^\d\d\/\d\d$/.test(text));
  const figures = await texts(chart, '.chart__value');
  // Fewer dates than bars shows that some were left out, without which the pairing below would
  // prove little.
  expect(dates.length).toBeLessThan(21);
  expect(figures).toHaveLength(dates.length);
  // The label of the chart says each figure with its date and so serves as the reference: the
  // figure at a place must be the one said for the date at the same place.
  for (const [place, date] of dates.entries()) expect(said).toContain(`${date}: ${figures[place]}`);
});

test('a running session’s graph goes on from its history without falling to zero', async () => {
  const page = await gallery.open('live-charts');
  const graph = page.locator('#session');
  await graph.locator('text').first().waitFor();
  expect(await texts(graph, 'text')).not.toContain('0');
});

test('the tip of a chart that tells of a whole team fits the window', async () => {
  const page = await gallery.open('report-charts', { size: phone });
  await page.locator('#report_line_graph_team').hover();
  const tip = await page.locator('.chart__tip').boundingBox();
  expect(tip?.y).toBeGreaterThanOrEqual(0);
  // Without a tip the sum is NaN, which is not less than or equal to anything, so a missing tip
  // fails instead of passing as one of height 0.
  expect((tip?.y ?? 0) + (tip?.height ?? Number.NaN)).toBeLessThanOrEqual(phone.height);
});

test.each([
  ['a mouse', drag],
  ['a finger', swipe],
])(
  'a selection made with %s hands back the bars that begin in it, and stays when the window changes',
  async (_, move) => {
    const page = await gallery.open('report-charts');
    const chart = page.locator('#report_bar_graph_day');
    await chart.locator('.visx-brush-selection').waitFor();
    // The bars find their final place once the letters are there.
    await page.evaluate(() => document.fonts.ready);
    await chart.scrollIntoViewIfNeeded();
    // The brush's overlay is a `visx-bar` too. Left in, it could shift the places by which the
    // bars are picked below.
    const bars = chart.locator('.visx-bar:not(.visx-brush-overlay)');
    // `nth` counts from 0, as do the numbers in "Bars 20 to 80". The foot of the first bar also
    // gives the height at which the pointer moves.
    const [first, last] = await Promise.all([bars.nth(20).boundingBox(), bars.nth(80).boundingBox()]);
    const [from = 0, to = 0] = [first?.x, last?.x];
    // From just before the left edge of the one bar to just after that of the other.
    await move(page, [from - 1, to - 20, to + 1], (first?.y ?? 0) + (first?.height ?? 0) - 2);
    await page.getByText('Bars 20 to 80 of 144').waitFor();
    // Only for the finger: a swipe with a single point has no way to go, so it is a touch that
    // starts and ends in place.
    if (move === swipe) {
      // A tap by the way takes nothing back.
      await swipe(page, [from + 40], (first?.y ?? 0) + (first?.height ?? 0) - 2);
      await page.getByText('Bars 20 to 80 of 144').waitFor();
    }

    // Measured against the whole width of the brush, so the value stays comparable when the window
    // changes.
    const share = async () => {
      const [selection, all] = await Promise.all([
        chart.locator('.visx-brush-selection').boundingBox(),
        chart.locator('.visx-brush-overlay').boundingBox(),
      ]);
      return (selection?.width ?? 0) / (all?.width ?? 1);
    };
    await page.setViewportSize({ width: 800, height: 700 });
    // Bars 20 to 80 are 61, as both ends count, which gives 0.42. One digit of precision allows a
    // deviation of less than 0.05, enough for edges that don't fall exactly on bars.
    await expect.poll(share).toBeCloseTo(61 / 144, 1);
    // The host may ask for the same selection again.
    await page.getByRole('button', { name: 'Select 40 to 80' }).click();
    // Bars 40 to 80 are 41, or 0.28, too far from 0.42 for the old selection to pass.
    await expect.poll(share).toBeCloseTo(41 / 144, 1);
  },
);

/**
 * The first place is where the button goes down. Each further one is reached in five steps, so the
 * chart gets moves in between and not one jump.
 */
async function drag(page: Page, [start = 0, ...way]: readonly number[], y: number): Promise<void> {
  await page.mouse.move(start, y);
  await page.mouse.down();
  for (const x of way) await page.mouse.move(x, y, { steps: 5 });
  await rest(page);
  await page.mouse.up();
}

async function swipe(page: Page, [start = 0, ...way]: readonly number[], y: number): Promise<void> {
  // Playwright's own touchscreen can only tap, so the touches go through the DevTools protocol,
  // which ties this helper to Chromium.
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Emulation.setTouchEmulationEnabled', { enabled: true });
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: start, y }] });
  for (const x of way) await devtools.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: [{ x, y }] });
  await rest(page);
  // The protocol wants the list empty at the end of a touch, since no finger is left on the
  // screen.
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
}

test('a chart that has gone no longer listens to what sensors send', async () => {
  const page = await gallery.open('live-charts');
  // Seeing 1 first matters: otherwise a chart that never listened would pass with 0 as well.
  await page.getByText('Listeners: 1').waitFor();
  await page.getByRole('button', { name: 'Remove' }).click();
  await page.getByText('Listeners: 0').waitFor();
});
