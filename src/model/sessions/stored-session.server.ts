import { isDeepStrictEqual } from 'node:util';
import { Failure } from '../../platform/failure';
import { transaction } from '../../platform/store/database.server';
import { daysAgo } from '../../platform/time/spans';
import { dayOf } from '../../platform/time/zones';
import { toText } from '../../platform/values';
import { teams } from '../people/records.server';
import { headCoachZone } from '../people/zones.server';
import { teamSessions } from './records.server';
import { sessionChanged } from './session-events.server';
import { type OtherSession, otherSessionThere, type SessionTagRecord, type TeamSessionDoc, wasIn } from './sessions';

export interface SessionOfTeam {
  teamId: string;
  teamSessionId: string;
}

/** The session, if it is that team's: whoever may see one team doesn't get at another's by naming its session. */
export const sessionOf = ({ teamId, teamSessionId }: SessionOfTeam): Promise<TeamSessionDoc | undefined> =>
  teamSessions.findOne({ _id: teamSessionId, teamId });

/** Other sessions of the team, or of these teams, that ran during this one, which is over, by when they began. */
export const overlapping = async (
  { _id, teamId, startedAt, completedAt }: TeamSessionDoc,
  teamIds: readonly string[] = [teamId],
): Promise<TeamSessionDoc[]> =>
  startedAt && completedAt
    ? teamSessions.find(
        {
          teamId: { $in: [...teamIds] },
          _id: { $ne: _id },
          startedAt: { $lt: completedAt },
          $or: [{ completedAt: null }, { completedAt: { $gt: startedAt } }],
        },
        { fields: { teamId: 1, startedAt: 1, completedAt: 1 }, sort: { startedAt: 1 } },
      )
    : [];

/** Of what the session no longer has, others that are over get back what it had taken of them. */
export async function giveBack(session: TeamSessionDoc): Promise<void> {
  for (const { _id: teamSessionId, teamId, completedAt } of await overlapping(session)) {
    if (completedAt) await sessionChanged.tell({ teamId, teamSessionId });
  }
}

/** What decides which packets are a session's own. */
const taking = ['startedAt', 'completedAt', 'excludedTransmitters'] as const;

/** The team's sessions that run now, the latest first. */
export const runningSessions = (teamId: string): Promise<TeamSessionDoc[]> =>
  teamSessions.find(
    { teamId, completedAt: null, startedAt: { $gt: daysAgo(1) } },
    { fields: { playerData: 0 }, sort: { startedAt: -1 } },
  );

/**
 * Fails when another session of the team has these hours, whose data would go over. Of two coaches who begin one at the same
 * moment the second hears of the first: call it in the transaction that stores the session.
 */
export async function demandFreeHours({ _id, teamId, startedAt, completedAt }: Partial<TeamSessionDoc>): Promise<void> {
  if (!teamId || !startedAt) return;
  await teams.getLocked(teamId);
  const hours = { from: startedAt, to: completedAt ?? new Date() };
  const over = await teamSessions.find(
    { teamId, startedAt: { $lt: hours.to }, completedAt: { $gt: hours.from } },
    { fields: { type: 1, notes: 1, startedAt: 1, completedAt: 1 }, sort: { startedAt: -1 } },
  );
  const running = (await runningSessions(teamId)).filter((session) => Number(session.startedAt) <= Number(hours.to));
  const others = [...running, ...over.filter((session) => wasIn(session, hours))];
  // Another coach may have begun this very one a moment ago.
  const other = others.find((session) => session._id !== _id);
  if (!other) return;
  const told: OtherSession = {
    _id: other._id,
    type: other.type,
    notes: other.notes,
    startedAt: other.startedAt,
    completedAt: other.completedAt,
  };
  throw new Failure(otherSessionThere, 'The team already has a session at this time.', toText(told));
}

/** No training has more, and whoever reads a session goes through them all. */
const mostDrills = 1000;

/** Characters. Each packet of the drill has its name. */
const longestName = 200;

/** What is stored from before may stay, and one that has too many can still lose some. */
export function demandFittingDrills(
  drills: readonly SessionTagRecord[] = [],
  before: readonly SessionTagRecord[] = [],
): void {
  if (drills.length > Math.max(mostDrills, before.length)) {
    throw new Failure('too-many-drills', `A session can have ${mostDrills} drills at most`);
  }
  const known = new Set(before.map(({ name }) => name));
  if (drills.some(({ name }) => !known.has(name) && name.length > longestName)) {
    throw new Failure('long-name', `The name of a tag can have ${longestName} characters at most.`);
  }
}

/**
 * One that begins on another day of the team than planned is a session of that day. One that begins early has that date too:
 * as soon as it is over it is one of those up to now.
 */
export const dateOfSession = ({ date, startedAt }: Pick<TeamSessionDoc, 'date' | 'startedAt'>, zone: string): Date =>
  startedAt && (startedAt < date || dayOf(startedAt, zone) !== dayOf(date, zone)) ? startedAt : date;

/**
 * Changes a session by what it holds at that moment, which nobody else changes meanwhile: of two coaches who run it at once
 * neither undoes what the other did. Returns the session after it; `decide` returns `undefined` where nothing is to change.
 */
export const changeSession = (
  { teamId, teamSessionId }: SessionOfTeam,
  decide: (session: TeamSessionDoc) => Partial<TeamSessionDoc> | undefined | Promise<Partial<TeamSessionDoc>>,
): Promise<TeamSessionDoc | undefined> =>
  transaction(async () => {
    const session = await teamSessions.getLocked(teamSessionId);
    if (session?.teamId !== teamId) return undefined;
    const changes = await decide(session);
    if (!changes) return session;
    demandFittingDrills(changes.tags, session.tags);
    const changed = { ...session, ...changes };
    if (changes.startedAt || changes.date)
      changed.date = changes.date = dateOfSession(changed, await headCoachZone(teamId));
    await teamSessions.updateOne({ _id: teamSessionId }, { $set: changes });
    if (!taking.every((name) => isDeepStrictEqual(session[name], changed[name]))) await giveBack(session);
    return changed;
  });
