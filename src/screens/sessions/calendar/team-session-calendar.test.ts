/*
 * Drives the calendar in a browser and checks both what the page shows and what the records hold
 * afterwards. A session called practice is stored before each test, and open waits until the
 * calendar has drawn an event. dragSession then drops it on another day, where a menu offers to
 * move or copy it. Some tests change the records or hold answers back between these steps, as if
 * another coach were at work.
 */
import type { Page } from 'playwright-core';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { interceptAnswers, rest, useBrowsers } from '../../../../test/browser';
import { storeClubs } from '../../../../test/clubs';
import { insertPackets } from '../../../model/packets/packet-table.server';
import { SimulatedWearer } from '../../../model/packets/simulated-wearer';
import { users } from '../../../model/people/records.server';
import { teamSessions } from '../../../model/sessions/records.server';
import { minutesAfter } from '../../../platform/time/spans';
import { addDays, type Day, dayOf, instantOf } from '../../../platform/time/zones';

const program = useBrowsers();

/** Far from the browser's own. */
const zone = 'Asia/Tokyo';
/** In the middle of this month, as the calendar ends with it. */
const day = `${dayOf(new Date(), zone).slice(0, 7)}-15`;
/** The session is dragged two days on or back, whatever stays in the same week. */
const days = new Date(day).getUTCDay() < 4 ? 2 : -2;
/**
 * Times are meant in the coach's zone: 09:00 in Tokyo is midnight in UTC.
 */
const at = (on: Day, time: string) => instantOf(on, time, zone);

beforeAll(async () => {
  await storeClubs();
  await users.updateOne({ _id: 'ann' }, { $set: { profile: { orgId: 'zoo', timezone: zone } } });
});
// The session lasts an hour and a half, and its tag begins ten minutes after it. The notes carry
// markup, which has to appear as plain text.
beforeEach(async () => {
  await teamSessions.remove({});
  await teamSessions.insert({
    _id: 'practice',
    teamId: 'lions',
    type: 'practice',
    notes: '<b>Speed</b> work',
    date: at(day, '09:00'),
    startedAt: at(day, '09:00'),
    completedAt: at(day, '10:30'),
    tags: [{ _id: 'rondo', name: 'Rondo', startedAt: at(day, '09:10'), completedAt: at(day, '09:25') }],
  });
});

const open = async (onOpen?: (page: Page) => unknown) => {
  const page = await program.open({
    path: '/main/coach/teamsession/calendar',
    userId: 'ann',
    ...(onOpen && { onOpen }),
  });
  await page.locator('.schedule__event').waitFor();
  return page;
};

/** Where the session stands. A calendar finds its room over some frames, and scrolls to its sessions only then. */
const boxOfSession = (page: Page) =>
  page.evaluate(async () => {
    // The box counts as settled after ten frames without a change, and a change sets the count
    // back to 0. A box taken earlier could make the drag miss the session.
    let [place, stillFor] = ['', 0];
    while (stillFor < 10) {
      await new Promise(requestAnimationFrame);
      const now = JSON.stringify(document.querySelector('.schedule__event')?.getBoundingClientRect());
      stillFor = now === place ? stillFor + 1 : 0;
      place = now;
    }
    return JSON.parse(place) as DOMRect;
  });

/** Drags the session over so many columns of the week, or of the month. `meanwhile` runs just before it is dropped. */
async function dragSession(page: Page, columns: number, meanwhile?: () => Promise<unknown>): Promise<void> {
  await page.locator('.schedule__event').first().scrollIntoViewIfNeeded();
  const box = await boxOfSession(page);
  // Takes hold 8 px below the top and keeps that height, so the drag changes the day and not the
  // hour.
  const [x, y] = [box.x + box.width / 2, box.y + 8];
  // A column is taken as the event's width and 6 px: an event of 94 px dragged over 2 columns goes
  // 200 px to the right, and over -2 as far to the left.
  const to = x + columns * (box.width + 6);
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move((x + to) / 2, y, { steps: 3 });
  await page.mouse.move(to, y, { steps: 3 });
  await meanwhile?.();
  await page.mouse.up();
}

