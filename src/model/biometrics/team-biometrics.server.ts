import { date, id, ids, number, optional } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { mapInPieces } from '../../platform/pieces.server';
import { dateOf, daysOf } from '../../platform/time/calendar';
import { dayLength } from '../../platform/time/spans';
import { addDays, type Day, offsetAt, startOfDay } from '../../platform/time/zones';
import { acuteDays, chronicDays } from '../acute-chronic';
import { type Figure, type Figures, packetFigures, summedPackets } from '../packets/packet-figures.server';
import type { PacketSelection } from '../packets/packet-selection.server';
import { coachOfTeam } from '../people/access.server';
import { players, teams } from '../people/records.server';
import type { GroupDoc } from '../people/roster';
import { idsOfPlayersIn } from '../people/team-players.server';
import { TimeUtils } from '../people/time-utils.server';
import { headCoachZone } from '../people/zones.server';
import { Group } from '../roster/group.server';
import { asDays, dailyGroupingOf } from './selections.server';
import {
  chronicWeeks,
  jumps,
  loadDenominator,
  ratiosOfDays,
  ratiosOfWeeks,
  totalOf,
  totals,
  totalsOfDays,
  totalsOfPlayers,
  totalsOfWeeks,
  trainedLoad,
} from './team-totals.server';

/** A team's external load over days and weeks, straight from the packets: also what belongs to no session. */

interface AskedTotals {
  teamId: string;
  startDate?: Date | undefined;
  /** Counts only beside a `startDate`, and is the last day then. */
  endDate?: Date | undefined;
  numDaysBack?: number | undefined;
  teamSessionTypes?: string[] | undefined;
}

/** What was asked for, beside every answer. */
export interface TotalsRange {
  teamSessionTypes: string[] | null;
  startDate: Date;
  endDate: Date;
}

export const TeamBiometrics = {
  loadDenominator,
  acuteDays,
  chronicDays,
  chronicWeeks,

  async getTeamTotalsForRange(asked: AskedTotals) {
    const { matchObj, range } = await TeamBiometrics.getMatchObject(asked);
    return { ...totalOf(await packetFigures({ of: matchObj, figures: totals })), ...range };
  },

  async getTeamTotalsForRangeByDay(asked: AskedTotals) {
    const { matchObj, range, zone } = await TeamBiometrics.getMatchObject(asked);
    return { days: totalsOfDays(await byDay(matchObj, zone, totals)), ...range };
  },

  async getTeamTotalsForRangeByWeek(asked: AskedTotals) {
    const { matchObj, range, zone } = await TeamBiometrics.getMatchObject(asked);
    return { weeks: totalsOfWeeks(await byDay(matchObj, zone, totals)), ...range };
  },

  async getTeamTotalsByPlayerForRange(asked: AskedTotals) {
    const { matchObj, range } = await TeamBiometrics.getMatchObject(asked);
    const rows = await packetFigures({
      of: matchObj,
      by: { playerId: '"playerId"' },
      figures: { ...totals, ...jumps },
    });
    return { playerData: totalsOfPlayers(rows), ...range };
  },

  /** Each group has a row for every day of the range. */
  async getTeamDailyTotalsByGroupForRange(asked: AskedTotals) {
    const { matchObj, range, zone } = await TeamBiometrics.getMatchObject(asked);
    const { days } = daysOf({ from: range.startDate, to: range.endDate, zone });
    const teamGroups = await Group.getTeamGroups(asked.teamId);
    if (teamGroups.length * days.length > mostGroupDays) {
      throw new Failure('range-too-long', 'Ask for fewer days: the team has many groups');
    }
    const members = new Map<string, string[]>();
    for (const group of teamGroups) if (group.players.length > 0) members.set(group._id, await membersOf(group));
    const { dayKey, dayAt } = dailyGroupingOf({ from: range.startDate, to: range.endDate, zone });
    // Once for all groups, which share players.
    const packets = await summedPackets({
      of: { ...matchObj, playerIds: [...new Set([...members.values()].flat())] },
      by: { playerId: '"playerId"', day: dayKey },
      figures: { ...totals, ...jumps },
    });
    const groupDailyLoad = await mapInPieces(teamGroups, ({ _id, groupName }) => {
      const own = new Set<unknown>(members.get(_id));
      const rows = packets.where(({ playerId }) => own.has(playerId)).by('day');
      const trained = new Map(rows.map(({ key, figures }) => [dayAt(key.day), figures]));
      return { _id, groupName, groupTotalLoad: days.map((day) => rowOfGroup(day, trained.get(day) ?? nothing)) };
    });
    return { groupDailyLoad, ...range };
  },

  async getAcuteChronicAverages(asked: AskedTotals) {
    const { range, days, loads } = await loadsBefore(asked);
    return { ratios: loads.size > 0 ? ratiosOfDays(days, loads) : [], ...range };
  },

  async getAcuteChronicAveragesByWeek({ numDaysBack = 30, ...asked }: AskedTotals) {
    const { range, days, loads } = await loadsBefore({ ...asked, numDaysBack });
    return { ratios: ratiosOfWeeks(days, loads), ...range };
  },

  /** The packets of those who are on the team now, from the start of the first local day to the end of the last. */
  async getMatchObject({ teamId, startDate, endDate, numDaysBack = 7, teamSessionTypes }: AskedTotals) {
    if (!(await teams.get(teamId))) throw new Failure('unknown-team', 'There is no such team');
    const zone = await headCoachZone(teamId);
    const isSpan = startDate !== undefined && endDate !== undefined;
    const { startOfRangeDateObj, endOfRangeDateObj } = await TimeUtils.getStartEndOfRangeForTimezone({
      timezone: zone,
      startDateObj: isSpan ? endDate : startDate,
      numDaysBack: asDays(isSpan ? daysBetween(startDate, endDate, zone) : numDaysBack),
    });
    const range: TotalsRange = {
      teamSessionTypes: teamSessionTypes ?? null,
      startDate: startOfRangeDateObj,
      endDate: endOfRangeDateObj,
    };
    const matchObj: PacketSelection = {
      playerIds: await idsOfPlayersIn(teamId),
      teamSessionTypes,
      from: startOfRangeDateObj,
      to: endOfRangeDateObj,
    };
    return { matchObj, range, zone };
  },
};

