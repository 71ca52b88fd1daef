import { z } from 'zod';
import { date, flag, id, ids, number, optional, text } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods } from '../../platform/ddp/contract.server';
import { log } from '../../platform/log.server';
import { clearStamps } from '../biometrics/stamping.server';
import { coachOfTeam, signedIn } from '../roster/access.server';
import { TimeUtils } from '../roster/time-utils.server';
import {
  type EditedDrill,
  editDrills,
  getTeamSessionTagsDurationSecs,
  mergeSessionTags,
  startDrill,
  stopAllDrills,
  stopDrill,
} from './drills';
import { teamSessions } from './records.server';
import { scheduleSessionReport } from './report-requests.server';
import { buildTeamSessionDoc, type SentSession, type When } from './session-builder.server';
import type { SessionTagRecord, TeamSessionDoc } from './sessions';
import { changeSession, type SessionOfTeam, sessionOf } from './stored-session.server';
import { taggingPad, tagPlayerBiometrics, tagTeamSession } from './tagging.server';

/** A drill as a running session's screen names it. */
interface NamedDrill {
  _id?: string | undefined;
  name?: string | undefined;
  sequence?: number | undefined;
  startedAt?: When;
  completedAt?: When;
}

type DrillOfSession = SessionOfTeam & { tag: NamedDrill };

