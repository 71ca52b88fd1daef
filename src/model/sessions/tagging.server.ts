import { callerId } from '../../platform/ddp/caller.server';
import { Failure } from '../../platform/failure';
import { MergedRuns } from '../../platform/jobs/merged-runs.server';
import { log } from '../../platform/log.server';
import { toText } from '../../platform/values';
import { clearStamps, hasUnstamped, moveToPlayer, stampPackets, stampType } from '../packets/stamping.server';
import { teamsOfPlayersIn } from '../people/team-players.server';
import { chosenPlayers, playersFor } from './chosen-players.server';
import { dayOfSession, namedWearers } from './named-wearers.server';
import { sessionStamped } from './session-events.server';
import type { TeamSessionDoc } from './sessions';
import { changeSession, overlapping, type SessionOfTeam, sessionOf } from './stored-session.server';
import { spanOf, stretchesOf } from './stretches';

/** How packets get the stamp of their session and drill. Running sessions ask for it every few seconds, from every screen. */

interface Tagging extends SessionOfTeam {
  /** Whether a session that is over is gone through again. Without it only the kind of session is put right on its packets. */
  retag?: boolean | undefined;
  /** Whether it takes what has no stamp yet all the same: for whoever counts its figures anew. */
  takesLate?: boolean | undefined;
}

/** Around the first and the last drill. */
export const taggingPad = 2 * 60_000;

interface Span {
  from: number;
  to: number;
}

interface Run extends Required<Tagging> {
  /** Whether the session was deleted. */
  isGone: boolean;
  /** What it takes of other sessions' packets, too. */
  reclaimed: readonly Reclaimed[];
}

interface Reclaimed extends Span {
  /** Without them everybody who counts. */
  playerIds: readonly string[] | undefined;
}

const runs = new MergedRuns<Run>(stampSession, (one, another) => ({
  ...one,
  retag: one.retag || another.retag,
  takesLate: one.takesLate || another.takesLate,
  isGone: one.isGone || another.isGone,
  reclaimed: [...one.reclaimed, ...another.reclaimed],
}));

const run = ({ teamId, teamSessionId }: SessionOfTeam, how: Partial<Run>): Promise<void> =>
  runs.ask(`${teamId} ${teamSessionId}`, {
    teamId,
    teamSessionId,
    retag: true,
    takesLate: false,
    isGone: false,
    reclaimed: [],
    ...how,
  });

/** Fulfilled when every packet that the server has by now has its stamp. */
export function tagTeamSession({ retag = true, takesLate = false, ...of }: Tagging): Promise<void> {
  if (retag || !takesLate) return run(of, { retag });
  return tagLaterSessions(of).then((isLate) => run(of, { retag, takesLate: isLate }));
}

/**
 * Whichever is gone through first, what comes late belongs to the session that began last. No session's turn waits for that of
 * another one: when a coach turns their order round, both would wait for ever. Tells whether anything has come late.
 */
async function tagLaterSessions(of: SessionOfTeam): Promise<boolean> {
  const session = await sessionOf(of);
  if (!session?.completedAt) return false;
  const { counting: playerIds } = await playersFor(session);
  const span = spanOf(session);
  if (!(await hasUnstamped({ ...session, ...of, playerIds }, span))) return false;
  for (const other of await overlapping(session, await teamsOfPlayersIn(of.teamId))) {
    if (Number(other.startedAt) <= span.from) continue;
    await tagTeamSession({ teamId: other.teamId, teamSessionId: other._id, retag: false, takesLate: true });
  }
  return true;
}

/** The session gets back what another one has taken, which overlaps it. What was measured at other times may be a third one's. */
export const reclaimPackets = (
  of: SessionOfTeam,
  other: TeamSessionDoc,
  playerIds?: readonly string[],
): Promise<void> => run(of, { retag: false, reclaimed: [{ ...spanOf(other), playerIds }] });

/** Takes the stamp of a session that is gone off its packets, once nobody sets it any more. */
export const clearDeletedSession = (of: SessionOfTeam): Promise<void> => run(of, { isGone: true });

