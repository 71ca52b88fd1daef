import { expect, test } from 'vitest';
import type { TeamDoc } from '../../../model/people/roster';
import type { PlayerLoadAveragesRecord } from '../../../model/results/player-averages.server';
import { rowOfPlayerDay } from './player-days';
import { linesOf } from './players-comparison';

const team: TeamDoc = {
  _id: 'lions',
  teamName: 'Lions',
  coachId: 'ann',
  playerIds: null,
  metrics: { distance: 'miles', speed: 'mph' },
  created: new Date(),
};

const on = (playerId: string, year: number, traditionalPlayerLoad: number): PlayerLoadAveragesRecord => ({
  _id: { playerId, year, month: 3, day: 9 },
  firstName: 'Sam',
  traditionalPlayerLoad,
});

test('the same date of two years is two days, and players of one name are two lines', () => {
  const rows = [on('one', 2025, 10), on('one', 2026, 20), on('other', 2026, 30)].map((record, index) =>
    rowOfPlayerDay(record, index, team),
  );
  const { labels, lines } = linesOf(rows, 'load');
  expect(labels).toEqual(['03/09', '03/09']);
  expect(lines.map(({ key, values }) => [key, ...values.map(({ y }) => y)])).toEqual([
    ['Sam', 10, 20],
    ['Sam', 0, 30],
  ]);
});
