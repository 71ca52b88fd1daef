/*
 * Checks that rows made from records keep years and players apart when they become lines. The
 * records go through rowOfPlayerDay first, so the two steps are tested together.
 */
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

/**
 * Month and day are the same for each record, so the year alone tells the days apart.
 */
const on = (
  playerId: string,
  lastName: string,
  year: number,
  traditionalPlayerLoad: number,
): PlayerLoadAveragesRecord => ({
  _id: { playerId, year, month: 3, day: 9 },
  firstName: 'Sam',
  lastName,
  traditionalPlayerLoad,
});

test('the same date of two years is two days, and players of one name are two lines', () => {
  const days = [on('one', 'Young', 2025, 10), on('one', 'Young', 2026, 20), on('other', 'Old', 2026, 30)];
  // The whole list goes along, as a player's name is chosen with a view to the others in it.
  const rows = days.map((record, index, all) => rowOfPlayerDay(record, index, team, all));
  const { labels, lines } = linesOf(rows, 'load');
  expect(labels).toEqual(['03/09', '03/09']);
  // Old has no record in 2025 and gets a 0 there, so both lines have two points.
  expect(lines.map(({ key, values }) => [key, ...values.map(({ y }) => y)])).toEqual([
    ['Sam Young', 10, 20],
    ['Sam Old', 0, 30],
  ]);
});
