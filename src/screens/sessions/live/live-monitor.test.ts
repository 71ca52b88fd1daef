/*
 * Runs the live monitor in a browser while thirty simulated players send packets, and compares
 * what the cards show with what was sent. `begin` starts the training and hands each batch to the
 * test, which collects it. `loadsOf` turns collected packets into loads by player name, and
 * `cards` reads the same shape from the page, so that the two can be compared directly. The tests
 * share one database: sessions and packets of earlier ones stay behind, and later ones that would
 * be disturbed by them delete them first.
 */
import type { Page } from 'playwright-core';
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { desktop, goOffline, interceptAnswers, phone, pressKey, useBrowsers } from '../../../../test/browser';
import { storeClubs } from '../../../../test/clubs';
import { longSince, nextLooks, nextNotice, onTheWay, withClock } from '../../../../test/page-clock';
import { train } from '../../../../test/training';
import type { StoragePacket } from '../../../model/packets/packet';
import { insertPackets, packetTable } from '../../../model/packets/packet-table.server';
import { players, users } from '../../../model/people/records.server';
import { teamSessions, teamSessionTags } from '../../../model/sessions/records.server';
import { newLogin } from '../../../platform/accounts/logins.server';
import { sum } from '../../../platform/statistics';
import { query } from '../../../platform/store/database.server';

const program = useBrowsers();

beforeAll(async () => {
  await storeClubs();
  // Of this coach's players exactly the thirty below may be left, as the tests count the cards and
  // compare them with the packets name by name.
  await players.remove({ coach: 'ann' });
  await players.insertMany(
    Array.from({ length: 30 }, (_, index) => ({
      _id: `player-${index}`,
      firstName: 'Ada',
      lastName: `Number ${index}`,
      playerNumber: String(index),
      coach: 'ann',
      teams: ['lions'],
      created: new Date(),
      transmitterId: `tap-${index}`,
    })),
  );
  const drill = { teamId: 'lions', name: 'Rondo', sessionType: null, defaultLoadPerMinute: 3, defaultDuration: 10 };
  await teamSessionTags.insert({ ...drill, sequence: 0, isActive: true });
});

/** From now on all players train, until the returned function is called. */
async function begin(onPackets: (packets: readonly StoragePacket[]) => void, pace = 1): Promise<() => Promise<void>> {
  const training = new AbortController();
  const { token } = await newLogin('ann');
  const trained = train({ url: program.url(), login: { resume: token }, until: training.signal, onPackets, pace });
  // Called by the test and once more when it finishes. The second abort changes nothing, and both
  // calls give the same promise, which ends with the training.
  const end = () => {
    training.abort();
    return trained;
  };
  // A test that fails halfway would otherwise leave its players training into the next one.
  onTestFinished(end);
  return end;
}

const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/** What each card says of a figure, by the player's name. */
const cards = (page: Page, figure: string): Promise<Record<string, number>> =>
  page.locator('.wearer').evaluateAll(
    (all, label) =>
      Object.fromEntries(
        all.map((card) => {
          // The first row whose text starts with the label. A card without such a row, or with a
          // text such as N/A in it, gives NaN.
          const row = [...card.querySelectorAll('dl > div')].find((one) => one.textContent?.startsWith(label));
          return [card.querySelector('h2')?.textContent, Number(row?.querySelector('dd')?.textContent)];
        }),
      ),
    figure,
  );

/** What the players have done since then, as their cards say it. */
function loadsOf(sent: readonly StoragePacket[], since: Date | null | undefined): Record<string, number> {
  const loads = new Map<string, number>();
  for (const { transmitterId, reportTime, load } of sent) {
    // The stored players tie the two together: `tap-7` is worn by Ada Number 7.
    const name = `Ada Number ${transmitterId.slice(4)}`;
    // Without a start nothing counts, and a player who sent nothing since then has no entry at
    // all, not a zero.
    if (since && reportTime >= since) loads.set(name, (loads.get(name) ?? 0) + load.traditionalPlayerLoad);
  }
  // Packets hold hundredths. Dividing the sum once, such as 1250 to 12.5, keeps rounding errors
  // from adding up packet by packet.
  return Object.fromEntries([...loads].map(([name, load]) => [name, load / 100]));
}

