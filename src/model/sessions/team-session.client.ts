/*
 * Gathers what screens do with sessions into one object, whose members mostly pass straight to the
 * server. Starting and stopping a session first add the device's own time, and the sum of drill
 * durations is worked out locally without a call.
 */
import { remote } from '../../platform/server.client';
import type { sessionResultMethods } from '../results/session-results.server';
import { getTeamSessionTagsDurationSecs } from './drills';
import type { teamSessionMethods } from './team-session.server';

/**
 * Two method tables are joined, as reading calls such as `getTeamSessionById` are not in
 * `teamSessionMethods`. Both are imported as types only, so no server code comes along to the
 * client.
 */
const server = remote<typeof teamSessionMethods & typeof sessionResultMethods>();

/** The team's sessions as screens use them: planned, run drill by drill, and stopped. */
export const TeamSession = {
  addTeamSession: server.addTeamSession,
  getTeamSessionById: server.getTeamSessionById,
  getTeamSessionWithTags: server.getTeamSessionWithTags,
  updateTeamSessionById: server.updateTeamSessionById,
  deleteTeamSession: server.deleteTeamSession,

  // Both at the moment of this device, also when the call arrives later.
  startTeamSessioinById: (of: Parameters<typeof server.startTeamSessioinById>[0]) =>
    server.startTeamSessioinById({ startDate: new Date(), ...of }),
  // What the caller gives is spread last and wins over the default. That holds for a key given as
  // `undefined` too: leave `endDate` out to get the present moment.
  stopTeamSessionById: (of: Parameters<typeof server.stopTeamSessionById>[0]) =>
    server.stopTeamSessionById({ endDate: new Date(), ...of }),
  startTeamSessionTag: server.startTeamSessionTag,
  stopTeamSessionTag: server.stopTeamSessionTag,
  updateTeamSessionTag: server.updateTeamSessionTag,

  updateTeamSessionTags: server.updateTeamSessionTags,
  updateTeamSessionTagsWithDuration: server.updateTeamSessionTagsWithDuration,
  deleteTeamSessionTag: server.deleteTeamSessionTag,
  getTeamSessionTagsDurationSecs,

  excludeTransmitterFromSession: server.excludeTransmitterFromSession,
  tagPlayerBiometrics: server.tagPlayerBiometrics,

  changeTeamSessionDate: server.changeTeamSessionDate,
  addSessionsFromCSV: server.addSessionsFromCSV,

  getTeamSessionsForTeam: server.getTeamSessionsForTeam,
  getTeamSessionWithTeamDoc: server.getTeamSessionWithTeamDoc,
  getTeamSessionLoadForDays: server.getTeamSessionLoadForDays,
};
