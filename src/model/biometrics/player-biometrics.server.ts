/*
 * Collects the server functions that store, repair, sum up and export sensor packets, and offers
 * part of them to clients as remote methods. Server code calls the functions directly through the
 * collecting object, where no access rule of the method table is asked. A client's call goes
 * through the table instead, whose entries pair an argument schema and an access rule with the
 * function that answers. The client module takes its types from that table, so renaming an entry
 * or changing its arguments changes what clients can call. The functions themselves live in the
 * imported modules; only small adapters and access rules are written out here.
 */
import { z } from 'zod';
import { date, flag, id, ids, number, optional, text } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods } from '../../platform/ddp/contract.server';
import { log } from '../../platform/log.server';
import {
  getPlayerBiometricData,
  getRecentTransmittersIdsWithBiometrics,
  getRecentTransmittersWithBiometrics,
} from '../packets/recent-packets.server';
import { transmitterSchema } from '../packets/transmitter-schema';
import {
  cleanUpJunkPackets,
  clearDuplicatePacketsForTransmitterId,
  fixBadReportTimesWithProcessedAt,
} from '../packets/upkeep.server';
import { storeNewBiometricPacket, storePacketsArrayFromApp } from '../packets/upload.server';
import { getForeignTransmitters } from '../packets/wearers.server';
import { administrator, anyone, coachOfPlayer, coachOfTeam, signedIn } from '../people/access.server';
import { seenPlayers } from '../people/seen.server';
import { Player } from '../roster/player.server';
import { hasGatewayKey } from '../sensors/gateway-key.server';
import { getMuscleLoadForAccelerations } from './accelerated-muscles.server';
import { getFatigueResults } from './fatigue.server';
import { getStatsForTimePeriodByIntervals } from './interval-series.server';
import { getExpressMainMetricsAggregation, getMainMetricsAggregation } from './main-metrics.server';
import { getRpeLoadForTeamByInterval } from './mean-loads.server';
import { getCounterPerDayByTransmitter, getCountPerDay, getDaysWithMissingSessions } from './packet-days.server';
import { getStatsForCurrentDay, getStatsForTimePeriod } from './period-stats.server';
import { exportBiometricsToCSV, exportTeamBiometricsToCSV } from './raw-export.server';
import { groupBy } from './selections.server';
import { calculateCadenceBasedSpeedAndDistance } from './session-loads.server';

/** The packets of the players' sensors, and what they say when they are summed. */
export const PlayerBiometrics = {
  // Whatever falsy value the lookup gives, undefined or an empty id, becomes false, so callers
  // have one value to test for a player without a transmitter.
  getTransmitterId: async ({ playerId }: { playerId: string }): Promise<string | false> =>
    (await Player.getPlayerTransmitterId({ playerId })) || false,
  storeNewBiometricPacket,
  getRpeLoadForTeamByInterval,
  getStatsForTimePeriodByIntervals,
  getStatsForTimePeriod,
  getMainMetricsAggregation,
  getExpressMainMetricsAggregation,
  getStatsForCurrentDay,
  getMuscleLoadForAccelerations,
  getFatigueResults,
  exportBiometricsToCSV,
  exportTeamBiometricsToCSV,
  getCountPerDay,
  getCounterPerDayByTransmitter,
  getDaysWithMissingSessions,
  getPlayerBiometricData,
  getRecentTransmittersWithBiometrics,
  getRecentTransmittersIdsWithBiometrics,
  clearDuplicatePacketsForTransmitterId,
  cleanUpJunkPackets,
  fixBadReportTimesWithProcessedAt,
  calculateCadenceBasedSpeedAndDistance,
};

/**
 * The part of a request that coachOf reads. Methods that use it take more arguments than these
 * two, and those play no part in the decision.
 */
interface Whose {
  teamId?: string | undefined;
  playerId?: string | undefined;
}

/** The coach of the team, and of the player where one is named. */
async function coachOf({ teamId, playerId }: Whose): Promise<boolean> {
  // Without this line a request that names nobody would pass, because each half of the condition
  // below counts a missing id as allowed.
  if (!teamId && !playerId) return false;
  // Every id that is given must pass its own check. With only a teamId just coachOfTeam is asked;
  // with both, a refusal for the team ends it before the player is looked up.
  return (!teamId || (await coachOfTeam({ teamId }))) && (!playerId || (await coachOfPlayer({ playerId })));
}

/**
 * Shared by the methods that work on a period. Either end may be left out, so the functions behind
 * them must cope with an open period.
 */