const sumOf = (figures: Readonly<Record<string, number>>) => sum(Object.values(figures));
const sessionOf = (page: Page) => teamSessions.get(new URL(page.url()).pathname.split('/').at(-1) ?? '');

/** Fulfilled when the server sends a page what it has subscribed to. Asked for before the page is loaded. */
const subscribed = (page: Page, publication: string): Promise<void> =>
  new Promise((resolve) => {
    page.on('websocket', (link) => {
      let asked: string | undefined;
      link.on('framesent', ({ payload }) => {
        const { msg, name, id } = JSON.parse(String(payload));
        if (msg === 'sub' && name === publication) asked = id;
      });
      link.on('framereceived', ({ payload }) => {
        const { msg, subs } = JSON.parse(String(payload));
        // `ready` names subscriptions by id and not by name, hence the look at the sent frames.
        // While nothing was asked for, `asked` is undefined and matches none.
        if (msg === 'ready' && subs.includes(asked)) resolve();
      });
    });
  });

test('a coach runs a session from the monitor, whose figures are those of the session afterwards', async () => {
  const sent: StoragePacket[][] = [];
  const endTraining = await begin((packets) => void sent.push([...packets]));
  /** As many seconds of training. */
  const trained = (seconds: number) => {
    const enough = sent.length + seconds;
    return expect.poll(() => sent.length).toBeGreaterThanOrEqual(enough);
  };
  const page = await program.open({ path: '/main/coach/teamsession/addnow', userId: 'ann', size: desktop });
  await tap(page, 'Save & Run Session');
  await page.waitForURL('**/liveteamstats/session/*');
  // Read once, after the start: both the loads and the clock are compared from its `startedAt` on.
  const session = await sessionOf(page);
  await expect.poll(() => page.locator('.wearer').count()).toBe(30);
  await page.getByRole('heading', { name: 'Ada Number 29', exact: true }).waitFor();

  await tap(page, 'Add Tag');
  await page.getByPlaceholder('Choose a Tag').fill('Ron');
  await page.getByRole('option', { name: 'Rondo' }).click();
  await tap(page, 'Save Changes');
  await tap(page, 'Start Rondo');
  await page.getByRole('button', { name: 'Break' }).waitFor();

  // One player's muscles take the place of the team's figures, and give it back.
  const chip = page.getByRole('button', { name: '#7 Number 7' });
  await chip.click();
  await expect.poll(() => page.locator('#quads-emg-activity').getAttribute('aria-label')).toMatch(/left \d/);
  expect(await page.getByText('Avg Active Time').isVisible()).toBe(false);
  await pressKey(chip);
  await page.getByText('Avg Active Time').waitFor();

  // Beside a player's results the figures stand still. The clock is right again afterwards.
  await page.locator('.wearer').first().getByRole('button', { name: 'EMG Summary' }).click();
  await page.getByRole('dialog').getByText('External Load:').waitFor();
  await page.keyboard.press('Escape');
  // Closing the dialog is what makes the monitor read the session's figures from the server again.
  await page.getByRole('dialog').waitFor({ state: 'detached' });

  // What passes while there is no network is made up for, and what comes after it is added.
  await goOffline(page);
  await trained(5);
  await page.context().setOffline(false);
  const shown = () => cards(page, 'Total Player Load');
  const measured = () => loadsOf(sent.flat(), session?.startedAt);
  // Players go on training meanwhile, so the last packets are still on their way and the page
  // can't be expected to match exactly yet.
  await expect.poll(async () => sumOf(await shown()) / sumOf(measured())).toBeGreaterThan(0.9);
  await trained(3);
  /** By how many seconds the page's clock is wrong. */
  const error = async () => {
    const clock = await page.locator('.tile', { hasText: 'Session Time' }).locator('.tile__figure').textContent();
    const [hours = 0, minutes = 0, seconds = 0] = (clock ?? '').split(':').map(Number);
    const since = (Date.now() - (session?.startedAt?.getTime() ?? 0)) / 1000;
    return Math.abs(3600 * hours + 60 * minutes + seconds - since);
  };
  await expect.poll(error).toBeLessThan(3);

  await endTraining();
  // Now that nobody sends any more, what was measured is final, and the cards have to match it for
  // each player and not just in the sum.
  await expect.poll(shown).toEqual(measured());
  await tap(page, 'Stop');
  await tap(page, 'Stop');
  await page.waitForURL('**/main/**');
  // The page leaves after ten seconds, whether the server has answered or not.
  await expect
    .poll(() => teamSessions.get(session?._id ?? ''))
    .toMatchObject({
      completedAt: expect.any(Date),
      tags: [{ name: 'Rondo', completedAt: expect.any(Date) }],
    });

  await page.goto('/main/coach/teamsession/list');
  await page.getByRole('button', { name: '30 Players' }).click();
  await page.locator('.session-card__player').first().waitFor();
  const recorded = Object.fromEntries(
    await page.locator('.session-card__player').evaluateAll((players) =>
      players.map((player) => {
        // The list says `Number 7, Ada`, the cards say `Ada Number 7`.
        const [lastName, firstName] = player.textContent?.split(', ') ?? [];
        const load = player.parentElement?.querySelector('.metric-row span')?.textContent;
        // Takes away just what stands before the first digit. The pattern has no global flag, so
        // the decimal point stays.
        return [`${firstName} ${lastName}`, Number(load?.replace(/\D*/, ''))];
      }),
    ),
  );
  expect(recorded).toEqual(measured());
});

