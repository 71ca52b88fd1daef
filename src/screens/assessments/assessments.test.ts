/*
 * Plays whole recordings through in real browser pages, from the first reading to the file, the
 * mail, the replay and the deletion. Readings come either from the server's `muscleFeed`, which
 * the tests feed themselves, or from a simulated phone with its own transmitter. Links, answers
 * and the clock are disturbed on purpose to see that a recording survives. Since pages answer in
 * their own time, most checks wait or try again, and steps that depend on each other must keep
 * their order.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import { goOffline, interceptAnswers, phone, useBrowsers } from '../../../test/browser';
import { useClubs } from '../../../test/clubs';
import { withClock } from '../../../test/page-clock';
import { asPhoneApp } from '../../../test/phone-app';
import { samplesIn } from '../../model/assessments/assessment';
import { assessmentMethods } from '../../model/assessments/assessments.server';
import { takeAwaysOf } from '../../model/assessments/take-aways';
import { muscleFeed } from '../../model/sensors/live-feeds.server';
import type { EmgChannelsRecord } from '../../model/sensors/sensors';
import { settings } from '../../platform/settings.server';

const browsers = useBrowsers();
useClubs();

/**
 * A reading in which no muscle works; the tests spread it and set only the channels they care
 * about.
 */
const resting: EmgChannelsRecord = {
  ...{ quad_left: 0, quad_right: 0, ham_left: 0, ham_right: 0, glute_left: 0, glute_right: 0 },
  ...{ quad_frequency_left: 0, quad_frequency_right: 0, hamstring_frequency_left: 0 },
  ...{ hamstring_frequency_right: 0, glute_frequency_left: 0, glute_frequency_right: 0 },
};

test('the take-aways of an assessment have a dash in place of a ratio without muscle work', () => {
  // Taken twice, the left gives 402 and the right 0.8, shown as 1. The right's share is 0.8 of
  // 402.8, which rounds to 0%. Ratios that divide by hamstring or back work of 0 get a dash, while
  // glutes by quads is 0 divided by 402.8, thus 0.
  const work = { ...resting, quad_left: 201, quad_right: 0.4 };
  expect(takeAwaysOf([work, work])).toEqual({
    muscles: [
      ['Quads', '402 (100%)', '1 (0%)'],
      ['Hamstring', '0 (–)', '0 (–)'],
      ['Glutes', '0 (–)', '0 (–)'],
    ],
    ratios: [
      ['Front / Back', '–'],
      ['Quad / Hamstring', '–'],
      ['Glute / Hamstring', '–'],
      ['Glute / Quad', '0'],
    ],
  });
});

/**
 * The name has to match exactly, as "Play" would otherwise find "Replay" too.
 */
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
/**
 * The same words may stand in more than one place, and waiting for several elements at once would
 * fail.
 */
const says = (page: Page, text: string) => page.getByText(text).first().waitFor();