const span = { startDate: optional(date), endDate: optional(date) };

/**
 * The keys are the names that clients call. A function that is only in PlayerBiometrics, such as
 * cleanUpJunkPackets or getStatsForTimePeriod, cannot be called through this table; adding an
 * entry here is what opens it, so its `may` has to be chosen with care.
 */
export const playerBiometricsMethods = methods({
  getCurrentSchema: {
    args: { version: optional(number) },
    may: signedIn,
    run: transmitterSchema,
    unblock: true,
    again: true,
  },
  getForeignTransmitters: {
    args: { transmitterIds: ids },
    may: signedIn,
    run: getForeignTransmitters,
    unblock: true,
    again: true,
  },
  storePacketsArrayFromApp: {
    // Each packet is looked at by itself: one that is wrong must not keep the others on the phone.
    args: { newPackets: z.array(z.unknown()).max(1000), gatewayName: optional(id), key: optional(text) },
    // A signed-in user needs no key, which is why gatewayName and key are optional. For others the
    // whole request goes to hasGatewayKey, which decides.
    may: (asked) => signedIn() || hasGatewayKey(asked),
    run: storePacketsArrayFromApp,
    unblock: true,
    again: true,
  },
  storeNewBiometricPacket: {
    args: { playerId: optional(id), packet: z.unknown() },
    // A packet for a named player needs that player's coach, while one without a player needs only
    // a signed-in user. The packet's shape is not checked by the schema, so
    // storeNewBiometricPacket receives it as it was sent.
    may: ({ playerId }) => (playerId ? coachOfPlayer({ playerId }) : signedIn()),
    run: storeNewBiometricPacket,
    unblock: true,
    again: true,
  },
  getTransmitterId: {
    args: { playerId: id },
    may: coachOfPlayer,
    run: PlayerBiometrics.getTransmitterId,
    unblock: true,
    again: true,
  },
  getCountPerDay: {
    args: { transmitterId: id },
    may: administrator,
    run: getCountPerDay,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getStatsForCurrentDay: {
    args: { playerId: id },
    may: coachOfPlayer,
    run: getStatsForCurrentDay,
    unblock: true,
    again: true,
  },
  getStatsForTimePeriodByIntervals: {
    args: {
      ...span,
      teamId: optional(id),
      playerId: optional(id),
      minuteInterval: optional(number),
      teamSessionId: optional(id),
      singlePlayer: optional(flag),
    },
    may: coachOf,
    run: getStatsForTimePeriodByIntervals,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getRpeLoadForTeamByInterval: {
    args: {
      ...span,
      teamId: id,
      minuteInterval: optional(number),
      includeAllTeams: optional(flag),
      queryMode: optional(z.enum(['playerId', 'transmitterId'])),
      excludedTransmitters: optional(ids),
      selectedPlayerIds: optional(ids),
    },
    may: coachOfTeam,
    run: getRpeLoadForTeamByInterval,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getMuscleLoadForAccelerations: {
    args: { ...span, teamId: optional(id), playerId: optional(id), teamSessionId: optional(id), groupBy },
    may: coachOf,
    run: getMuscleLoadForAccelerations,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getFatigueResults: {
    args: {
      playerId: id,
      teamSessionId: id,
      teamId: optional(id),
      numPoints: optional(z.number().int().min(1).max(10_000)),
      samplePointEvery: optional(number),
      maxPoints: optional(z.number().int().min(1)),
    },
    // With a teamId the player must be among those the caller sees in that team, so a player from
    // elsewhere is refused even if the team is the caller's own. Without one the question is only
    // whether the caller coaches the player.
    may: async ({ teamId, playerId }) =>
      teamId ? (await seenPlayers({ teamId })).has(playerId) : coachOfPlayer({ playerId }),
    run: getFatigueResults,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  exportTeamBiometricsToCSV: {
    args: {
      teamId: id,
      mode: optional(z.enum(['localfile', 'rawData'])),
      teamSessionId: optional(id),
      transmitterId: optional(id),
      startingFrom: optional(date),
      numPackets: optional(z.number().int()),
      startPacket: optional(z.number().int()),
    },
    may: coachOfTeam,
    run: exportTeamBiometricsToCSV,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  /** For trying a link. */
  sayHello123: {
    args: [],
    may: anyone,
    // Takes no arguments and touches no stored data, so an answer shows that the link and the
    // method table work.
    run: () => {
      log.info(`sayHello123 ${callerId()}`);
      return 'ya man';
    },
  },
});
