import { callerId } from '../../platform/ddp/caller.server';
import { Failure } from '../../platform/failure';
import { log } from '../../platform/log.server';
import { transaction } from '../../platform/store/database.server';
import { atLatestNow } from '../../platform/time/spans';
import { TimeUtils } from '../people/time-utils.server';
import { headCoachZone } from '../people/zones.server';
import { choosePlayers } from './chosen-players.server';
import { type EditedDrill, editDrills, type SentDrill, updateTagArray, withEdits } from './drill-edits';
import { startDrill, stopAllDrills, stopDrill } from './drills';
import { changeByTap, endOf, guessOf, notBeforeDrills } from './ends.server';
import { teamSessions } from './records.server';
import { buildTeamSessionDoc, type SentSession, type When } from './session-builder.server';
import { sessionChanged, sessionIsOver } from './session-events.server';
import { hasStarted, type SessionTagRecord, type TeamSessionDoc } from './sessions';
import {
  changeSession,
  dateOfSession,
  demandFittingDrills,
  demandFreeHours,
  giveBack,
  type SessionOfTeam,
  sessionOf,
} from './stored-session.server';
import { clearDeletedSession, taggingPad, tagPlayerBiometrics } from './tagging.server';

/** A drill as a running session's screen names it. */
interface NamedDrill {
  _id?: string | undefined;
  name?: string | undefined;
  sequence?: number | undefined;
  startedAt?: When;
  completedAt?: When;
}

type DrillOfSession = SessionOfTeam & { tag: NamedDrill };

interface Alone {
  alone?: boolean | undefined;
}

interface Start extends Alone {
  startDate?: Date | undefined;
  forceNewStartDate?: boolean | undefined;
}