test('a recording in a browser is kept, named, mailed, found at the player’s page and played once more', async () => {
  const page = await browsers.open({ path: '/coach/players/leo/livemuscle', userId: 'ann', size: phone });
  const shown = (muscle: string) => page.locator(`[data-muscle="${muscle}"]`).getAttribute('fill-opacity');
  expect(await shown('quad_left')).toBe('0');
  await tap(page, 'Start New Recording');
  let sent = 0;
  // Readings go on coming until the recording is stopped, so it doesn't matter if the first are
  // sent before the page listens.
  const timer = setInterval(() => {
    muscleFeed.send({ data: { ...resting, quad_left: 200, quad_right: 100, ham_left: 150 } }, { playerId: 'leo' });
    // Another player's reading, far stronger: if it got through, the shares and sums checked below
    // would be wrong.
    muscleFeed.send({ data: { ...resting, quad_left: 9999 } }, { playerId: 'lea' });
    sent++;
  }, 50);
  // The right quad's 100 is half of the strongest channel's 200.
  await vi.waitFor(async () => expect(await shown('quad_right')).toBe('0.5'));
  // At 50 ms apart, this is about a second of readings.
  await vi.waitFor(() => expect(sent).toBeGreaterThan(20));
  await tap(page, 'Stop Recording');
  clearInterval(timer);
  await says(page, 'The recording is saved.');
  // 200 of 300 is 67% and 100 of 300 is 33%. The sums depend on how many readings were caught, so
  // only their shares are fixed.
  await page.getByRole('row', { name: /Quads \d+ \(67%\) \d+ \(33%\)/ }).waitFor();
  // Quads of 200 + 100 against a hamstring of 150 make 2, however many readings there are.
  await page.getByRole('row', { name: 'Quad / Hamstring 2' }).waitFor();

  await tap(page, 'Save As');
  await page.getByLabel('New Name').fill('squat 1.5');
  await tap(page, 'Rename');
  await tap(page, 'Email');
  await page.getByLabel('Email Address').fill('physio@club.example');
  await tap(page, 'Send Email');
  await says(page, 'The assessment was sent to physio@club.example.');
  const outbox = join(settings().dataDir, 'outbox');
  const [mail = ''] = await readdir(outbox);
  const [{ filename, content }] = JSON.parse(await readFile(join(outbox, mail), 'utf8')).attachments;
  // The points divide the parts of the file's name, so the one typed in "squat 1.5" has become a
  // hyphen.
  expect(filename).toMatch(/^\d+\.leo\.tap-leo\.assessment\.squat 1-5\.csv$/);
  // The total is 200 + 100 + 150.
  expect(samplesIn(content, 'UTC')[0]).toMatchObject({ quad_left: 200, total: 450 });

  await page.goto('/main/player/leo');
  await page.getByText('squat 1-5').click();
  // This page has the size of a phone but not its files, so renaming and deleting are not offered.
  await expect.poll(() => page.getByRole('menuitem').allTextContents()).toEqual(['View', 'Email']);
  await page.getByRole('menuitem', { name: 'View' }).click();
  await page.getByRole('row', { name: /Quads \d+ \(67%\)/ }).waitFor();
  const figures = () => page.getByRole('row').allInnerTexts();
  // The figures of the whole recording, taken before any replay, to compare with what is shown
  // after leaving one.
  const whole = await figures();
  await tap(page, 'Replay');
  await tap(page, 'Leave');
  await expect.poll(figures).toEqual(whole);
  await tap(page, 'Replay');
  await tap(page, 'Play');
  // The left quad is the strongest channel of the recording, so the replay shows it in full.
  await vi.waitFor(async () => expect(await shown('quad_left')).toBe('1'));
  await tap(page, 'Leave');
  await expect.poll(figures).toEqual(whole);
  await tap(page, 'Replay');
  await tap(page, 'Play');
  // At its end it can begin anew.
  await page.getByRole('button', { name: 'Play', exact: true }).waitFor();
  await tap(page, 'Leave');
  await tap(page, 'Close Assessment');
});

test('a recording ends by itself after half an hour, and outlives a broken link and the page', async () => {
  const page = await browsers.open({
    path: '/coach/players/lea/livemuscle',
    userId: 'ann',
    onOpen: withClock,
  });
  // Each works otherwise than the last, whose figures stay on show until the first of the next come.
  const record = async (strength: number) => {
    await tap(page, 'Start New Recording');
    // Each try sends a new reading, so one that the page was not yet listening for does no harm.
    await vi.waitFor(async () => {
      muscleFeed.send({ data: { ...resting, quad_left: 100 * strength } }, { playerId: 'lea' });
      // A reading of 50 has to show 0.5, and one of 25 has to show 0.25. The two differ, so the
      // second recording can't pass on the figures of the first.
      expect(await page.locator('[data-muscle="quad_left"]').getAttribute('fill-opacity')).toBe(String(strength));
    });
  };
  await record(0.5);
  await page.clock.fastForward('30:00');
  await says(page, 'The recording ended after 30 minutes. It is saved.');

  await record(0.25);
  await page.context().setOffline(true);
  // The page's clock is moved on so that it notices the broken link; the recording is stopped only
  // after it has said so.
  await page.clock.fastForward('01:00');
  await page.getByText('No connection').first().waitFor();
  await tap(page, 'Stop Recording');
  await says(page, 'The recording is saved here.');
  await tap(page, 'Save As');
  await page.getByLabel('New Name').fill('sprint');
  await tap(page, 'Rename');
  await page.getByLabel('New Name').waitFor({ state: 'detached' });
  await page.context().setOffline(false);
  // A full load of another page: the recording and its name must have been kept outside the page's
  // memory.
  await page.goto('/main/player/lea');
  await page.locator('.assessments__tile', { hasText: 'sprint' }).waitFor();
});

