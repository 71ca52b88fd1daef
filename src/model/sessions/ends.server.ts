import { dayLength } from '../../platform/time/spans';
import { reopened, stopAllDrills } from './drills';
import type { TeamSessionDoc } from './sessions';
import { changeSession, type SessionOfTeam } from './stored-session.server';

/** How a session ends: when somebody taps so, or when the server guesses that it did, as nobody has for a day. */

/** When somebody last began or ended a drill. */
export function lastTapIn({ startedAt, tags = [] }: Pick<TeamSessionDoc, 'startedAt' | 'tags'>): Date {
  const taps = [startedAt, ...tags.flatMap((drill) => [drill.startedAt, drill.completedAt])];
  return new Date(Math.max(...taps.map((at) => at?.getTime() ?? 0)));
}

/** The clocks of two coaches' phones can differ, and one without a network tells the end late. */
export const notBeforeDrills = (end: Date, session: TeamSessionDoc): Date =>
  new Date(Math.max(Number(end), Number(lastTapIn(session))));

/** What is stored of a session that ends as a whole. */
export function endOf(session: TeamSessionDoc, end: Date): Partial<TeamSessionDoc> {
  const { startedAt, tags = [] } = session;
  const completedAt = notBeforeDrills(end, session);
  return {
    tags: stopAllDrills(tags, completedAt),
    completedAt,
    taggingCompletedAt: completedAt,
    isActive: false,
    actualTotalDurationSecs: startedAt ? (completedAt.getTime() - startedAt.getTime()) / 1000 : null,
  };
}

/** A second after the last tap at least: so it isn't taken for the end of a drill that somebody has tapped. */
export function guessOf(session: TeamSessionDoc, end: Date): Partial<TeamSessionDoc> {
  const guessedEnd = new Date(Math.max(Number(end), Number(lastTapIn(session)) + 1000));
  return { ...endOf(session, guessedEnd), guessedEnd };
}

/** Until somebody has tapped or written another end. */
export const isGuessed = ({ completedAt, guessedEnd }: Pick<TeamSessionDoc, 'completedAt' | 'guessedEnd'>): boolean =>
  Boolean(guessedEnd) && completedAt?.getTime() === guessedEnd?.getTime();

/** The session and its drills as they were before the guess. */
function withoutGuess({ completedAt, tags = [], ...session }: TeamSessionDoc): TeamSessionDoc {
  const before = tags.map((drill) => (Number(drill.completedAt) === Number(completedAt) ? reopened(drill) : drill));
  return { ...session, tags: before };
}

/**
 * Changes a session by what somebody did at that moment. A phone without a network tells it late: where the server has guessed
 * the end meanwhile, the session is changed as if it still ran, and guessed anew unless it ends now. Whoever taps a day after the
 * start has found a page that was never closed.
 */
export const changeByTap = (
  of: SessionOfTeam,
  at: Date,
  decide: (session: TeamSessionDoc) => Partial<TeamSessionDoc> | undefined,
): Promise<TeamSessionDoc | undefined> =>
  changeSession(of, (stored) => {
    const { completedAt, startedAt } = stored;
    if (!completedAt || !isGuessed(stored) || at.getTime() > Number(startedAt) + dayLength) return decide(stored);
    const session = withoutGuess(stored);
    const changes = decide(session);
    return changes && !changes.completedAt
      ? { ...changes, ...guessOf({ ...session, ...changes }, completedAt) }
      : changes;
  });