/** The team's sessions: planned, run drill by drill, and stopped. */
export const TeamSession = {
  getTeamSessionTagsDurationSecs,

  addTeamSession: async (sent: SentSession): Promise<string> =>
    teamSessions.insert(await buildTeamSessionDoc({ ...sent, createdBy: callerId() ?? sent.createdBy })),

  async getTeamSessionById(of: SessionOfTeam): Promise<TeamSessionDoc | null> {
    const [session, timezone] = await Promise.all([sessionOf(of), TimeUtils.getTimezone(of)]);
    return session ? { ...session, ...(timezone && { timezone }) } : null;
  },

  async getTeamSessionWithTags(of: SessionOfTeam) {
    const teamSession = await TeamSession.getTeamSessionById(of);
    return { teamSession, tags: teamSession?.tags ?? [] };
  },

  /** Answers how many sessions it found, 0 or 1. With `partialUpdate` what isn't sent stays as it is. */
  async updateTeamSessionById(
    of: SessionOfTeam,
    { partialUpdate, ...sent }: SentSession & { partialUpdate?: boolean | undefined },
  ): Promise<number> {
    const changed = await changeSession(of, (session) =>
      partialUpdate ? changesOf(of, sent) : buildTeamSessionDoc(sent, session),
    );
    return changed ? 1 : 0;
  },

  async updateTeamSessionTags({ tags, ...of }: SessionOfTeam & { tags: SessionTagRecord[] }) {
    const changed = await changeSession(of, (session) => ({ tags: mergeSessionTags(session.tags ?? [], tags) }));
    return changed?.tags ?? null;
  },

  async startTeamSessioinById({
    startDate = new Date(),
    forceNewStartDate,
    ...of
  }: SessionOfTeam & { startDate?: Date | undefined; forceNewStartDate?: boolean | undefined }): Promise<void> {
    await changeSession(of, ({ startedAt }) =>
      startedAt && !forceNewStartDate ? undefined : { startedAt: startDate, taggingStartedAt: startDate },
    );
  },

  /** The first drill starts the session, and each ends the one before it. Answers the drills. */
  async startTeamSessionTag({ tag, ...of }: DrillOfSession): Promise<SessionTagRecord[] | undefined> {
    const at = await instantFor(of, tag.startedAt);
    const changed = await changeSession(of, (session) => {
      const tags = startDrill(session.tags ?? [], tag, at);
      if (!tags || session.startedAt) return tags && { tags };
      return { tags, startedAt: at, taggingStartedAt: new Date(at.getTime() - taggingPad) };
    });
    return changed?.tags;
  },

  /** Ends a drill, and with `completedTeamSessionAt` the session. Answers the drills. */
  async stopTeamSessionTag({
    tag,
    completedTeamSessionAt,
    ...of
  }: DrillOfSession & { completedTeamSessionAt?: When }): Promise<SessionTagRecord[] | undefined> {
    const at = await instantFor(of, tag.completedAt);
    const end = completedTeamSessionAt && (await instantFor(of, completedTeamSessionAt));
    const changed = await changeSession(of, (session) => {
      if (session.completedAt) return undefined;
      const stopped = stopDrill(session.tags ?? [], tag, at);
      if (!end) return stopped && { tags: stopped };
      const tags = stopAllDrills(stopped ?? session.tags ?? [], end);
      return {
        tags,
        completedAt: end,
        taggingCompletedAt: new Date(end.getTime() + taggingPad),
        actualTotalDurationSecs: sumOf(tags, 'actualDurationSecs'),
        estimatedTotalLoad: sumOf(tags, 'estimatedTotalLoad'),
      };
    });
    if (changed) await afterStop(of, Boolean(end));
    return changed?.tags;
  },

  /** Ends one drill and nothing else. */
  async updateTeamSessionTag({ tag, ...of }: DrillOfSession): Promise<void> {
    const at = await instantFor(of, tag.completedAt);
    await changeSession(of, (session) => {
      const tags = stopDrill(session.tags ?? [], tag, at);
      return tags && { tags };
    });
  },

  async stopTeamSessionById({
    endDate = new Date(),
    ...of
  }: SessionOfTeam & { endDate?: Date | undefined }): Promise<void> {
    const changed = await changeSession(of, ({ startedAt, tags = [], completedAt }) =>
      completedAt
        ? undefined
        : {
            tags: stopAllDrills(tags, endDate),
            completedAt: endDate,
            taggingCompletedAt: endDate,
            isActive: false,
            actualTotalDurationSecs: startedAt ? (endDate.getTime() - startedAt.getTime()) / 1000 : null,
          },
    );
    if (changed) await afterStop(of, true);
  },

  async deleteTeamSessionTag({ tag, ...of }: DrillOfSession): Promise<void> {
    const changed = await changeSession(of, ({ tags = [] }) => ({
      tags: tags.filter(({ _id, name }) => _id !== tag._id || name !== tag.name),
    }));
    if (!changed) log.info('no team session doc found');
  },

  /** What the form of a past session has changed in its drills. */
  async updateTeamSessionTagsWithDuration({ teamSessionDoc, newOrUpdatedTags }: EditedDrills): Promise<void> {
    if (!teamSessionDoc) return log.info('no team session doc found');
    const of = { teamId: teamSessionDoc.teamId, teamSessionId: teamSessionDoc._id };
    const changed = await changeSession(of, ({ tags = [] }) => ({ tags: editDrills(tags, newOrUpdatedTags) }));
    if (changed) await afterStop(of, false);
  },

  /** From the next tagging on the transmitter's packets count for the session, or no longer do. */
  async excludeTransmitterFromSession({
    transmitterId,
    shouldExcludeTransmitter,
    ...of
  }: SessionOfTeam & { transmitterId: string; shouldExcludeTransmitter?: boolean | undefined }): Promise<void> {
    await changeSession(of, ({ excludedTransmitters = [] }) => {
      const others = excludedTransmitters.filter((excluded) => excluded !== transmitterId);
      return { excludedTransmitters: shouldExcludeTransmitter ? [...others, transmitterId] : others };
    });
  },

  async deleteTeamSession({ teamId, teamSessionId }: SessionOfTeam): Promise<void> {
    const removed = await teamSessions.remove({ _id: teamSessionId, teamId });
    if (removed > 0) await clearStamps({ teamId, teamSessionId, playerIds: [] });
  },

  /** Answers before the packets have their stamps. */
  async tagPlayerBiometrics(asked: Parameters<typeof tagPlayerBiometrics>[0]): Promise<void> {
    await tagPlayerBiometrics(asked);
  },
};

interface EditedDrills {
  teamSessionDoc?: { _id: string; teamId: string } | undefined;
  newOrUpdatedTags: EditedDrill[];
}

/** What follows when a drill or a session has ended, or was changed afterwards. */
async function afterStop(of: SessionOfTeam, isOver: boolean): Promise<void> {
  if (isOver) await scheduleSessionReport(of);
  await tagPlayerBiometrics(of);
}

const instantFor = async ({ teamId }: SessionOfTeam, date: When): Promise<Date> => TimeUtils.toUTC({ date, teamId });