test('each reading counts once, however slow the server answers, also after a broken link', async () => {
  // Taken before anybody trains, so that each packet sent belongs to the session.
  const startedAt = new Date();
  const session = { teamId: 'lions', type: 'practice', date: startedAt, startedAt, isActive: true, tags: [] };
  const path = `/liveteamstats/session/${await teamSessions.insert(session)}`;
  const sent: StoragePacket[] = [];
  let seconds = 0;
  /** Answers on their way: each takes two seconds of training. */
  let late: { due: number; arrive: () => void }[] = [];
  const deliver = () => {
    const due = late.filter((answer) => answer.due <= seconds);
    // Taken off the list before any of them arrives, so that none can be sent twice.
    late = late.filter((answer) => answer.due > seconds);
    for (const { arrive } of due) arrive();
  };
  const endTraining = await begin((packets) => {
    sent.push(...packets);
    seconds++;
    deliver();
  });
  // Some packets are sent before the page opens, so the page can know them from the server's
  // figures alone.
  await expect.poll(() => seconds).toBeGreaterThan(3);

  let answers = 0;
  let breaksAt = Number.POSITIVE_INFINITY;
  const onOpen = (opened: Page) =>
    interceptAnswers(opened, ['getStatsPerPlayerForSession'], ({ send, lose }) => {
      // A lost answer counts too: with `breaksAt` at 3, the third breaks the link and the fourth
      // is sent.
      const arrive = () => (++answers === breaksAt ? lose() : send());
      late.push({ due: seconds + 2, arrive });
      // Needed once the training is over: no batch comes then to deliver anything, but `seconds`
      // is infinite, so a late question is answered at once.
      deliver();
    });
  const page = await program.open({ path, userId: 'ann', size: desktop, onOpen });
  const surplus: Record<string, number>[] = [];
  const missing = async () => {
    // The cards are read before the packets are summed up. What was sent can only grow in between,
    // so a sum above it means that something counted twice.
    const shown = await cards(page, 'Total Player Load');
    const measured = sumOf(loadsOf(sent, startedAt));
    // The hundredth leaves room for rounding in the sums of fractions.
    if (sumOf(shown) > measured + 0.01) surplus.push(shown);
    return Math.round(100 * (measured - sumOf(shown)));
  };
  await page.locator('.wearer').first().waitFor();
  breaksAt = answers + 1;
  const answered = async () => {
    // Called for what it notes in `surplus`, so that the cards are checked at each poll and not
    // just at the end.
    await missing();
    return answers;
  };
  // The one that is lost, those of the new link, and the next one.
  for (const more of [0, 1, 2, 3]) await expect.poll(answered).toBeGreaterThanOrEqual(breaksAt + more);

  await endTraining();
  // Whatever is still late is due now, as no batch moves the seconds on any more.
  seconds = Number.POSITIVE_INFINITY;
  deliver();
  await expect.poll(missing).toBe(0);
  expect(await cards(page, 'Total Player Load')).toEqual(loadsOf(sent, startedAt));
  expect(surplus).toEqual([]);
});

