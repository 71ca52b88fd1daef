import { z } from 'zod';
import { flag, id, optional, text } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { groupBy } from '../biometrics/selections.server';
import { calculateSessionMuscleLoadForPlayer } from '../results/internal-loads.server';
import { tableModes } from '../results/player-tables.server';
import {
  getPlayerStatsForSession,
  getStatsPerPlayerForSession,
  getStatsPerPlayerForSessionByTag,
} from '../results/session-tables.server';
import { getPlayersSessionData, getTeamSessionTagData, shownTags } from '../results/session-totals.server';
import { coachOfTeam } from '../roster/access.server';
import { seenPlayers } from '../roster/seen.server';
import {
  getPlayersAndTransmittersForSession,
  mayReassign,
  reassignTransmitterForSession,
} from './session-devices.server';
import { tagTeamSession } from './tagging.server';

const session = { teamId: id, teamSessionId: id };

const table = {
  ...session,
  mode: optional(z.enum(tableModes)),
  playerId: optional(id),
  includePlayerName: optional(flag),
};

/** The coach of the team, who sees the player where one is named. */
const seesPlayer = async ({ teamId, playerId }: { teamId: string; playerId?: string | undefined }): Promise<boolean> =>
  (await coachOfTeam({ teamId })) && (!playerId || (await seenPlayers({ teamId })).has(playerId));

/** What the packets say of a session, and which of them are its own. */
export const sessionPacketMethods = methods({
  /** Answers when the stamps are there. */
  tagTeamSession: { args: { ...session, retag: optional(flag) }, may: coachOfTeam, run: tagTeamSession, again: true },
  reassignTransmitterForSession: {
    args: { ...session, transmitterId: id, newPlayerId: id },
    may: async (asked) => (await coachOfTeam(asked)) && mayReassign(asked),
    run: reassignTransmitterForSession,
    unblock: true,
    again: true,
  },
  getPlayersAndTransmittersForSession: {
    args: { teamId: id, teamSessionId: optional(id) },
    may: coachOfTeam,
    run: getPlayersAndTransmittersForSession,
    unblock: true,
    again: true,
  },
  getTeamSessionTagData: {
    args: session,
    may: coachOfTeam,
    run: async (of) => shownTags(of.teamId, await getTeamSessionTagData(of)),
    unblock: true,
    again: true,
  },
  getPlayersSessionData: {
    args: { teamId: id, teamSessionId: optional(id) },
    may: coachOfTeam,
    run: getPlayersSessionData,
    unblock: true,
    again: true,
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
    args: { ...table, groupBy },
    may: seesPlayer,
    run: getStatsPerPlayerForSession,
    unblock: true,
    again: true,
  },
  getStatsPerPlayerForSessionByTag: {
    args: table,
    may: seesPlayer,
    run: getStatsPerPlayerForSessionByTag,
    unblock: true,
    again: true,
  },
});