test('with Bluetooth off a recording says so and begins when it is back; one without a reading says that there is nothing', async () => {
  const page = await browsers.open({
    path: '/coach/players/leo/livemuscle',
    userId: 'ann',
    size: phone,
    onOpen: async (opened) => {
      await asPhoneApp(opened, { transmitters: ['tap-leo'] });
      // Runs before the page's own scripts, so the app finds Bluetooth off from its start.
      await opened.addInitScript(() => {
        simulatedPhone.isOff = true;
      });
    },
  });
  await tap(page, 'Start New Recording');
  await says(page, 'Bluetooth is off or not allowed.');
  await tap(page, 'Stop Recording');
  await says(page, 'Nothing was recorded');
  await tap(page, 'Start New Recording');
  await says(page, 'Bluetooth is off or not allowed.');
  const strength = () => page.locator('[data-muscle="quad_left"]').getAttribute('fill-opacity').then(Number);
  await page.evaluate(() => {
    simulatedPhone.isOff = false;
  });
  await vi.waitFor(async () => expect(await strength()).toBeGreaterThan(0));

  // The transmitter refuses to send on the next link.
  await page.evaluate(() => {
    // Only the next call is refused: the replacement puts the real function back before it throws.
    const { notify } = simulatedPhone;
    simulatedPhone.notify = async () => {
      simulatedPhone.notify = notify;
      throw new Error('refused');
    };
    simulatedPhone.lose('id-of-tap-leo');
  });
  const links = () => page.evaluate(() => simulatedPhone.counts.connections);
  // The first link, the one on which sending was refused, and the one made after that.
  await vi.waitFor(async () => expect(await links()).toBe(3));
  // The last figure stays on show while the link is gone, so only a changed one proves that
  // readings come again.
  const before = await strength();
  await vi.waitFor(async () => expect(await strength()).not.toBe(before));
  await tap(page, 'Stop Recording');
  await says(page, 'The recording is saved.');

  await goOffline(page);
  await tap(page, 'Email');
  await page.getByLabel('Email Address').fill('physio@club.example');
  await tap(page, 'Send Email');
  await says(page, 'This is sent as soon as there is a connection.');
  await page.context().setOffline(false);
  await says(page, 'The assessment was sent to physio@club.example.');
});

