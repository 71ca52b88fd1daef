/*
 * Checks the ranking by the average of three days and the text search over names and numbers, both
 * on bare player records without a server.
 */
import { expect, test } from 'vitest';
import type { PlayerDoc } from '../../../model/people/roster';
import { PlayerSearch, ranked } from './player-list-data';

/**
 * Without an average scoreDetail is null, which makes a player without a place.
 */
const player = (_id: string, average?: number, more: Partial<PlayerDoc> = {}) =>
  ({
    _id,
    ...more,
    scoreDetail: average === undefined ? null : { threeDayAverage: { scoreAverage: average } },
  }) as unknown as PlayerDoc;

// Player d has no average, so the total is 3 for everybody; a and b tie, and b as the later one
// takes place 2.
test('players are ranked by their last three days; of two equal ones the later comes first', () => {
  const places = ranked([player('a', 3), player('b', 3), player('c', 4), player('d')]).map(
    ({ playerRanking: { placement, totalPlayers } }) => [placement, totalPlayers],
  );
  expect(places).toEqual([
    [3, 3],
    [2, 3],
    [1, 3],
    [undefined, 3],
  ]);
});

// One letter is below the minimum of two. The text " #" isn't trimmed and matches even a player
// without a number.
test.each([
  ['s', []],
  ['st', ['stone']],
  ['ann s', ['stone']],
  ['#1', ['stone', 'reed']],
  [' #', ['stone', 'reed', 'bare']],
  ['xx', []],
])('a search for "%s" finds the players %j', (searchText, found) => {
  const playerDocs = [
    player('stone', 1, { firstName: 'Ann', lastName: 'Stone', playerNumber: '12' }),
    player('reed', 1, { firstName: 'Bo', lastName: 'Reed', playerNumber: '1' }),
    player('bare', 1, { lastName: 'Bare', playerNumber: null }),
  ];
  expect(PlayerSearch({ playerDocs, searchText }).searchResults.map(({ _id }) => _id)).toEqual(found);
});
