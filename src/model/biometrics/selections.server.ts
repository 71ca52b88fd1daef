import { z } from 'zod';
import { optional } from '../../platform/ddp/arguments.server';
import { Failure } from '../../platform/failure';
import { daysOf, type Span } from '../../platform/time/calendar';
import { dayLength } from '../../platform/time/spans';
import type { Day } from '../../platform/time/zones';
import { column, type Expression } from '../expressions.server';
import { type PacketSelection, playersIn } from '../packets/packet-selection.server';
import { players } from '../people/records.server';
import { idsOfPlayersIn } from '../people/team-players.server';
import { TimeUtils } from '../people/time-utils.server';

/** Whose packets of which time are meant. */
export interface AskedPackets {
  playerId?: string | undefined;
  teamId?: string | undefined;
  /** In place of the dates. */
  teamSessionId?: string | null | undefined;
  /** Without both dates it is the last week, today included. */
  startDate?: Date | undefined;
  endDate?: Date | undefined;
}

/**
 * A given player goes before a given team, whose players on the roster are meant. In a session of the team it is all who took
 * part: by now some may have left.
 */
export async function selectionOf({
  playerId,
  teamId,
  teamSessionId,
  startDate,
  endDate,
}: AskedPackets): Promise<PacketSelection> {
  const only = playerId ? [playerId] : teamId ? undefined : [];
  // The stamped team keeps the session of another one out. To compare it on each packet takes half as long as to sum them.
  if (teamSessionId) return { playerIds: await playersIn({ playerIds: only, teamId, teamSessionId }), teamSessionId };
  const playerIds = only ?? (teamId ? await idsOfPlayersIn(teamId) : []);
  if (startDate && endDate) return { playerIds, ...rangeOf(startDate, endDate) };
  const whose = teamId ? { teamId } : { coachId: playerId && (await players.get(playerId))?.coach };
  const lastWeek = await TimeUtils.getStartEndOfRangeForTimezone({ numDaysBack: 7, ...whose });
  return { playerIds, from: lastWeek.startOfRangeDateObj, to: lastWeek.endOfRangeDateObj };
}

/** In days. Longer ranges would keep the database busy for nothing. */
const longestRange = 4 * 366;

export function rangeOf(from: Date, to: Date): { from: Date; to: Date } {
  asDays((to.getTime() - from.getTime()) / dayLength);
  return { from, to };
}

/** A number of days that a range may have. */
export function asDays(days: number): number {
  if (days <= longestRange) return Math.max(0, Math.trunc(days));
  throw new Failure('range-too-long', 'Ask for a few years at most');
}

/** By what figures can be asked for. Names come from outside, so no other than these reach the database. */
const groupColumns = {
  $playerId: 'playerId',
  $transmitterId: 'transmitterId',
  $teamId: 'teamId',
  $gatewayName: 'gatewayName',
  '$tag.teamSessionId': 'teamSessionId',
  '$tag.teamSessionType': 'teamSessionType',
  '$tag.tagId': 'tagId',
  '$tag.tagName': 'tagName',
  '$tag.tagSequence': 'tagSequence',
} as const;

type GroupColumn = keyof typeof groupColumns;

/** One of the columns, or several under names of the caller's choice. None makes one row of everything. */
export type GroupBy = GroupColumn | Readonly<Record<string, GroupColumn>> | null | undefined;

const groupColumn = z.enum(Object.keys(groupColumns) as [GroupColumn]);

/** The argument of a method. */
export const groupBy = optional(z.union([groupColumn, z.record(z.string().regex(/^\w{1,50}$/), groupColumn)]));

type Key = Record<string, string | number | null>;

/** What groups the packets in SQL, and how the key of a row reads then. */
export function groupingOf(by: GroupBy): {
  by: Record<string, Expression>;
  idOf: (key: Key) => string | number | Key | null;
} {
  if (!by) return { by: {}, idOf: () => null };
  if (typeof by === 'string') return { by: { key: column(groupColumns[by]) }, idOf: ({ key = null }) => key };
  const named = Object.entries(by).map(([name, path]) => [name, column(groupColumns[path])]);
  return { by: Object.fromEntries(named), idOf: (key) => key };
}

/** The same by the days that a span touches, each with the clock of its own date, also where the clocks change in between. */
export function dailyGroupingOf(span: Span): { dayKey: Expression; dayAt: (key: unknown) => Day } {
  const { days, starts } = daysOf(span);
  return {
    // Times are compared as they are: to make a number of each packet's takes as long as to sum it.
    dayKey: `width_bucket("reportTime", array[${starts.map((start) => `to_timestamp(${start / 1000})`)}])`,
    dayAt: (key) => days[Number(key) - 1] ?? '',
  };
}
