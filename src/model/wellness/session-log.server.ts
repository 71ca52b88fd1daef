/*
 * Keeps the training sessions that coaches log and offers them to the client as remote methods.
 * Adding, changing by id and deleting each write to the store first and then pass the sessions
 * concerned to `refreshTeamLoad`, so that the team's loads follow. The reading functions return
 * sessions of one team, or their minutes summed up by day on the viewer's calendar. The methods at
 * the end check the form's fields and that the caller coaches the team.
 */
import { z } from 'zod';
import { date, id, optional } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods } from '../../platform/ddp/contract.server';
import { coachOfTeam } from '../people/access.server';
import type { TeamOfViewer } from '../surveys/survey-zones.server';
import { sessions } from './records.server';
import type { SessionDoc, SessionFields } from './session-log';
import { rangeAndOffset } from './team-days.server';
import { minutesByDay, refreshTeamLoad, viewersDays } from './team-load.server';

interface NewSession extends SessionFields {
  teamId: string;
  recordedBy?: string | undefined;
}

interface SessionOfTeam {
  teamId: string;
  sessionId: string;
}

/** The training that a coach logs by hand. Each change brings the loads of the last days up to date. */
export const Session = {
  async addSession(session: NewSession): Promise<string> {
    // `created` comes after the spread, so the server's time wins over anything of that name in
    // the session.
    const sessionId = await sessions.insert({ ...session, created: new Date() });
    // `recordedBy` stands in for the coach when there is no caller, as when the function is not
    // run by a remote call.
    await refreshTeamLoad({ teamId: session.teamId, coachId: callerId() ?? session.recordedBy }, [session]);
    return sessionId;
  },

  getSessionsForTeam: ({ teamId }: { teamId: string }): Promise<SessionDoc[]> =>
    sessions.find({ teamId }, { sort: { sessionDate: -1 } }),

  getLatestSessionForTeam: ({ teamId }: { teamId: string }): Promise<SessionDoc | undefined> =>
    sessions.findOne({ teamId }, { sort: { sessionDate: -1 } }),

  // The team is part of the filter because the permission check covers the team alone: with the id
  // of another team's session nothing is found.
  getSessionForTeamById: ({ teamId, sessionId }: SessionOfTeam): Promise<SessionDoc | undefined> =>
    sessions.findOne({ _id: sessionId, teamId }),

  /** Returns how many sessions it found, 0 or 1. */
  async updateSessionById({ teamId, sessionId }: SessionOfTeam, fields: Partial<SessionFields>): Promise<number> {
    // The old state is read before the write, as its date is needed afterwards.
    const before = await Session.getSessionForTeamById({ teamId, sessionId });
    if (!before) return 0;
    const updated = await sessions.updateOne({ _id: sessionId, teamId }, { $set: fields });
    // Both states are passed on, since a new date touches two days: a session moved from the 3rd
    // to the 5th changes the minutes of each.
    await refreshTeamLoad({ teamId, coachId: callerId() ?? undefined }, [before, { ...before, ...fields }]);
    return updated;
  },

  // Matches the exact moment of `sessionDate`, not its day, and changes each session of the team
  // that has it.
  updateSessionByDate: (
    { teamId, sessionDate }: Pick<SessionDoc, 'teamId' | 'sessionDate'>,
    fields: Partial<SessionDoc>,
  ): Promise<number> => sessions.updateMany({ teamId, sessionDate }, { $set: fields }),

  async deleteSession({ teamId, sessionId }: SessionOfTeam): Promise<void> {
    // Read before it is removed, because its date is needed to refresh the loads. A second call
    // finds nothing and leaves the loads alone.
    const removed = await Session.getSessionForTeamById({ teamId, sessionId });
    await sessions.remove({ _id: sessionId, teamId });
    if (removed) await refreshTeamLoad({ teamId, coachId: callerId() ?? undefined }, [removed]);
  },

  /** The days up to the one of `startingFrom`, on the coach's clock. */
  async calculateRangeAndOffset({ startingFrom = new Date(), days = 0, ...team }: DaysOfViewer) {
    const range = await viewersDays(team, startingFrom, days);
    return rangeAndOffset(range, range.end);
  },

  async getSessionDurationsByDay({ startDate, daysBackwards, ...team }: DurationsOf): Promise<Record<string, number>> {
    // A missing start date or number of days is passed as undefined, so the defaults of
    // `calculateRangeAndOffset` apply: now, and 0.
    const range = await Session.calculateRangeAndOffset({ ...team, startingFrom: startDate, days: daysBackwards });
    // Renamed to the store's operators for the query below; both ends count as within the range.
    const { startRange: $gte, endRange: $lte } = range;
    const logged = await sessions.find({ teamId: team.teamId, sessionDate: { $gte, $lte } });
    return Object.fromEntries(minutesByDay(logged));
  },

  /** Later ones too, also those of days to come. */
  async getSessionsFromLastSevenDays(team: TeamOfViewer): Promise<SessionDoc[]> {
    const { start } = await viewersDays(team, new Date(), 7);
    return sessions.find({ teamId: team.teamId, sessionDate: { $gte: start } });
  },

  // Finds sessions that lack the field altogether; a stored load of 0 is not missing.
  getSessionMissingLoad: ({ teamId }: { teamId: string }): Promise<SessionDoc[]> =>
    sessions.find({ teamId, sessionTeamLoad: { $exists: false } }),
};

interface DaysOfViewer extends TeamOfViewer {
  startingFrom?: Date | undefined;
  days?: number | undefined;
}

interface DurationsOf extends TeamOfViewer {
  startDate?: Date;
  daysBackwards?: number;
}

/** The form sends minutes as text: what counts is the whole number at its start. */
const minutes = z
  .union([z.number(), z.string().max(20)])
  .transform((value) => Number.parseInt(String(value), 10))
  .refine((value) => value >= 0 && value <= 24 * 60);

/**
 * Shared by adding, which needs all of them, and changing, which takes any part. As minutes, "90
 * min" gives 90, while text without a leading number is refused, since it fails both comparisons.
 * The local date is checked for its shape only.
 */
const fields = {
  sessionType: z.enum(['practice', 'weights', 'game']),
  sessionDate: date,
  sessionDuration: minutes,
  localSessionDate: z.string().regex(/^\d\d\/\d\d\/\d{4}$/),
};

const sessionOfTeam = { teamId: id, sessionId: id };

export const sessionMethods = methods({
  addSession: {
    args: { ...fields, teamId: id, recordedBy: optional(id) },
    may: coachOfTeam,
    // The caller's id is set after the spread and replaces any `recordedBy` that the client sent.
    run: (session) => Session.addSession({ ...session, recordedBy: callerId() ?? undefined }),
  },
  getSessionsForTeam: { args: { teamId: id }, may: coachOfTeam, run: Session.getSessionsForTeam, again: true },
  getLatestSessionForTeam: {
    args: { teamId: id },
    may: coachOfTeam,
    run: Session.getLatestSessionForTeam,
    again: true,
  },
  getSessionForTeamById: { args: sessionOfTeam, may: coachOfTeam, run: Session.getSessionForTeamById, again: true },
  updateSessionById: {
    args: [z.object(sessionOfTeam), z.object(fields).partial()],
    may: coachOfTeam,
    run: Session.updateSessionById,
    again: 'unless answered',
  },
  deleteSession: { args: sessionOfTeam, may: coachOfTeam, run: Session.deleteSession, again: true },
});
