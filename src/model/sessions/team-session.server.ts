/*
 * Puts the session functions of several modules together as `TeamSession` and declares which of
 * them clients may call. A call's arguments are described by the schemas here, `may` decides on
 * the caller, and `run` does the work. The schemas are shared between entries, so a change to one
 * of them reaches several calls.
 */
import { z } from 'zod';
import {
  date,
  dateOrText,
  flag,
  id,
  ids,
  longText,
  number,
  optional,
  shortText,
  text,
} from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { coachOfTeam, signedIn } from '../people/access.server';
import { getTeamSessionTagsDurationSecs } from './drills';
import { lifeCycle } from './life-cycle.server';
import {
  addSessionsFromCSV,
  changeTeamSessionDate,
  changeTeamSessionDateCopy,
  changeTeamSessionDateMove,
} from './moved-sessions.server';
import { teamSessions } from './records.server';
import { excludeTransmitterFromSession, seesWearers } from './session-devices.server';
import { tagPlayerBiometrics } from './tagging.server';

/** The team's sessions: planned, run drill by drill, stopped and moved. What came of them is in `results/`. */
export const TeamSession = {
  ...lifeCycle,
  getTeamSessionTagsDurationSecs,
  changeTeamSessionDate,
  changeTeamSessionDateCopy,
  changeTeamSessionDateMove,
  addSessionsFromCSV,
  excludeTransmitterFromSession,

  /** Returns before the packets have their stamps. */
  async tagPlayerBiometrics(asked: Parameters<typeof tagPlayerBiometrics>[0]): Promise<void> {
    // This waits until the tagging window is stored, and a session that isn't found fails the
    // call. The stamping itself comes back as `done` inside an object; a bare promise would be
    // awaited along with the rest.
    await tagPlayerBiometrics(asked);
  },
};

const when = dateOrText.nullish();
/** Forms send what was typed into a field. */
const figure = z
  .union([number, text])
  .nullish()
  .transform((typed) => (typed === undefined || typed === null || typed === '' ? null : Number(typed)))
  .refine((value) => value === null || Number.isFinite(value));

/**
 * `figure` turns "12.5" into 12.5 and an empty or missing field into null, and refuses text that
 * gives no finite number. A missing name becomes ''. Kept figures such as `sessionData` are not
 * listed, and `z.object` drops unlisted keys, so a form can't overwrite them.
 */
const drillFields = {
  _id: id,
  name: text.nullish().transform((name) => name ?? ''),
  duration: figure,
  sequence: optional(number),
  defaultLoadPerMinute: figure,
  startedAt: optional(date),
  completedAt: optional(date),
  actualDurationSecs: optional(number),
  estimatedTotalLoad: optional(number),
  teamSessionTagId: optional(id),
  notes: optional(text),
};
/**
 * The cap holds for each list by itself, before any session is read. `demandFittingDrills` looks
 * at the number again when the drills are stored.
 */
const drills = z.array(z.object({ ...drillFields, storedId: optional(id) })).max(1000);
/**
 * One list carries new, changed and deleted drills, told apart by their flags. A drill flagged for
 * deletion is still an entry and counts towards the 500.
 */
const editedDrills = z
  .array(
    z.object({
      ...drillFields,
      tagId: optional(id),
      isNewTag: optional(flag),
      hasUpdates: optional(flag),
      flaggedForDeletion: optional(flag),
    }),
  )
  .max(500);

/**
 * `teamId` is optional so that a call without it gets as far as `may` and `run`.
 * `excludedTransmitters` is not among these fields; it has a call of its own.
 */
const sessionFields = {
  teamId: optional(id),
  date: when,
  type: shortText.nullish(),
  notes: text.nullish(),
  tags: optional(drills),
  shownTags: optional(drills),
  plannedDuration: number.nullish(),
  plannedLoad: number.nullish(),
  createdBy: optional(id),
  startedAt: optional(date),
  completedAt: optional(date),
  taggingStartedAt: optional(date),
  taggingCompletedAt: optional(date),
  actualTotalDurationSecs: optional(number),
  selectedPlayerIds: optional(ids),
};

const session = { teamId: id, teamSessionId: id };
/**
 * Everything in `tag` is optional, so a call that names no drill passes the schema and is left to
 * the method.
 */
const drillOfSession = {
  ...session,
  tag: z.object({
    _id: optional(id),
    name: optional(text),
    sequence: optional(number),
    startedAt: when,
    completedAt: when,
  }),
};