test('a phone records from the transmitter itself, over a lost link, and keeps file and copy together', async () => {
  // Answers of the server that are held back while `isSlow` is true, to be let go later in the
  // test.
  const late: (() => void)[] = [];
  let isSlow = false;
  const page = await browsers.open({
    path: '/coach/players/kit/livemuscle',
    userId: 'ann',
    size: phone,
    onOpen: async (opened) => {
      await withClock(opened);
      await asPhoneApp(opened, { transmitters: ['tap-kit'] });
      // `isSlow` is looked at for each answer, so the test can switch the delay on and off while
      // the page is open.
      await interceptAnswers(opened, ['getAssessmentsForPlayer'], ({ send }) => (isSlow ? late.push(send) : send()));
    },
  });
  const strength = () => page.locator('[data-muscle="quad_left"]').getAttribute('fill-opacity').then(Number);
  const works = () => vi.waitFor(async () => expect(await strength()).toBeGreaterThan(0));
  await tap(page, 'Start New Recording');
  await works();
  // Who only stands about has the same figures for long.
  await page.clock.runFor(30_000);
  const links = () => page.evaluate(() => simulatedPhone.counts.connections);
  // Unchanged figures must not be taken for a lost link, which would lead to a second connection.
  expect(await links()).toBe(1);
  await page.evaluate(() => simulatedPhone.lose('id-of-tap-kit'));
  await vi.waitFor(async () => expect(await links()).toBe(2));
  const before = await strength();
  await vi.waitFor(async () => expect(await strength()).not.toBe(before));
  await tap(page, 'Stop Recording');
  await says(page, 'The recording is saved.');
  const names = () => page.evaluate(async () => nativeShell?.files?.names());
  // The parts are a number, the player, the transmitter, a fixed word and the name, which is
  // "no-name" until one is given.
  expect(await names()).toEqual([expect.stringMatching(/^\d+\.kit\.tap-kit\.assessment\.no-name\.csv$/)]);
  // The file of this recording, and no other.
  await tap(page, 'View');
  await tap(page, 'View');
  await vi.waitFor(async () => expect(await page.evaluate(() => viewedFiles.length)).toBe(2));
  // Viewing it twice has left no second file behind.
  expect(await names()).toHaveLength(1);

  // It is renamed before the phone knows of the server's copy.
  isSlow = true;
  await page.goto('/main/player/kit');
  const choose = async (entry: string) => {
    await page.locator('.assessments__tile').click();
    await page.getByRole('menuitem', { name: entry }).click();
  };
  await choose('Rename');
  await page.getByLabel('New Name').fill('a');
  await tap(page, 'Rename');
  await page.getByText('a', { exact: true }).waitFor();
  // The file on the phone has its new name although the server's list is still held back.
  expect(await names()).toEqual([expect.stringMatching(/\.assessment\.a\.csv$/)]);
  isSlow = false;
  for (const send of late) send();
  const ofKit = { playerId: 'kit', teamId: 'lions', assessmentId: undefined, withoutContents: true };
  const copies = () => assessmentMethods.getAssessmentsForPlayer.run(ofKit);
  // Exactly one copy, under the new name: the match also fails if the list is longer, as it would
  // be had the renaming made a second copy.
  await expect.poll(copies).toMatchObject([{ fileName: 'a' }]);

  // Another phone of the club gets it from the server.
  const other = await browsers.open({
    path: '/main/player/kit',
    userId: 'ann',
    size: phone,
    onOpen: (opened) => asPhoneApp(opened),
  });
  await other.getByText('a', { exact: true }).waitFor();
  // Both phones hold the same file names, so the copy was stored there and not only listed.
  expect(await other.evaluate(async () => nativeShell?.files?.names())).toEqual(await names());

  await choose('Delete');
  // The button of the dialog that asks once more; the menu's entry of that name has another role
  // and isn't found here.
  await tap(page, 'Delete');
  await page.getByText('Nothing has been recorded yet.').waitFor();
  // After a reload both lists are fetched afresh, so a copy left on the server would show up
  // again.
  await page.reload();
  await page.getByText('Nothing has been recorded yet.').waitFor();
  expect(await names()).toEqual([]);
});

test('a recording for which the server has no room stays on the phone, and a browser saves it as a file', async () => {
  const path = '/coach/players/leo/livemuscle';
  const refuse = (opened: Page) =>
    interceptAnswers(opened, ['saveAsessmentsToServer'], ({ fail }) => fail('no-room', 'There is no room.'));
  const record = async (page: Page) => {
    await tap(page, 'Start New Recording');
    await vi.waitFor(async () => {
      muscleFeed.send({ data: { ...resting, quad_left: 100 } }, { playerId: 'leo' });
      // Anything but 0 will do, because on the phone the figure comes from its transmitter and not
      // from the reading sent here.
      expect(await page.locator('[data-muscle="quad_left"]').getAttribute('fill-opacity')).not.toBe('0');
    });
    await tap(page, 'Stop Recording');
    await says(page, 'There is no room.');
  };
  const browser = await browsers.open({ path, userId: 'ann', onOpen: refuse });
  await record(browser);
  // Waiting for the download begins before the tap, or the event could pass unnoticed.
  const [file] = await Promise.all([browser.waitForEvent('download'), tap(browser, 'Save as a file')]);
  expect(samplesIn(await readFile(await file.path(), 'utf8'), 'UTC')[0]).toMatchObject({ quad_left: 100 });

  const onPhone = await browsers.open({
    ...{ path, userId: 'ann', size: phone },
    onOpen: async (opened) => {
      await asPhoneApp(opened, { transmitters: ['tap-leo'] });
      await refuse(opened);
    },
  });
  await record(onPhone);
  await says(onPhone, 'The recording stays on this phone.');
  expect(await onPhone.evaluate(async () => nativeShell?.files?.names())).toHaveLength(1);
});
