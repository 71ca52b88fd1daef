import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import { TeamSession } from '../../../model/sessions/team-session.client';
import { Failure } from '../../../platform/failure';
import { account } from '../../../platform/server.client';
import { addDays, instantOf } from '../../../platform/time/zones';
import { toText } from '../../../platform/values';
import { sessionIsGone } from '../session-gone';
import { changedTags, type DayForm, getSelectedPlayerIds } from './day-form';

interface OfSession {
  teamId: string;
  teamSessionId: string;
}

/** The times that the form says, as instants. */
export function spanOfForm(form: DayForm, zone: string): { from: Date; to: Date } | undefined {
  const { day, startTime, endTime, isOvernight } = form;
  if (!startTime || !endTime) return undefined;
  const lastDay = isOvernight && endTime < startTime ? addDays(day, 1) : day;
  return { from: instantOf(day, startTime, zone), to: instantOf(lastDay, endTime, zone) };
}

function timesOf(form: DayForm, zone: string) {
  const span = spanOfForm(form, zone);
  if (!span || span.to < span.from) throw new Failure('invalid-times', 'The session ends before it starts.');
  const { from: startedAt, to: completedAt } = span;
  return {
    date: startedAt,
    startedAt,
    completedAt,
    actualTotalDurationSecs: (completedAt.getTime() - startedAt.getTime()) / 1000,
  };
}

/** A refused call answers nothing. */
function given<T>(answer: T | undefined): T {
  if (answer === undefined) throw new Failure('refused');
  return answer;
}

/** Has the session's packets found and summed. Fulfilled when every list shows the new figures. */
export async function rebuildSession(of: OfSession): Promise<void> {
  await TeamSession.tagPlayerBiometrics({ ...of, sendReport: false, createReport: true });
  await TeamSession.getTeamSessionsForTeam({
    ...of,
    filterOutIncomplete: true,
    includeSessionData: true,
    forceUpdate: true,
    fields: { date: 1 },
  });
}

/** Stores a new session. Another try goes on with what the one before has stored. */
export class NewSession {
  private stored: { text: string; teamSessionId: string } | undefined;
  private firstTry: Date | undefined;

  async save(form: DayForm, teamId: string, zone: string): Promise<void> {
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
      await this.removeLost(teamId, times);
      this.stored = { text, teamSessionId: given(await TeamSession.addTeamSession(session)) };
    }
    await rebuildSession({ teamId, teamSessionId: this.stored.teamSessionId }).catch((error) => {
      console.error(error);
      throw new Failure('no-figures', 'The session is saved, but its figures are not there yet. Please try again.');
    });
  }

  /** The network may have broken after the server had stored the session, and before it could say so. */
  private async removeLost(teamId: string, { date, completedAt }: Times): Promise<void> {
    const { firstTry } = this;
    this.firstTry ??= new Date();
    if (!firstTry) return;
    const atThatTime = await TeamSession.getTeamSessionsForTeam({ teamId, fromDate: date, toDate: date });
    const lost = atThatTime?.find(
      (session) =>
        session.createdBy === account.userId &&
        Number(session.createdAt) > firstTry.getTime() - clockError &&
        session.completedAt?.getTime() === completedAt.getTime(),
    );
    if (lost) await TeamSession.deleteTeamSession({ teamId, teamSessionId: lost._id });
  }
}

type Times = ReturnType<typeof timesOf>;

/** By which this device's clock may be ahead of the server's. */
const clockError = 60_000;

/** Stores what the form says of a session that is there. */
export async function updateTeamSession(
  form: DayForm,
  { _id: teamSessionId, teamId, notes, type }: TeamSessionDoc,
  zone: string,
): Promise<void> {
  const of = { teamId, teamSessionId };
  const found = await TeamSession.updateTeamSessionById(of, {
    partialUpdate: true,
    ...timesOf(form, zone),
    ...(form.notes !== (notes ?? '') && { notes: form.notes }),
    ...(form.sessionType !== type && { type: form.sessionType }),
  });
  if (given(found) === 0) throw new Failure('no-session', sessionIsGone);
  await TeamSession.updateTeamSessionTagsWithDuration({
    teamSessionDoc: { _id: teamSessionId, teamId },
    newOrUpdatedTags: changedTags(form.tags),
  });
  await rebuildSession(of);
}