/** Rows of one answer: a season of a club with a group for every position. */
const mostGroupDays = 50_000;

function rowOfGroup(of: Day, { load, totalDistance, ...others }: FiguresOfDay) {
  const { year, month, day } = dateOf(of);
  const date = `${month}/${day}/${year}`;
  return { date, groupTotalLoad: load / loadDenominator, groupTotalDistance: totalDistance, ...others };
}

/** Also those who have left the team. A list of ids can name anybody: only players of the group's coach count. */
const membersOf = async ({ players: listed, coachId }: GroupDoc): Promise<string[]> =>
  (await players.find({ _id: { $in: listed }, coach: coachId }, { fields: { _id: 1 } })).map(({ _id }) => _id);

/** By the zone's clocks or by the hours that have passed: where the clocks change, neither a noon nor 24 hours lose a day. */
const daysBetween = (from: Date, to: Date, zone: string): number =>
  (to.getTime() - from.getTime() + Math.max(0, offsetAt(to, zone) - offsetAt(from, zone))) / dayLength;

/** The figures of each day that has packets, in order. */
async function byDay<F extends Record<string, Figure>>(
  of: PacketSelection,
  zone: string,
  figures: F,
): Promise<Map<Day, Figures<F>>> {
  if (!of.from || !of.to) return new Map();
  const { dayKey, dayAt } = dailyGroupingOf({ from: of.from, to: of.to, zone });
  const rows = await packetFigures({ of, by: { day: dayKey }, figures });
  const days = rows.map(({ key, figures: found }): [Day, Figures<F>] => [dayAt(key.day), found]);
  return new Map(days.sort(([a], [b]) => a.localeCompare(b)));
}

/** The days of the range, and the load of each day of it and of the three weeks before. */
async function loadsBefore(asked: AskedTotals) {
  const { matchObj, range, zone } = await TeamBiometrics.getMatchObject(asked);
  const { days } = daysOf({ from: range.startDate, to: range.endDate, zone });
  const from = startOfDay(addDays(days[0] ?? '', -chronicDays), zone);
  const found = await byDay({ ...matchObj, from }, zone, {
    load: trainedLoad,
  });
  const loads = new Map([...found].map(([day, { load }]) => [day, load / loadDenominator]));
  return { range, days, loads };
}

type FiguresOfDay = Figures<typeof totals & typeof jumps>;

const nothing: FiguresOfDay = {
  load: 0,
  totalDistance: 0,
  accZone4And5: 0,
  decZone4And5: 0,
  distanceZone4And5: 0,
  totalJumps: 0,
  avgMaxJump: 0,
  avgJumpHeight: 0,
};

export const teamBiometricsMethods = methods({
  getTeamDailyTotalsByGroupForRange: {
    args: {
      teamId: id,
      startDate: optional(date),
      endDate: optional(date),
      numDaysBack: optional(number),
      teamSessionTypes: optional(ids),
    },
    may: coachOfTeam,
    run: TeamBiometrics.getTeamDailyTotalsByGroupForRange,
    unblock: true,
    again: true,
    onlyReads: true,
  },
});
