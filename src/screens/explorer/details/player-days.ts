/*
 * Turns a record of one player on one day into the row that the charts of one player and of
 * several share. usePlayerDays asks for the records and passes each through rowOfPlayerDay, which
 * converts units, rounds and names the player. The caller chooses how many figures to ask for, and
 * a row holds useful values just for those.
 */
import type { TeamDoc } from '../../../model/people/roster';
import type { PlayerLoadAveragesRecord } from '../../../model/results/player-averages.server';
import { TeamSessionData } from '../../../model/results/team-session-data.client';
import { TeamSessionType } from '../../../model/sessions/sessions';
import { sum } from '../../../platform/statistics';
import { dayAt } from '../../../platform/time/calendar';
import type { Day } from '../../../platform/time/zones';
import { distanceText, muscleShares, perMinute, ratio, shareFields, teamDistance, teamSpeed, whole } from '../figures';
import { calledIn, keyOf } from '../player-figures';
import { questionOf, type ReportInputs } from '../report-view';
import { type TableRows, useTableRows } from '../table/use-table-rows';

/** The team's day that a record is about. */
export const dayOfRecord = (record: PlayerLoadAveragesRecord): Day =>
  dayAt({
    year: Number(keyOf(record, 'year')),
    month: Number(keyOf(record, 'month')),
    day: Number(keyOf(record, 'day')),
  });

/** What a player did on one day, over all sessions of it. */
export type PlayerDayRowRecord = ReturnType<typeof rowOfPlayerDay>;

/**
 * Literal names, so that each can be looked up in a record with its type known.
 */
const frequencies = [
  'avgLeftQuadFrequency',
  'avgRightQuadFrequency',
  'avgLeftHamstringFrequency',
  'avgRightHamstringFrequency',
  'avgLeftGluteFrequency',
  'avgRightGluteFrequency',
] as const;

/** What is asked for to draw loads and distances, and for all that a row holds: seasons of many players are large. */
export const loads = 'firstName lastName traditionalPlayerLoad internalLoad distance'.split(' ');
/**
 * Whatever rowOfPlayerDay is to show from a record has to be in this list. A caller that asks for
 * loads alone should not read speed, frequency or shares from its rows.
 */
export const allFigures = [...loads, 'totalTime', 'avgSpeed', ...frequencies, ...shareFields];

export function rowOfPlayerDay(
  record: PlayerLoadAveragesRecord,
  _: number,
  team: TeamDoc | undefined,
  all: readonly PlayerLoadAveragesRecord[],
) {
  // A record without session types counts as a day without a game.
  const { traditionalPlayerLoad, distance, sessionTypes = [] } = record;
  const [playerId, day] = [keyOf(record, 'playerId'), dayOfRecord(record)];
  // Efficiency is the ratio of these two rounded numbers, while the load per minute below starts
  // from the load as it came.
  const [load, internalLoad] = [whole(traditionalPlayerLoad), whole(record.internalLoad)];
  const { percentQuad, percentHamstring, percentGlute } = muscleShares(record);
  // The id joins player and day, as one answer can hold many days of many players. The label is
  // cut from the day, so 2026-03-09 gives 03/09; without the year it can repeat, and rows are to
  // be matched by day. The mean frequency divides by six, and a missing one counts as 0.
  return {
    _id: `${playerId}-${day}`,
    playerId,
    name: calledIn(all, record),
    day,
    dateLabel: `${day.slice(5, 7)}/${day.slice(8)}`,
    sessionTypes,
    isGameDay: sessionTypes.includes(TeamSessionType.GAME),
    load,
    internalLoad,
    eff: ratio(load, internalLoad),
    lpm: perMinute(traditionalPlayerLoad, record.totalTime),
    convertedDistance: teamDistance(distance, team),
    distanceText: distanceText(distance, team),
    percentQuad,
    percentHamstring,
    percentGlute,
    avgMuscleFrequency: whole(sum(frequencies.map((name) => record[name] ?? 0)) / frequencies.length),
    avgSpeed: teamSpeed(record.avgSpeed, team),
  };
}

/** The days of these players, the first day first. For observers. */
export const usePlayerDays = (
  of: ReportInputs,
  playerIds: readonly string[],
  figures: readonly string[],
): TableRows<PlayerDayRowRecord> =>
  useTableRows(
    TeamSessionData.getPlayerAveragesForDays,
    { ...questionOf(of, figures), playerIds: [...playerIds], groupBy: 'player-days' },
    rowOfPlayerDay,
  );