test('a session that is dragged to another day moves there with its drills, or a copy does', async () => {
  const page = await open();
  const column = async () => (await boxOfSession(page)).x;
  const before = await column();
  // If the 15th is a Wednesday, days is 2 and the session lands on Friday the 17th. If it is a
  // Thursday, days is -2 and it lands on Tuesday the 13th.
  await dragSession(page, days);
  await page.getByText('Move Session Here').click();
  const next = addDays(day, days);
  // The tag moves by the same whole days, so it still begins ten minutes into the session. This
  // polls because the page saves after the click has returned.
  await expect
    .poll(() => teamSessions.get('practice'))
    .toMatchObject({
      date: at(next, '09:00'),
      startedAt: at(next, '09:00'),
      completedAt: at(next, '10:30'),
      tags: [{ startedAt: at(next, '09:10'), completedAt: at(next, '09:25') }],
    });
  await expect.poll(column).not.toBe(before);

  await page.getByText('Month', { exact: true }).click();
  // Goes back to the 15th, so the copy falls there while the original keeps its new day.
  await dragSession(page, -days);
  await page.getByText('Copy Session With Tags Here').click();
  await expect.poll(() => page.locator('.schedule__event').count()).toBe(2);
  const copies = await teamSessions.find({ _id: { $ne: 'practice' } });
  expect(copies).toMatchObject([{ startedAt: at(day, '09:00'), tags: [{ startedAt: at(day, '09:10') }] }]);

  // Now the sessions come from the server and not from what the page held, so both must have been
  // stored.
  await page.reload();
  await expect.poll(() => page.locator('.schedule__event').count()).toBe(2);
  await page.locator('.schedule__event').first().click();
  const drawer = page.getByRole('complementary', { name: 'Selected session' });
  await drawer.getByText('<b>Speed</b> work').first().waitFor();
  await drawer.getByText('09:00 am - 10:30 am').waitFor();
  await drawer.getByText('1 Session Tag').click();
  await drawer.getByText('09:10 am - 09:25 am').waitFor();
  await drawer.getByRole('button', { name: 'More' }).click();
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await expect.poll(() => page.locator('.schedule__event').count()).toBe(1);
  expect(await teamSessions.count({})).toBe(1);

  await page.locator('.schedule__event').click();
  await drawer.waitFor();
  // Going back closes the drawer and must not leave the calendar.
  await page.goBack();
  await drawer.waitFor({ state: 'detached' });
  expect(await page.locator('.schedule__event').count()).toBe(1);
});

test('on New Year’s Day the calendar still has the sessions of December', async () => {
  const year = Number(day.slice(0, 4));
  const last = at(`${year}-12-31`, '09:00');
  await teamSessions.updateOne({ _id: 'practice' }, { $set: { date: last, startedAt: last, completedAt: last } });
  // Nothing more is expected here, since open fails when no event is drawn. At 08:00 on 1 January
  // in Tokyo it is still 23:00 on 31 December in UTC.
  await open((page) => page.clock.install({ time: at(`${year + 1}-01-01`, '08:00') }));
});

test('the open panel of a session that is moved has the figures of its new day as soon as they are counted', async () => {
  // The readings lie on the day to which the session will be moved, so they aren't within its old
  // times.
  const start = at(addDays(day, days), '09:00');
  const packets = new SimulatedWearer('tap-leo', 1).packets({ from: start, to: minutesAfter(start, 1), effort: 1 });
  await insertPackets(packets.map((packet) => ({ ...packet, playerId: 'leo', storedAt: packet.reportTime })));
  const page = await open();
  await page.locator('.schedule__event').click();
  const drawer = page.getByRole('complementary', { name: 'Selected session' });
  // The drawer must have loaded the old day first, or a first load after the move could pass for a
  // refresh.
  await drawer.getByText('1 Session Tag').waitFor();
  await dragSession(page, days);
  await page.getByText('Move Session Here').click();
  await drawer.getByText('1 Player').waitFor();
  await drawer.getByText('Young').waitFor();
});

test('a session that another coach has moved meanwhile comes to the day on which it is dropped', async () => {
  // On a slow link the coach still sees it where it was, until the menu is open.
  const late: (() => void)[] = [];
  // While this is set, answers are kept in late and don't reach the page.
  let isSlow = false;
  const page = await open((opened) =>
    interceptAnswers(opened, ['getTeamSessionsForTeam'], ({ send }) => (isSlow ? late.push(send) : send())),
  );
  isSlow = true;
  const elsewhere = addDays(day, 9);
  const times = {
    date: at(elsewhere, '07:00'),
    startedAt: at(elsewhere, '07:00'),
    completedAt: at(elsewhere, '08:30'),
  };
  const tags = [
    { _id: 'rondo', name: 'Rondo', startedAt: at(elsewhere, '07:10'), completedAt: at(elsewhere, '07:25') },
  ];
  await teamSessions.updateOne({ _id: 'practice' }, { $set: { ...times, tags } });
  // The page must have asked again since the change, or there would be no old view for the coach
  // to act on.
  await expect.poll(() => late.length).toBeGreaterThan(0);
  await dragSession(page, days);
  await page.getByText('Move Session Here').waitFor();
  isSlow = false;
  for (const send of late) send();
  await page.getByText('Move Session Here').click();
  const next = addDays(day, days);
  // The move counts from the 09:00 that the coach saw and not from the 07:00 stored meanwhile. The
  // tag keeps its ten minutes and goes from 07:10 to 09:10.
  await expect
    .poll(() => teamSessions.get('practice'))
    .toMatchObject({ startedAt: at(next, '09:00'), tags: [{ startedAt: at(next, '09:10') }] });
});