/**
 * Running sessions as they were when they were last gone through. Packets get their stamp when they arrive, so as long as
 * nothing changes there is nothing to do.
 */
const stampedAs = new Map<string, string>();

async function stampSession({ retag, takesLate, isGone, reclaimed, ...of }: Run): Promise<void> {
  const session = await sessionOf(of);
  if (!session) {
    if (!isGone) throw new Failure(404, 'The team has no such session');
    stampedAs.delete(of.teamSessionId);
    await namedWearers.remove({ teamSessionId: of.teamSessionId });
    await chosenPlayers.remove({ _id: of.teamSessionId });
    return clearStamps({ ...of, playerIds: [] });
  }
  const { counting, leftOut } = await playersFor(session);
  const stamped = { ...session, ...of, playerIds: counting };
  const now = Date.now();
  const span = spanOf(session, now);
  const stretches = stretchesOf(session, now);
  const giveToNamed = async () => {
    const day = await dayOfSession(session);
    for (const { transmitterId, playerId } of await namedWearers.find({ teamSessionId: of.teamSessionId, day })) {
      await moveToPlayer(transmitterId, span, playerId, { ...of, playerIds: [...counting, ...leftOut] });
    }
  };
  if (session.completedAt && retag) {
    stampedAs.delete(of.teamSessionId);
    await giveToNamed();
    await clearStamps(stamped, span);
    return stampPackets(stamped, stretches);
  }
  for (const { playerIds = counting, ...during } of reclaimed) {
    const taken = stretches.flatMap((each) => {
      const [from, to] = [Math.max(during.from, each.from), Math.min(during.to, each.to)];
      return from < to ? { ...each, from, to, takesStamped: true } : [];
    });
    await stampPackets({ ...stamped, playerIds }, taken);
  }
  if (session.completedAt) {
    // A sensor may be read days later. What has a stamp keeps it, whoever has left the team since.
    if (takesLate) {
      await giveToNamed();
      await stampPackets(
        stamped,
        stretches.map((each) => ({ ...each, takesStamped: false })),
      );
    }
    return stampType(of.teamSessionId, session.type);
  }
  const state = toText(stamped);
  if (stampedAs.get(of.teamSessionId) === state && !(await hasUnstamped(stamped, span))) return;
  await stampPackets(stamped, stretches);
  stampedAs.set(of.teamSessionId, state);
}

interface AskedTagging extends Tagging {
  sendReport?: boolean | undefined;
  createReport?: boolean | undefined;
}

/** Has the session's packets stamped, and then its reports made. Fulfilled with the end of it all, which nobody has to wait for. */
export async function tagPlayerBiometrics({
  sendReport = false,
  createReport = true,
  retag = true,
  ...of
}: AskedTagging): Promise<{ done: Promise<void> }> {
  const session = await changeSession(of, missingWindow);
  if (!session) throw new Failure('teamSession-upsert-error', 'Missing params required: teamId, date');
  const work = async () => {
    await tagTeamSession({ ...of, retag });
    // Every screen of a running session asks for its stamps again and again: there is nothing to report yet.
    if (createReport && session.completedAt) await sessionStamped.tell({ session, coachId: callerId(), sendReport });
  };
  const done = work().catch((error) =>
    log.error('[teamsession.tagPlayerBiometrics] Error calling playerBiometrics.tagTeamSession:', error),
  );
  return { done };
}

function missingWindow(session: TeamSessionDoc): Partial<TeamSessionDoc> | undefined {
  const { startedAt, completedAt, taggingStartedAt, taggingCompletedAt } = session;
  const missing = {
    ...(startedAt && !taggingStartedAt && { taggingStartedAt: new Date(startedAt.getTime() - taggingPad) }),
    ...(completedAt && !taggingCompletedAt && { taggingCompletedAt: new Date(completedAt.getTime() + taggingPad) }),
  };
  return Object.keys(missing).length > 0 ? missing : undefined;
}