/**
 * Members of `TeamSession` that have no entry, such as `changeTeamSessionDateCopy`, can't be
 * called through this table.
 */
export const teamSessionMethods = methods({
  addTeamSession: {
    args: { ...sessionFields, alone: optional(flag) },
    // Without a team the answer says what is missing.
    may: ({ teamId }) => (teamId ? coachOfTeam({ teamId }) : signedIn()),
    run: TeamSession.addTeamSession,
  },
  updateTeamSessionById: {
    args: [z.object(session), z.object({ ...sessionFields, partialUpdate: optional(flag) })],
    // The team can be named twice. Only the one beside the session's id is checked for a coach, so
    // fields that name a different team are refused; otherwise a coach of team A could send team B
    // in them.
    may: async (of, { teamId }) => (!teamId || teamId === of.teamId) && coachOfTeam(of),
    run: TeamSession.updateTeamSessionById,
    // A drill that is planned a second time would be added once more.
    again: 'unless answered',
  },
  updateTeamSessionTags: {
    args: { ...session, tags: drills, shownTags: optional(drills) },
    may: coachOfTeam,
    run: TeamSession.updateTeamSessionTags,
    again: 'unless answered',
  },
  startTeamSessioinById: {
    args: { ...session, startDate: optional(date), forceNewStartDate: optional(flag), alone: optional(flag) },
    may: coachOfTeam,
    run: TeamSession.startTeamSessioinById,
    again: 'unless answered',
  },
  stopTeamSessionById: {
    args: { ...session, endDate: optional(date) },
    may: coachOfTeam,
    run: TeamSession.stopTeamSessionById,
    again: 'unless answered',
  },
  startTeamSessionTag: {
    args: drillOfSession,
    may: coachOfTeam,
    run: TeamSession.startTeamSessionTag,
    again: 'unless answered',
  },
  stopTeamSessionTag: {
    args: { ...drillOfSession, completedTeamSessionAt: when },
    may: coachOfTeam,
    run: TeamSession.stopTeamSessionTag,
    again: 'unless answered',
  },
  updateTeamSessionTag: {
    args: drillOfSession,
    may: coachOfTeam,
    run: TeamSession.updateTeamSessionTag,
    again: 'unless answered',
  },
  deleteTeamSessionTag: {
    args: { ...drillOfSession, unlessStarted: optional(flag) },
    may: coachOfTeam,
    run: TeamSession.deleteTeamSessionTag,
    again: 'unless answered',
  },
  updateTeamSessionTagsWithDuration: {
    args: {
      teamSessionDoc: optional(z.object({ _id: id, teamId: id })),
      newOrUpdatedTags: editedDrills,
      shownTags: optional(editedDrills),
    },
    // Without a session there is no team to ask about, so being signed in is enough.
    may: async ({ teamSessionDoc }) => (teamSessionDoc ? coachOfTeam(teamSessionDoc) : signedIn()),
    run: TeamSession.updateTeamSessionTagsWithDuration,
    again: 'unless answered',
  },
  excludeTransmitterFromSession: {
    args: { ...session, transmitterId: id, shouldExcludeTransmitter: optional(flag) },
    // Both must hold, and `seesWearers` is asked second, for coaches of the team only.
    may: async (of) => (await coachOfTeam(of)) && seesWearers(of),
    run: TeamSession.excludeTransmitterFromSession,
    again: true,
  },
  deleteTeamSession: {
    args: { ...session, unlessStarted: optional(flag) },
    may: coachOfTeam,
    run: TeamSession.deleteTeamSession,
    again: true,
  },
  tagPlayerBiometrics: {
    args: { ...session, sendReport: optional(flag), createReport: optional(flag), retag: optional(flag) },
    may: coachOfTeam,
    run: TeamSession.tagPlayerBiometrics,
    again: true,
  },
  changeTeamSessionDate: {
    args: {
      teamSessionId: id,
      deltaTime: number,
      shownStart: optional(date),
      move: optional(flag),
      includeTags: optional(flag),
    },
    // The arguments hold no team, so it is taken from the stored session and not from the caller's
    // word. For an unknown id anyone signed in gets through, and the answer is left to
    // `changeTeamSessionDate`.
    may: async ({ teamSessionId }) => {
      const known = await teamSessions.get(teamSessionId);
      return known ? coachOfTeam(known) : signedIn();
    },
    run: changeTeamSessionDate,
  },
  addSessionsFromCSV: {
    args: { contents: longText, teamId: id },
    may: coachOfTeam,
    run: addSessionsFromCSV,
  },
});
