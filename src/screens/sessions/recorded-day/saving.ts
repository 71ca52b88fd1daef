import { hasOtherTimes } from '../../../model/sessions/drill-edits';
import { startOf, type TeamSessionDoc } from '../../../model/sessions/sessions';
import { TeamSession } from '../../../model/sessions/team-session.client';
import { Failure } from '../../../platform/failure';
import { addDays, dayOf, instantOf } from '../../../platform/time/zones';
import { toText } from '../../../platform/values';
import { sessionIsGone } from '../session-gone';
import { changedTags, type DayForm, getSelectedPlayerIds, withoutFigures } from './day-form';
import { clockAt, lastDayOf } from './session-times';

interface OfSession {
  teamId: string;
  teamSessionId: string;
}

/** The times that the form says, as instants. */
export function spanOfForm(form: DayForm, zone: string): { from: Date; to: Date } | undefined {
  const { day, startTime, endTime, isOvernight } = form;
  if (!startTime || !endTime) return undefined;
  const lastDay = isOvernight && endTime < startTime ? addDays(day, 1) : lastDayOf(day, form);
  return { from: instantOf(day, startTime, zone), to: instantOf(lastDay, endTime, zone) };
}

function timesOf(form: DayForm, zone: string) {
  const span = spanOfForm(form, zone);
  if (!span || span.to < span.from) throw new Failure('invalid-times', 'The session ends before it starts.');
  return timesFrom(span.from, span.to);
}

const timesFrom = (startedAt: Date, completedAt: Date) => ({
  date: startedAt,
  startedAt,
  completedAt,
  actualTotalDurationSecs: (completedAt.getTime() - startedAt.getTime()) / 1000,
});

/** A refused call answers nothing. */
function given<T>(answer: T | undefined): T {
  if (answer === undefined) throw new Failure('refused');
  return answer;
}

/** Sessions in which this page has changed what counts, until they have new figures. */
const outdated = new Set<string>();

/** Has the session's packets found and summed. Fulfilled when every list shows the new figures. */
export async function rebuildSession(of: OfSession): Promise<void> {
  outdated.add(of.teamSessionId);
  await TeamSession.tagPlayerBiometrics({ ...of, sendReport: false, createReport: true });
  await refreshSession(of);
  outdated.delete(of.teamSessionId);
}

/** Sums its packets anew, with what has come since. */
const refreshSession = (of: OfSession) =>
  TeamSession.getTeamSessionsForTeam({
    ...of,
    filterOutIncomplete: true,
    includeSessionData: true,
    forceUpdate: true,
    fields: { date: 1 },
  });

/** Stores a new session. Another try goes on with what the one before has stored. */
export class NewSession {
  private stored: { text: string; teamSessionId: string } | undefined;

  /** Of the session that is stored already, perhaps without its figures. */
  get savedId(): string | undefined {
    return this.stored?.teamSessionId;
  }

  /** With `alone` it fails when another session has these hours. */
  async save(form: DayForm, { teamId, zone, alone }: { teamId: string; zone: string; alone: boolean }): Promise<void> {
    const times = timesOf(form, zone);
    const { startedAt, completedAt } = times;
    const session = {
      teamId,
      type: form.sessionType,
      notes: form.notes,
      ...times,
      taggingStartedAt: startedAt,
      taggingCompletedAt: completedAt,
      plannedDuration: null,
      plannedLoad: null,
      tags: form.tags.filter(({ flaggedForDeletion }) => !flaggedForDeletion),
      selectedPlayerIds: getSelectedPlayerIds(form),
    };
    const text = toText(session);
    if (this.stored && this.stored.text !== text) {
      // Meanwhile the coach has changed the form.
      await TeamSession.deleteTeamSession({ teamId, teamSessionId: this.stored.teamSessionId });
      this.stored = undefined;
    }
    if (!this.stored) {
      const teamSessionId = given(await TeamSession.addTeamSession({ ...session, alone }));
      this.stored = { text, teamSessionId };
    }
    await rebuildSession({ teamId, teamSessionId: this.stored.teamSessionId }).catch((error) => {
      console.error(error);
      throw new Failure('no-figures', 'The session is saved, but its figures are not there yet. Please try again.');
    });
  }
}

type Times = ReturnType<typeof timesOf>;

/**
 * Stores what the form says of a session that is there. With other words for it alone its packets stay its own: who has left the
 * team since would be missing.
 */
export async function updateTeamSession(form: DayForm, session: TeamSessionDoc, zone: string): Promise<void> {
  const { _id: teamSessionId, teamId, notes, type } = session;
  const of = { teamId, teamSessionId };
  const newOrUpdatedTags = changedTags(form.tags);
  const times = await timesToStore(form, session, zone);
  const found = await TeamSession.updateTeamSessionById(of, {
    partialUpdate: true,
    ...times,
    ...(form.notes !== (notes ?? '') && { notes: form.notes }),
    ...(form.sessionType !== type && { type: form.sessionType }),
  });
  if (given(found) === 0) throw new Failure('no-session', sessionIsGone);
  if (!times && newOrUpdatedTags.length === 0 && !outdated.has(teamSessionId)) {
    await refreshSession(of);
    return;
  }
  await TeamSession.updateTeamSessionTagsWithDuration({
    teamSessionDoc: { _id: teamSessionId, teamId },
    newOrUpdatedTags,
    shownTags: (session.tags ?? []).filter((_, place) => form.tags[place]?.hasUpdates).map(withoutFigures),
  });
  await rebuildSession(of);
}

/**
 * Another coach may have moved the session since the form was filled from it, or corrected its times. So it stays, unless
 * times were changed here: they are meant for where it was, so it goes back with all its drills. New times of a drill alone
 * leave a corrected session as it is.
 */
async function timesToStore(form: DayForm, session: TeamSessionDoc, zone: string): Promise<Times | undefined> {
  const { _id: teamSessionId, teamId, tags = [] } = session;
  const chosen = timesOf(form, zone);
  const startedAt = toTheSecond(chosen.startedAt, session.startedAt, zone);
  const completedAt = toTheSecond(chosen.completedAt, session.completedAt, zone);
  const latest = (await TeamSession.getTeamSessionById({ teamId, teamSessionId })) ?? session;
  const wasMoved = isMoved(session, latest);
  const isDrillMoved = form.tags.some((drill, place) => !drill.flaggedForDeletion && hasOtherTimes(drill, tags[place]));
  if (startedAt === session.startedAt && completedAt === session.completedAt && !(isDrillMoved && wasMoved)) {
    return undefined;
  }
  if (wasMoved) {
    await TeamSession.changeTeamSessionDate({ teamSessionId, shownStart: startOf(session), deltaTime: 0, move: true });
  }
  return timesFrom(startedAt, completedAt);
}

/** Who corrects one of the times leaves the drills where they were; a move takes them along. */
function isMoved(before: TeamSessionDoc, after: TeamSessionDoc): boolean {
  const by = Number(startOf(after)) - Number(startOf(before));
  return by !== 0 && Number(after.completedAt) - Number(before.completedAt) === by;
}

/** The form holds whole minutes. A time that nobody has changed there stays as it was recorded. */
function toTheSecond(chosen: Date, recorded: Date | null | undefined, zone: string): Date {
  const shown = (time: Date) => `${dayOf(time, zone)} ${clockAt(zone, time)}`;
  return recorded && shown(recorded) === shown(chosen) ? recorded : chosen;
}
