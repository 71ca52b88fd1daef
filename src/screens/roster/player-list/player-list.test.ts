/*
 * Runs the list of players in a browser against stored records: filters, search, order, the place
 * on the way back, keyboard, open cards, a small phone and trends. A roster of 60 made-up players
 * beside those of the clubs is stored before the first test and shared by the tests, so the one
 * that adds a player takes it away again. Two tests watch or fail the request getFilteredPlayers,
 * to see when the list is loaded and what is shown if that goes wrong.
 */
import { beforeAll, expect, test } from 'vitest';
import { followReady, interceptAnswers, phone, rest, useBrowsers } from '../../../../test/browser';
import { storeClubs } from '../../../../test/clubs';
import { players } from '../../../model/people/records.server';
import type { HealthColor } from '../../../model/people/roster';

const program = useBrowsers();
const colors: HealthColor[] = ['red', 'yellow', 'green'];

beforeAll(async () => {
  await storeClubs();
  // The index decides what differs: two digits keep the names in the order of the numbers, the
  // remainder by 3 gives 20 players of each colour, and the health grows up to 59/60 for the last.
  await players.insertMany(
    Array.from({ length: 60 }, (_, index) => ({
      firstName: 'Maximiliana',
      lastName: `Player${String(index).padStart(2, '0')}-Featherstonehaugh`,
      playerNumber: String(index),
      coach: 'ann',
      teams: ['lions'],
      created: new Date(),
      playerColor: colors[index % 3],
      playerHealth: index / 60,
    })),
  );
});

test('a coach finds a player by status, by name and by order, and comes back to the same place', async () => {
  const asked: string[] = [];
  let ready: ReturnType<typeof followReady> | undefined;
  const page = await program.open({
    path: '/main/team-summary',
    userId: 'ann',
    size: phone,
    // The listener has to be there before the page opens its socket; one that was opened earlier
    // isn't reported.
    onOpen: (opened) => {
      ready = followReady(opened);
      opened.on('websocket', (socket) =>
        socket.on('framesent', ({ payload }) => {
          const [, method] = /"method":"(getFilteredPlayers)"/.exec(String(payload)) ?? [];
          if (method) asked.push(method);
        }),
      );
    },
  });
  // A list that came before all of the roster is asked for again at the way back.
  for (const name of ['userData', 'getTeamsForCoach', 'getMyGroups', 'teamNews', 'getMyPlayers']) await ready?.(name);
  await page.getByRole('button', { name: 'Players', exact: true }).click();
  const cards = page.locator('.player-card');
  // The 60 players from above and 2 that came with the clubs.
  await page.getByRole('button', { name: 'ALL 62' }).waitFor();
  // Only what is in view exists.
  expect(await cards.count()).toBeLessThan(15);
  await page.getByRole('button', { name: 'Low 20' }).click();
  await cards.first().getByText('#0 - Player00').waitFor();

  const list = page.locator('.players');
  // Far enough down to show on the way back whether the place was kept. #36 is among the red ones,
  // as 36 divides by 3.
  await list.evaluate((element) => element.scrollTo(0, 2000));
  await page.getByText('#36 - Player36').click();
  await page.waitForURL('**/main/player/*');
  await page.goBack();
  await page.getByText('#36 - Player36').waitFor();
  expect(await list.evaluate((element) => element.scrollTop)).toBe(2000);
  // One request served the list, its filter, the player's page and the way back.
  expect(asked).toHaveLength(1);

  // Meanwhile somebody answers. By its tab the list shows what it has, and then what is new.
  await players.updateOne({ playerNumber: '36' }, { $set: { playerColor: 'green' } });
  await page.getByRole('button', { name: 'Home' }).click();
  await page.getByRole('button', { name: 'Players', exact: true }).click();
  // #36 has turned green, which leaves 19 of the 20 red ones.
  await page.getByRole('button', { name: 'Low 19' }).waitFor();
  await page.getByText('#36 - Player36').waitFor({ state: 'detached' });
  expect(asked).toHaveLength(2);

  // A search looks at everybody, whatever the filter, and begins at the top.
  await page.getByLabel('Search Players').fill('#41');
  // #41 is green, as 41 leaves 2 when divided by 3, and is found although the filter is still on
  // Low.
  await expect.poll(() => cards.count()).toBe(1);
  await page.getByRole('button', { name: 'Clear' }).click();
  await page.getByRole('button', { name: 'ALL 62' }).click();
  await page.getByRole('button', { name: 'More' }).click();
  await page.getByRole('menuitemradio', { name: 'Status' }).click();
  // By status the best health, 59/60, comes first.
  await cards.first().getByText('#59 - Player59').waitFor();
  expect(page.url()).toContain('sort=playerHealth');
});