test('a session that is being dragged when another one is added can be dropped all the same', async () => {
  let isTold = false;
  const page = await open((opened) =>
    interceptAnswers(opened, ['getTeamSessionsForTeam'], ({ send }) => {
      send();
      isTold = true;
    }),
  );
  await page.getByText('Month', { exact: true }).click();
  await dragSession(page, days, async () => {
    // Cleared here so that answers from opening the page don't count. The wait below is for the
    // one that the added session brings.
    isTold = false;
    const [startedAt, completedAt] = [at(day, '15:00'), at(day, '16:00')];
    await teamSessions.insert({ _id: 'gym', teamId: 'lions', date: startedAt, startedAt, completedAt });
    await expect.poll(() => isTold).toBe(true);
    await rest(page);
  });
  await page.getByText('Move Session Here').waitFor();
  await expect.poll(() => page.locator('.schedule__event').count()).toBe(2);
});

test('on a phone a short session shows its title, and no line that is cut', async () => {
  const today = dayOf(new Date(), zone);
  const [start, end] = [at(today, '10:00'), at(today, '10:45')];
  await teamSessions.insert({
    teamId: 'lions',
    notes: 'Sprints',
    date: start,
    startedAt: start,
    completedAt: end,
    tags: [],
  });
  const page = await program.open({
    path: '/main/coach/teamsession/calendar',
    userId: 'ann',
    size: { width: 360, height: 740 },
  });
  const title = page.getByText('Sprints', { exact: true });
  await title.waitFor();
  // Takes the room from the title's top to the end of the box around it, and the height of the
  // title's line. With lines of 12 px, 36 px of room gives 3, a whole number; 30 px would give
  // 2.5, so a line would be cut.
  const [shown, line] = await title.evaluate((text) => {
    const lines = text.parentElement;
    const place = lines?.getBoundingClientRect();
    const { top, height } = text.getBoundingClientRect();
    return [Number(place?.height) - (top - Number(place?.top)), height];
  });
  expect(shown / line).toBeCloseTo(Math.round(shown / line), 1);
  expect(shown).toBeGreaterThanOrEqual(line - 0.1);
});

test("a finger's tap on an empty hour leads to a new session there", async () => {
  const page = await open();
  const box = await boxOfSession(page);
  const touch = await page.context().newCDPSession(page);
  await touch.send('Emulation.setTouchEmulationEnabled', { enabled: true });
  // It lasts an hour and a half: this is two hours after its start.
  const touchPoints = [{ x: box.x + 20, y: box.y + 10 + (box.height * 4) / 3 }];
  // The session's height stands for 90 minutes, so 4/3 of it is 120, which leads from 09:00 to
  // 11:00. The 10 px on top put the finger inside that slot.
  await touch.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints });
  // A touch that has ended has no points left, so the page has to find the finger among the
  // changed touches.
  await touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await page.getByText('Create New Session Here').click();
  await page.getByLabel('Start Time').waitFor();
  expect(await page.getByLabel('Date:').inputValue()).toBe(day);
  expect(await page.getByLabel('Start Time').inputValue()).toBe('11:00');
  expect(await page.getByLabel('End Time').inputValue()).toBe('11:30');
});

test('a session that another coach has deleted meanwhile is not moved, and the page says why', async () => {
  const page = await open();
  await dragSession(page, days);
  await page.getByText('Move Session Here').waitFor();
  // Deleted only once the menu is open, so the page still offers to move a session that the server
  // no longer has.
  await teamSessions.remove({});
  await page.getByText('Move Session Here').click();
  await page.getByText("This session doesn't exist any more.").waitFor();
  // The event disappears too, because a move that fails loads the sessions again.
  await expect.poll(() => page.locator('.schedule__event').count()).toBe(0);
});