test('a session that is stopped without a network ends at that moment, and the coach knows that it still runs', async () => {
  const startedAt = new Date(Date.now() - 60_000);
  const tags = [{ _id: 'rondo', name: 'Rondo', duration: 10, defaultLoadPerMinute: 3, startedAt }];
  const session = { teamId: 'lions', type: 'practice', date: startedAt, startedAt, isActive: true, tags };
  const _id = await teamSessions.insert(session);
  const path = `/liveteamstats/session/${_id}`;
  const page = await program.open({ path, userId: 'ann', size: phone, onOpen: withClock });
  await page.getByText('Avg Active Time').waitFor();
  // On a phone the two panels share one place, and Live Data has it first.
  expect(await page.getByRole('button', { name: 'Break' }).isVisible()).toBe(false);
  await page.getByRole('tab', { name: 'Tag Session' }).click();
  await page.getByRole('button', { name: 'Break' }).waitFor();
  expect(await page.getByText('Avg Active Time').isVisible()).toBe(false);

  await goOffline(page);
  await tap(page, 'Stop');
  // This time and the one after the second tap enclose the moment when the session ends. The
  // stored end is held against both, give or take the clocks.
  const stoppedAt = Date.now();
  await tap(page, 'Stop');
  const stoppedBy = Date.now();
  await page.getByText('Stopping Session').waitFor();
  await nextNotice(page, 'The session is still running.');
  await page.waitForURL('**/main/**');
  await longSince(stoppedBy);
  // The network comes back only after the page has left for another place. The stored end must
  // still be the moment of the tap, not the moment when the server heard of it.
  await page.context().setOffline(false);
  await expect
    .poll(async () => (await teamSessions.get(_id))?.completedAt?.getTime())
    // The page's clock is a little behind.
    .toBeGreaterThan(stoppedAt - 1000);
  expect((await teamSessions.get(_id))?.completedAt?.getTime()).toBeLessThan(stoppedBy + onTheWay);
});

test('without a session the monitor counts each packet once, from the moment when it is opened', async () => {
  let isFollowing = Promise.resolve();
  const onOpen = (opened: Page) => {
    isFollowing = subscribed(opened, 'memoryTAPFeed');
  };
  const page = await program.open({ path: '/liveteamstats/all', userId: 'ann', size: desktop, onOpen });
  await page.getByText('No device has sent data yet.').waitFor();
  // The cards count from here on: a packet sent before the subscription is ready could be missing
  // from them, while `sent` would have it.
  await isFollowing;
  let seconds = 0;
  const sent: Record<string, number> = {};
  const endTraining = await begin((packets) => {
    seconds++;
    for (const { transmitterId, load } of packets) {
      const name = `Ada Number ${transmitterId.slice(4)}`;
      sent[name] = (sent[name] ?? 0) + load.traditionalPlayerLoad;
    }
  }, 4);
  for (const enough of [4, 8]) await expect.poll(() => seconds).toBeGreaterThanOrEqual(enough);
  await endTraining();
  expect(Object.keys(sent)).toHaveLength(30);
  await expect
    .poll(async () => {
      const live = await cards(page, 'Total Player Load');
      // Back to the whole hundredths in which the packets were added up, so 12.34 on a card is
      // compared as 1234.
      return Object.fromEntries(Object.entries(live).map(([name, load]) => [name, Math.round(100 * load)]));
    })
    .toEqual(sent);
});

