/*
 * Sets out the methods by which a client reads a team's sessions with their figures. Each entry
 * joins the shape of the arguments, a `may` check and the function that computes the answer, so
 * the work itself lies in the imported functions. Shapes used more than once are built first and
 * spread into the entries, and what is read from them passes to both `may` and `run`. Access to
 * the team is checked throughout, and where the check takes a player, that player must be among
 * those the caller sees.
 */
import { z } from 'zod';
import { date, fieldList, flag, id, optional, text } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { groupBy } from '../biometrics/selections.server';
import { coachOfTeam, isCaller } from '../people/access.server';
import { seenPlayers } from '../people/seen.server';
import { calculateSessionMuscleLoadForPlayer } from './internal-loads.server';
import { tableModes } from './player-tables.server';
import {
  getTeamSessionById,
  getTeamSessionLoadForDays,
  getTeamSessionsForTeam,
  getTeamSessionWithTags,
  getTeamSessionWithTeamDoc,
} from './session-lists.server';
import {
  getPlayerStatsForSession,
  getStatsPerPlayerForSession,
  getStatsPerPlayerForSessionByTag,
} from './session-tables.server';
import {
  getPlayersSessionData,
  getTeamSessionData,
  getTeamSessionTagData,
  withoutUnseenPlayers,
} from './session-totals.server';
import { namedZone } from './team-session-data.server';

/**
 * Both ids are required. `coachOfTeam` judges by `teamId`, so a shape without it would leave the
 * check nothing to go by.
 */
const session = { teamId: id, teamSessionId: id };

const sortedBy = z.enum(['date', 'startedAt', 'completedAt', 'createdAt', 'type']);
/**
 * A `limit` of 0 or -5 passes here and lists everything, since getTeamSessionsForTeam hands on
 * only a limit above 0. Without `includeSessionData`, `forceUpdate` and `retag` change nothing.
 */
const list = {
  teamId: id,
  sort: optional(z.partialRecord(sortedBy, z.union([z.literal(1), z.literal(-1)]))),
  limit: optional(z.number().int()),
  filterOutIncomplete: optional(flag),
  includeSessionData: optional(flag),
  forceUpdate: optional(flag),
  teamSessionId: optional(id),
  retag: optional(flag),
  fields: optional(fieldList),
};

/**
 * `playerId` may be left out here. `seesPlayer` then checks the team alone, so the functions
 * behind it must cope with a request for no particular player.
 */
const table = {
  ...session,
  mode: optional(z.enum(tableModes)),
  playerId: optional(id),
  includePlayerName: optional(flag),
  graphs: optional(flag),
};

/** The coach of the team, who sees the player where one is named. */
const seesPlayer = async ({ teamId, playerId }: { teamId: string; playerId?: string | undefined }): Promise<boolean> =>
  (await coachOfTeam({ teamId })) && (!playerId || (await seenPlayers({ teamId })).has(playerId));

/** Sessions as they are looked at: with what came of them. */
export const sessionResultMethods = methods({
  getTeamSessionById: { args: session, may: coachOfTeam, run: getTeamSessionById, again: true },
  getTeamSessionWithTags: { args: session, may: coachOfTeam, run: getTeamSessionWithTags, again: true },
  getTeamSessionData: {
    args: session,
    may: coachOfTeam,
    // `may` has asked only about the team. Which players' rows the caller gets is settled here,
    // after the figures are read, so the wrapper has to stay around the result.
    run: async (of) => withoutUnseenPlayers(of.teamId, await getTeamSessionData(of)),
    unblock: true,
    again: true,
  },
  getTeamSessionsForTeam: {
    args: { ...list, fromDate: optional(date), toDate: optional(date), filterOutCompleted: optional(flag) },
    may: coachOfTeam,
    run: getTeamSessionsForTeam,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getTeamSessionWithTeamDoc: {
    args: list,
    may: coachOfTeam,
    run: getTeamSessionWithTeamDoc,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getTeamSessionLoadForDays: {
    args: {
      teamId: id,
      numSessions: z.number().int().min(1).max(1000),
      timezone: optional(namedZone),
      startingFrom: optional(date),
      coachId: optional(id),
    },
    // A given `coachId` decides whose time zone labels the days when no `timezone` comes along, so
    // it is checked before the team is.
    may: async ({ teamId, coachId }) => isCaller(coachId) && coachOfTeam({ teamId }),
    run: getTeamSessionLoadForDays,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getTeamSessionTagData: {
    args: session,
    may: coachOfTeam,
    // As with getTeamSessionData, the players are sifted after reading, because `may` knows only
    // the team.
    run: async (of) => withoutUnseenPlayers(of.teamId, await getTeamSessionTagData(of)),
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getPlayersSessionData: {
    args: { teamId: id, teamSessionId: optional(id) },
    may: coachOfTeam,
    run: getPlayersSessionData,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getPlayerStatsForSession: {
    args: { ...session, playerId: id, forceUpdate: optional(flag), preAdjustPlayerLoad: optional(flag) },
    may: seesPlayer,
    run: getPlayerStatsForSession,
    unblock: true,
    again: true,
  },
  calculateSessionMuscleLoadForPlayer: {
    args: { ...session, playerId: optional(id), tagName: optional(text), forceUpdate: optional(flag) },
    may: seesPlayer,
    run: calculateSessionMuscleLoadForPlayer,
    unblock: true,
    again: true,
  },
  getStatsPerPlayerForSession: {
    args: { ...table, groupBy, latest: optional(flag) },
    may: seesPlayer,
    run: getStatsPerPlayerForSession,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getStatsPerPlayerForSessionByTag: {
    args: table,
    may: seesPlayer,
    run: getStatsPerPlayerForSessionByTag,
    unblock: true,
    again: true,
    onlyReads: true,
  },
});