/** How sessions are planned, run drill by drill, stopped, and changed afterwards. */
export const lifeCycle = {
  /** With `alone` it fails when another session has these hours. */
  async addTeamSession({ createdBy, alone, ...sent }: SentSession & Alone): Promise<string> {
    const session = await buildTeamSessionDoc({ ...sent, createdBy: callerId() ?? createdBy });
    demandFittingDrills(session.tags);
    session.date = dateOfSession(session, await headCoachZone(session.teamId));
    const teamSessionId = await transaction(async () => {
      if (alone) await demandFreeHours(session);
      const _id = await teamSessions.insert(session);
      await choosePlayers({ ...session, _id }, sent.selectedPlayerIds);
      return _id;
    });
    await tellIfOver({ ...session, _id: teamSessionId });
    return teamSessionId;
  },

  /** Returns how many sessions it found, 0 or 1. With `partialUpdate` what isn't sent stays as it is. */
  async updateTeamSessionById(
    of: SessionOfTeam,
    { partialUpdate, ...sent }: SentSession & { partialUpdate?: boolean | undefined },
  ): Promise<number> {
    const changed = await changeSession(of, (session) =>
      partialUpdate ? changesOf(session, sent) : buildTeamSessionDoc(sent, session),
    );
    if (changed && !partialUpdate) await choosePlayers(changed, sent.selectedPlayerIds);
    if (!partialUpdate || isCounted(sent)) await tellIfOver(changed);
    else if (changed?.completedAt && sent.type) await tagPlayerBiometrics({ ...of, retag: false, createReport: false });
    return changed ? 1 : 0;
  },

  async updateTeamSessionTags({
    teamId,
    teamSessionId,
    ...edited
  }: SessionOfTeam & Pick<SentSession, 'shownTags'> & { tags: SentDrill[] }) {
    const of = { teamId, teamSessionId };
    const changed = await changeSession(of, (session) => ({ tags: withEdits(session.tags, edited) }));
    await tellIfOver(changed);
    return changed?.tags ?? null;
  },

  /** Returns how many sessions it found, 0 or 1. With `alone` it fails while another one runs. */
  startTeamSessioinById: ({ startDate, forceNewStartDate, alone, ...of }: SessionOfTeam & Start): Promise<number> =>
    transaction(async () => {
      const begin = atLatestNow(startDate);
      const found = await sessionOf(of);
      if (alone && found && !found.startedAt) await demandFreeHours({ ...found, startedAt: begin });
      const changed = await changeSession(of, ({ startedAt, completedAt }) =>
        completedAt || (startedAt && !forceNewStartDate) ? undefined : { startedAt: begin, taggingStartedAt: begin },
      );
      return changed ? 1 : 0;
    }),

  /** The first drill starts the session, and each ends the one before it. Returns the drills. */
  async startTeamSessionTag({ tag, ...of }: DrillOfSession): Promise<SessionTagRecord[] | undefined> {
    const at = await tapped(of, tag.startedAt);
    const changed = await changeByTap(of, at, (session) => {
      const tags = startDrill(session.tags ?? [], tag, at, session.completedAt);
      if (!tags || session.startedAt) return tags && { tags };
      return { tags, startedAt: at, taggingStartedAt: new Date(at.getTime() - taggingPad) };
    });
    await tellIfOver(changed);
    return changed?.tags;
  },

  /** Ends a drill, and with `completedTeamSessionAt` the session. Returns the drills. */
  async stopTeamSessionTag({
    tag,
    completedTeamSessionAt,
    ...of
  }: DrillOfSession & { completedTeamSessionAt?: When }): Promise<SessionTagRecord[] | undefined> {
    const at = await tapped(of, tag.completedAt);
    const ending = completedTeamSessionAt && (await tapped(of, completedTeamSessionAt));
    const changed = await changeByTap(of, at, (session) => {
      if (session.completedAt) return undefined;
      const { tags: before = [] } = session;
      const stopped = stopDrill(before, tag, at);
      // A phone without a network may tell the end late, when another coach has long gone on.
      const hasGoneOn = before.some(({ startedAt }) => startedAt && ending && startedAt > ending);
      if (!ending || hasGoneOn) return stopped && { tags: stopped };
      const end = notBeforeDrills(ending, { ...session, tags: stopped ?? before });
      const tags = stopAllDrills(stopped ?? before, end);
      return {
        tags,
        completedAt: end,
        taggingCompletedAt: new Date(end.getTime() + taggingPad),
        actualTotalDurationSecs: sumOf(tags, 'actualDurationSecs'),
        estimatedTotalLoad: sumOf(tags, 'estimatedTotalLoad'),
      };
    });
    if (changed) await afterStop(of, Boolean(ending && changed.completedAt));
    return changed?.tags;
  },

  /** Ends one drill and nothing else. */
  async updateTeamSessionTag({ tag, ...of }: DrillOfSession): Promise<void> {
    const at = await tapped(of, tag.completedAt);
    await changeByTap(of, at, (session) => {
      const tags = stopDrill(session.tags ?? [], tag, at);
      return tags && { tags };
    });
  },

  /** With `isGuess` nobody has stopped it, and taps that come later still count. */
  async stopTeamSessionById({ endDate, isGuess, ...of }: SessionOfTeam & Stop): Promise<void> {
    const at = atLatestNow(endDate);
    const changed = await changeByTap(of, at, (session) =>
      session.completedAt ? undefined : (isGuess ? guessOf : endOf)(session, at),
    );
    if (changed) await afterStop(of, true);
  },

  /** With `unlessStarted` it fails for a drill that runs, or has run. */
  async deleteTeamSessionTag({ tag, unlessStarted, ...of }: DrillOfSession & Deletion): Promise<void> {
    const changed = await changeSession(of, ({ tags = [] }) => {
      const same = tags.filter(({ _id }) => _id === tag._id);
      // Two drills of an old list can have one id. A single one may have got another name since.
      const deleted = same.length > 1 ? same.filter(({ name }) => name === tag.name) : same;
      if (unlessStarted) demandPlanned(deleted);
      return { tags: tags.filter((drill) => !deleted.includes(drill)) };
    });
    if (!changed) log.info('no team session doc found');
    await tellIfOver(changed);
  },

  /** What the form of a past session has changed in its drills. */
  async updateTeamSessionTagsWithDuration({
    teamSessionDoc,
    newOrUpdatedTags,
    shownTags,
  }: EditedDrills): Promise<void> {
    if (!teamSessionDoc) return log.info('no team session doc found');
    const of = { teamId: teamSessionDoc.teamId, teamSessionId: teamSessionDoc._id };
    const changed = await changeSession(of, ({ tags = [] }) => ({
      tags: editDrills(tags, newOrUpdatedTags, shownTags),
    }));
    if (changed) await afterStop(of, false);
  },

  /** With `unlessStarted` it fails for a session that runs, or has run. */
  async deleteTeamSession({ teamId, teamSessionId, unlessStarted }: SessionOfTeam & Deletion): Promise<void> {
    const isRemoved = await transaction(async () => {
      const session = await teamSessions.getLocked(teamSessionId);
      if (session?.teamId !== teamId) return false;
      if (unlessStarted) demandPlanned([session]);
      await teamSessions.remove({ _id: teamSessionId });
      // Should the server end before the stamps are gone, the job takes them off.
      await sessionChanged.tell({ teamId, teamSessionId });
      await giveBack(session);
      return true;
    });
    if (isRemoved) await clearDeletedSession({ teamId, teamSessionId });
  },
};

