/*
 * Gathers the session figures by day, player, drill and week in one object and opens a set of them
 * to clients. Server code can call TeamSessionData directly; a client's call goes through its
 * entry in teamSessionDataMethods, which holds the shape of the arguments, the permission and the
 * function to run. The argument shapes build on one another, so a change to the smallest reaches
 * the methods that take the larger ones.
 */
import { z } from 'zod';
import { date, fieldList, id, ids, optional, text } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { isZone } from '../../platform/time/zone-names';
import { coachOfTeam, isCaller } from '../people/access.server';
import { dayLoads } from './day-loads.server';
import { teamAverages } from './team-averages.server';
import { getWeeklySummaryInfo } from './weekly-summary.server';

/** What the sessions that are over tell of weeks and seasons: by days, by players and by drills. */
export const TeamSessionData = { ...dayLoads, ...teamAverages, getWeeklySummaryInfo };

/** Devices that can't tell their zone name one that doesn't exist: the team's counts then. */
export const namedZone = z.string().transform((name) => (isZone(name) ? name : undefined));
/**
 * Leaving this out and sending an empty list differ: without it sessions of all kinds count, while
 * an empty list matches no session and gives no days.
 */
const sessionTypes = optional(z.array(z.string().max(200)).max(50));

const days = {
  teamId: id,
  fromDate: optional(date),
  toDate: optional(date),
  by: optional(z.enum(['completedAt', 'date'])),
  sessionTypes,
  numSessions: optional(z.number().int().min(0)),
  fields: optional(fieldList),
};
/**
 * Spreads days, so a new limit there also holds for the player and drill averages.
 */
const averages = { ...days, groupBy: optional(text), playerIds: optional(ids) };
const daySpans = optional(z.array(z.object({ from: date, to: date })).max(100));

/**
 * The client's type is derived from this object. A function of TeamSessionData without an entry,
 * such as getNormalValuesForTimePeriod, is therefore not among the client's methods.
 */
export const teamSessionDataMethods = methods({
  getWeeklySummaryInfo: {
    args: { teamId: id, coachId: optional(id) },
    // coachId serves this check alone: getWeeklySummaryInfo reads only teamId, so the answer
    // doesn't depend on which coach asks.
    may: async ({ teamId, coachId }) => isCaller(coachId) && coachOfTeam({ teamId }),
    run: getWeeklySummaryInfo,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getTeamSessionDataByDays: {
    args: days,
    may: coachOfTeam,
    run: TeamSessionData.getTeamSessionDataByDays,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getTeamSessionDataForDays: {
    args: {
      teamId: id,
      numSessions: z.number().int().min(1),
      startingFrom: optional(date),
      timezone: optional(namedZone),
    },
    may: coachOfTeam,
    run: TeamSessionData.getTeamSessionDataForDays,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getPlayerAveragesForDays: {
    args: averages,
    may: coachOfTeam,
    run: TeamSessionData.getPlayerAveragesForDays,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getPlayerAveragesForDaysWithNormalData: {
    args: { ...averages, daySpans },
    may: coachOfTeam,
    run: TeamSessionData.getPlayerAveragesForDaysWithNormalData,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getPlayerAveragesForSessionTypes: {
    args: averages,
    may: coachOfTeam,
    run: TeamSessionData.getPlayerAveragesForSessionTypes,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getPlayerAveragesForDayOfWeek: {
    args: averages,
    may: coachOfTeam,
    run: TeamSessionData.getPlayerAveragesForDayOfWeek,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getPlayerDataBySessions: {
    args: averages,
    may: coachOfTeam,
    run: TeamSessionData.getPlayerDataBySessions,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getDrillAveragesForDays: {
    args: averages,
    may: coachOfTeam,
    run: TeamSessionData.getDrillAveragesForDays,
    unblock: true,
    again: true,
    onlyReads: true,
  },
});