/** What may change without the rest of the session. A time that is none leaves the stored one. */
async function changesOf(of: SessionOfTeam, sent: SentSession): Promise<Partial<TeamSessionDoc>> {
  const { type, notes, date: planned, startedAt, completedAt, actualTotalDurationSecs } = sent;
  return {
    ...(type !== undefined && { type }),
    ...(notes !== undefined && { notes }),
    ...(planned && { date: await instantFor(of, planned) }),
    ...(startedAt && { startedAt }),
    ...(completedAt && { completedAt }),
    ...(actualTotalDurationSecs !== undefined && { actualTotalDurationSecs }),
  };
}

const sumOf = (drills: readonly SessionTagRecord[], name: 'actualDurationSecs' | 'estimatedTotalLoad'): number =>
  drills.reduce((sum, drill) => sum + (drill[name] ?? 0), 0);

const when = z.union([date, text]).nullish();
/** Forms send what was typed into a field. */
const figure = z
  .union([number, text])
  .nullish()
  .transform((typed) => (typed === undefined || typed === null || typed === '' ? null : Number(typed)))
  .refine((value) => value === null || Number.isFinite(value));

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
const drills = z.array(z.object(drillFields)).max(500);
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

const sessionFields = {
  teamId: optional(id),
  date: when,
  type: text.nullish(),
  notes: text.nullish(),
  tags: optional(drills),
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

export const teamSessionMethods = methods({
  addTeamSession: {
    args: sessionFields,
    // Without a team the answer says what is missing.
    may: ({ teamId }) => (teamId ? coachOfTeam({ teamId }) : signedIn()),
    run: TeamSession.addTeamSession,
  },
  getTeamSessionById: { args: session, may: coachOfTeam, run: TeamSession.getTeamSessionById, again: true },
  getTeamSessionWithTags: { args: session, may: coachOfTeam, run: TeamSession.getTeamSessionWithTags, again: true },
  updateTeamSessionById: {
    args: [z.object(session), z.object({ ...sessionFields, partialUpdate: optional(flag) })],
    may: async (of, { teamId }) => (!teamId || teamId === of.teamId) && coachOfTeam(of),
    run: TeamSession.updateTeamSessionById,
    again: true,
  },
  updateTeamSessionTags: {
    args: { ...session, tags: drills },
    may: coachOfTeam,
    run: TeamSession.updateTeamSessionTags,
    again: true,
  },
  startTeamSessioinById: {
    args: { ...session, startDate: optional(date), forceNewStartDate: optional(flag) },
    may: coachOfTeam,
    run: TeamSession.startTeamSessioinById,
    again: true,
  },
  stopTeamSessionById: {
    args: { ...session, endDate: optional(date) },
    may: coachOfTeam,
    run: TeamSession.stopTeamSessionById,
    again: true,
  },
  startTeamSessionTag: { args: drillOfSession, may: coachOfTeam, run: TeamSession.startTeamSessionTag, again: true },
  stopTeamSessionTag: {
    args: { ...drillOfSession, completedTeamSessionAt: when },
    may: coachOfTeam,
    run: TeamSession.stopTeamSessionTag,
    again: true,
  },
  updateTeamSessionTag: { args: drillOfSession, may: coachOfTeam, run: TeamSession.updateTeamSessionTag, again: true },
  deleteTeamSessionTag: { args: drillOfSession, may: coachOfTeam, run: TeamSession.deleteTeamSessionTag, again: true },
  updateTeamSessionTagsWithDuration: {
    args: { teamSessionDoc: optional(z.object({ _id: id, teamId: id })), newOrUpdatedTags: editedDrills },
    may: async ({ teamSessionDoc }) => (teamSessionDoc ? coachOfTeam(teamSessionDoc) : signedIn()),
    run: TeamSession.updateTeamSessionTagsWithDuration,
    again: true,
  },
  excludeTransmitterFromSession: {
    args: { ...session, transmitterId: id, shouldExcludeTransmitter: optional(flag) },
    may: coachOfTeam,
    run: TeamSession.excludeTransmitterFromSession,
    again: true,
  },
  deleteTeamSession: { args: session, may: coachOfTeam, run: TeamSession.deleteTeamSession, again: true },
  tagPlayerBiometrics: {
    args: { ...session, sendReport: optional(flag), createReport: optional(flag), retag: optional(flag) },
    may: coachOfTeam,
    run: TeamSession.tagPlayerBiometrics,
    again: true,
  },
  /** Answers when the stamps are there. */
  tagTeamSession: {
    args: { ...session, retag: optional(flag) },
    may: coachOfTeam,
    run: tagTeamSession,
    again: true,
  },
});
