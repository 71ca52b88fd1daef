/*
 * Declares the calls by which clients have a session's packets stamped, give a transmitter to
 * another player, or read players and transmitters. Each entry ties its argument checks and a
 * coach check to the function that does the work.
 */
import { flag, id, optional } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { coachOfTeam } from '../people/access.server';
import {
  getPlayersAndTransmittersForSession,
  mayReassign,
  reassignTransmitterForSession,
} from './session-devices.server';
import { tagTeamSession } from './tagging.server';

const session = { teamId: id, teamSessionId: id };

/** Which packets are a session's own. */
export const sessionPacketMethods = methods({
  /** Fulfilled when the stamps are there. */
  tagTeamSession: { args: { ...session, retag: optional(flag) }, may: coachOfTeam, run: tagTeamSession, again: true },
  reassignTransmitterForSession: {
    args: { ...session, transmitterId: id, newPlayerId: id },
    // `mayReassign` is only asked once `coachOfTeam` has said yes, so it can't tell outsiders
    // anything about the team's session.
    may: async (asked) => (await coachOfTeam(asked)) && mayReassign(asked),
    run: reassignTransmitterForSession,
    unblock: true,
    again: 'unless answered',
  },
  getPlayersAndTransmittersForSession: {
    args: { teamId: id, teamSessionId: optional(id) },
    may: coachOfTeam,
    run: getPlayersAndTransmittersForSession,
    unblock: true,
    again: true,
  },
});