test('a list that could not be loaded after a change is not shown as it was before', async () => {
  // Read at each answer, so the test can break and mend the loading while the page stays open.
  let fails = false;
  const page = await program.open({
    path: '/main/players',
    userId: 'ann',
    onOpen: (opened) => interceptAnswers(opened, ['getFilteredPlayers'], ({ send, fail }) => (fails ? fail() : send())),
  });
  await page.getByText('Abbot').click();
  await page.getByRole('button', { name: 'More' }).click();
  await page.getByRole('menuitem', { name: 'Delete Player' }).click();
  // Set after the question has opened and before it is answered: the list has loaded well once,
  // and what fails is the loading after the deletion.
  fails = true;
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await page.getByText('The players could not be loaded.').waitFor();
  fails = false;
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByText('Player00').first().waitFor();
  expect(await page.getByText('Abbot').count()).toBe(0);
});

test('the Tab key goes through the players in the order of their names, over all columns', async () => {
  const page = await program.open({ path: '/main/players', userId: 'ann' });
  const cards = page.locator('.player-card__name');
  await cards.nth(5).waitFor();
  const names = new Set<string>();
  // A card can keep the focus for several stops. The set takes its name once and keeps the order
  // in which the cards were reached.
  while (names.size < 6) {
    await page.keyboard.press('Tab');
    const card = page.locator('.player-card:focus-within .player-card__name');
    if (await card.count()) names.add(await card.innerText());
  }
  const rows = await cards.evaluateAll((found) =>
    found.map((name) => ({ name: name.textContent ?? '', box: name.getBoundingClientRect() })),
  );
  // By where the cards stand on the screen, row by row from the left, and not by their order in
  // the page.
  const read = rows.toSorted((a, b) => a.box.top - b.box.top || a.box.left - b.box.left).map(({ name }) => name);
  expect([...names]).toEqual(read.slice(0, 6));
});

test('cards that are opened and closed after the list has changed cover none below them', async () => {
  const page = await program.open({ path: '/main/players', userId: 'ann' });
  const cards = page.locator('.player-card');
  await cards.nth(8).waitFor();
  // One more at the beginning: each card goes on to the next column.
  await players.insert({ _id: 'new', lastName: 'Aa', coach: 'ann', teams: ['lions'], created: new Date() });
  await cards.first().getByText('Aa').waitFor();
  /** How many cards reach below the top of the next one in their column. */
  const covered = () =>
    cards.evaluateAll((all) => {
      // Sorted by column first, so that the next box is the card below, unless a new column
      // begins.
      const boxes = all.map((card) => card.getBoundingClientRect()).sort((a, b) => a.left - b.left || a.top - b.top);
      return boxes.filter(({ left, bottom }, nth) => {
        const next = boxes[nth + 1];
        // A card from 100 to 277 with the next at 293 covers nothing. Opened down to 400 while the
        // next one stays at 293, it would count.
        return next && next.left === left && next.top < bottom;
      }).length;
    });
  // The first round opens six cards and the second closes them: expanded names the state before
  // the click.
  for (const isOpen of [false, true]) {
    for (let nth = 0; nth < 6; nth++) {
      await cards.nth(nth).getByRole('button', { name: 'Scores', expanded: isOpen }).click();
      await rest(page);
      await expect.poll(covered).toBe(0);
    }
  }
  await players.remove({ _id: 'new' });
});

test('with letters of 150 % the list of players fits a small phone', async () => {
  const page = await program.open({ path: '/main/players', userId: 'ann', size: { width: 360, height: 740 } });
  await page.addStyleTag({ content: 'html { font-size: 150% !important }' });
  const list = page.locator('.players');
  await list.locator('.player-card__name').first().waitFor();
  // Any width beyond the visible one would let the list scroll sideways.
  expect(await list.evaluate((area) => area.scrollWidth - area.clientWidth)).toBe(0);
});

test('a player’s trend has the dates of the team, wherever its coach is, and isn’t down without answers', async () => {
  const days = Array.from({ length: 7 }, (_, index) => ({ dayZScore: { totalZScore: index - 3 } }));
  const week = {
    scorePercent: 0.8,
    scoreAverage: 4,
    bodyAverage: 4,
    mindAverage: 4,
    bodyPercent: 0.8,
    mindPercent: 0.8,
  };
  const scoreDetail = { oneDayAverage: null, threeDayAverage: null, sevenDayAverage: week, twentyOneDayAverage: week };
  // The daily scores carry no dates. The last one belongs to March 2 and the others count back
  // from it, so the first of the seven is February 24.
  const stats = { sevenDayZScore: 0.1, dailyZScores: days, lastDay: '2026-03-02' };
  await players.updateOne({ _id: 'leo' }, { $set: { stats, scoreDetail } });
  const page = await program.open({ path: '/main/players', userId: 'ann' });
  await page.getByLabel('Search Players').fill('Young');
  await page.getByRole('article').filter({ hasText: 'Young' }).getByRole('button', { name: 'Trends' }).click();
  await page.getByRole('img', { name: /: 2\/24: -3, .* 3\/01: 2, 3\/02: 3$/ }).waitFor();
  await page.getByText('Same as 7-Day Avg').waitFor();
});
