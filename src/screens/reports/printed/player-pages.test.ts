import { expect, test } from 'vitest';
import { playerPages } from './player-pages';

// With 10, 7 and 20 players, the first page has 5 rows left, too few for 7; the next has 8 left,
// too few for 20, which splits into 15 and 5.
test.each([
  [[], []],
  [[0, 15], ['2:15']],
  [[16], ['1:15', '1:1']],
  [
    [10, 5, 3],
    ['1:10 2:5', '3:3'],
  ],
  [
    [10, 7, 20],
    ['1:10', '2:7', '3:15', '3:5'],
  ],
  [
    [10, 20, 4, 0, 6, 1],
    ['1:10', '2:15', '2:5 3:4 5:6', '6:1'],
  ],
  [
    [30, 1],
    ['1:15', '1:15', '2:1'],
  ],
])('groups of %j players come on the pages %j', (sizes, pages) => {
  const groups = sizes.map((size, index) => ({ name: `${index + 1}`, players: Array.from({ length: size }) }));
  const shown = playerPages(groups).map((page) =>
    page.map(({ name, players }) => `${name}:${players.length}`).join(' '),
  );
  expect(shown).toEqual(pages);
});