interface Stop {
  endDate?: Date | undefined;
  isGuess?: boolean;
}

interface Deletion {
  unlessStarted?: boolean | undefined;
}

function demandPlanned(deleted: readonly { startedAt?: Date | null }[]): void {
  if (deleted.some(({ startedAt }) => startedAt)) throw new Failure(hasStarted, 'It has started since.');
}

interface EditedDrills {
  teamSessionDoc?: { _id: string; teamId: string } | undefined;
  newOrUpdatedTags: EditedDrill[];
  /** With what the form was opened. Without it an edited drill takes the place of the stored one. */
  shownTags?: SessionTagRecord[] | undefined;
}

/** What follows when a drill or a session has ended, or was changed afterwards. */
async function afterStop(of: SessionOfTeam, isOver: boolean): Promise<void> {
  if (isOver) await sessionIsOver.tell(of);
  await tagPlayerBiometrics(of);
  await sessionChanged.tell(of);
}

/** What a coach calls the session changes no figure: to count it anew would lose those who have left the team since. */
const isCounted = ({ type: _, notes: __, ...others }: SentSession): boolean =>
  Object.values(others).some((value) => value !== undefined);

/** Packets carry the names of drills and the kind of session, so a change of a past session reaches them too. */
async function tellIfOver(changed: TeamSessionDoc | undefined): Promise<void> {
  if (changed?.completedAt) await sessionChanged.tell({ teamId: changed.teamId, teamSessionId: changed._id });
}

/** When somebody tapped at the field. What runs can't have begun later, whatever the device's clock says. */
const tapped = async (of: SessionOfTeam, date: When): Promise<Date> => atLatestNow(await instantFor(of, date));

const instantFor = async ({ teamId }: { teamId: string }, date: When): Promise<Date> =>
  TimeUtils.toUTC({ date, teamId });

/** What may change without the rest of the session. A time that is none leaves the stored one. */
async function changesOf(session: TeamSessionDoc, sent: SentSession): Promise<Partial<TeamSessionDoc>> {
  const { type, notes, date: planned, startedAt, completedAt, actualTotalDurationSecs } = sent;
  const tags = sent.tags && withEdits(session.tags, { ...sent, tags: sent.tags });
  return {
    ...(tags && updateTagArray(tags)),
    ...(type !== undefined && { type }),
    ...(notes !== undefined && { notes }),
    // A form that doesn't know that it runs has only a plan to change.
    ...(planned && (startedAt || !session.startedAt) && { date: await instantFor(session, planned) }),
    ...(startedAt && { startedAt }),
    ...(completedAt && { completedAt }),
    ...(actualTotalDurationSecs !== undefined && { actualTotalDurationSecs }),
  };
}

const sumOf = (drills: readonly SessionTagRecord[], name: 'actualDurationSecs' | 'estimatedTotalLoad'): number =>
  drills.reduce((sum, drill) => sum + (drill[name] ?? 0), 0);