test("an assistant who sees one player reads the whole team's averages", async () => {
  // What players did in the minute before would count as well.
  await teamSessions.remove({ teamId: 'lions' });
  await query(`delete from ${packetTable}`);
  const startedAt = new Date(Date.now() - 60_000);
  const session = { teamId: 'lions', type: 'practice', date: startedAt, startedAt, isActive: true, tags: [] };
  const teamSessionId = await teamSessions.insert(session);
  await insertPackets(
    [10, 30].map((load, index) => ({
      clientId: `seen-${index}`,
      playerId: `player-${index}`,
      transmitterId: `tap-${index}`,
      reportTime: new Date(startedAt.getTime() + 1000),
      storedAt: new Date(),
      teamId: 'lions',
      tag: { teamSessionId },
      load: { traditionalPlayerLoad: 100 * load },
    })),
  );
  // From here on this user may see just one of the two players who have packets.
  await users.updateOne({ _id: 'some' }, { $set: { 'access.0.playerArray': ['player-0'] } });
  const page = await program.open({ path: `/liveteamstats/session/${teamSessionId}`, userId: 'some' });
  await page.locator('.wearer').waitFor();
  expect(await cards(page, 'Total Player Load')).toEqual({ 'Ada Number 0': 10 });
  // The mean of both players, (10 + 30) / 2, though the page shows one card.
  await page.locator('.tile', { hasText: 'Avg Player Load' }).getByText('20.00').waitFor();
});

test('the monitor keeps saying that its session was stopped, and counts nothing for one that was deleted', async () => {
  await teamSessions.remove({ teamId: 'lions' });
  await query(`delete from ${packetTable}`);
  const startedAt = new Date(Date.now() - 60_000);
  const session = { teamId: 'lions', type: 'practice', date: startedAt, startedAt, isActive: true, tags: [] };
  const teamSessionId = await teamSessions.insert(session);
  // A load without any figure for the muscles, so their shares can't be worked out and have to
  // read N/A instead of a number.
  const withoutMuscles = { load: { traditionalPlayerLoad: 100 }, transmitterId: 'tap-0', playerId: 'player-0' };
  const reportTime = new Date(startedAt.getTime() + 1000);
  const of = { teamId: 'lions', tag: { teamSessionId }, reportTime, storedAt: new Date() };
  await insertPackets([{ clientId: 'no-muscles', ...withoutMuscles, ...of }]);
  const path = `/liveteamstats/session/${teamSessionId}`;
  const page = await program.open({ path, userId: 'ann', size: phone, onOpen: withClock });
  await page.getByRole('button', { name: 'All figures' }).click();
  for (const share of ['Quad %', 'Right %']) {
    await page.locator('.wearer dl > div', { hasText: share }).getByText('N/A').waitFor();
  }

  // Written straight into the database, so the page has to find out by itself that the session was
  // ended elsewhere.
  await teamSessions.updateOne({ _id: teamSessionId }, { $set: { completedAt: new Date() } });
  const over = page.getByRole('status').getByText('Session has completed');
  await nextLooks(page, over);
  await page.getByRole('tab', { name: 'Tag Session' }).click();
  expect(await over.isVisible()).toBe(true);
  await page.getByRole('tab', { name: 'Live Data' }).click();

  await teamSessions.remove({ _id: teamSessionId });
  await nextLooks(page, page.getByText("This session doesn't exist any more."));
  // Counted, not checked for visibility: the figures are gone from the page and not merely hidden.
  expect(await page.getByText('Session Time').count()).toBe(0);
  await tap(page, 'Stop');
  await tap(page, 'Stop');
  await page.waitForURL('**/main/**');
});
