import { MergedRuns } from '../../platform/jobs/merged-runs.server';
import { jobKind } from '../../platform/jobs/queue.server';
import { startRecurring } from '../../platform/jobs/recurring.server';
import { log } from '../../platform/log.server';
import { query } from '../../platform/store/database.server';
import { daysAfter, daysAgo } from '../../platform/time/spans';
import { toText } from '../../platform/values';
import { countUnseen } from '../packets/stamping.server';
import { teamsOfPlayersIn } from '../people/team-players.server';
import { playersFor } from '../sessions/chosen-players.server';
import { placesOfStamps } from '../sessions/drills';
import { teamSessions } from '../sessions/records.server';
import { sessionChanged, sessionCopied } from '../sessions/session-events.server';
import type { TeamSessionDoc } from '../sessions/sessions';
import { changeSession, overlapping, type SessionOfTeam, sessionOf } from '../sessions/stored-session.server';
import { spanOf } from '../sessions/stretches';
import { clearDeletedSession, reclaimPackets, tagTeamSession } from '../sessions/tagging.server';
import { dayLoads } from './day-loads.server';
import { copyPlayerRows, playersIn, removePlayerRows, storePlayerRows } from './player-rows.server';
import { figuresOfSession, type SessionFigures } from './session-summaries.server';
import type { SessionNormRecord } from './summaries';

/** The figures of a session are kept once it is over, and made again when its packets or its times have changed. */

type Rebuild = SessionOfTeam & { retag: boolean };

const rebuilds = new MergedRuns<Rebuild>(rebuild, (one, another) => ({ ...one, retag: one.retag || another.retag }));

/** Works the figures out again, from all packets that the server has by now. */
export const rebuildFigures = ({ teamId, teamSessionId, retag }: Rebuild): Promise<void> =>
  rebuilds.ask(`${teamId} ${teamSessionId}`, { teamId, teamSessionId, retag });

async function rebuild({ retag, ...of }: Rebuild): Promise<void> {
  const dataCachedOn = new Date();
  await tagTeamSession({ ...of, retag, takesLate: true });
  const session = await sessionOf(of);
  if (!session?.completedAt) return;
  if (retag) await settleOverlaps(session);
  const found = await figuresOfSession(session);
  const stored = await changeSession(of, async (current) => {
    await storePlayerRows(of.teamSessionId, found ?? { byPlayer: [], byTagByPlayer: [] });
    return cachedFields(current, found, current.normalData ?? null);
  });
  if (!stored) return;
  // The norm has the session itself in it.
  const normalData = await normOf(stored);
  await changeSession(of, () => ({ normalData, dataCachedOn }));
}

/**
 * Where sessions of the same players overlap, the earlier one was mostly forgotten and stopped much later. So a packet belongs
 * to the one that began last, whichever was gone through last, and each counts in one session.
 */
async function settleOverlaps(session: TeamSessionDoc): Promise<void> {
  const { startedAt } = session;
  const others = await overlapping(session, await teamsOfPlayersIn(session.teamId));
  for (const { _id: teamSessionId, teamId, startedAt: begin } of others) {
    if (!startedAt || !begin || begin <= startedAt) continue;
    // Players may have changed teams since: who took part is who had figures in it.
    const tookPart = await playersIn([teamSessionId]);
    await reclaimPackets({ teamId, teamSessionId }, session, tookPart.length > 0 ? tookPart : undefined);
  }
  // Also what was reclaimed: another team's may have been counted in between.
  for (const { _id: teamSessionId, teamId } of others) await refreshRecentSessions({ teamId, teamSessionId });
}

/** The figures as the session's record holds them. `null` stands for no packets. */
export function cachedFields(
  { tags = [] }: TeamSessionDoc,
  found: SessionFigures | null,
  normalData: SessionNormRecord | null,
): Pick<TeamSessionDoc, 'sessionData' | 'normalData' | 'tags'> {
  const placeOf = placesOfStamps(tags);
  const drills = new Map(found?.byTag.map(({ stamp, figures }) => [placeOf(stamp), figures]));
  return {
    sessionData: found?.sessionData ?? null,
    normalData,
    tags: tags.map((drill, place) => ({ ...drill, sessionData: drills.get(place) ?? null })),
  };
}

/** Whether all of them are there. */
export const hasFigures = ({ completedAt, dataCachedOn, sessionData, tags = [] }: TeamSessionDoc): boolean =>
  Boolean(completedAt && dataCachedOn) &&
  sessionData !== undefined &&
  tags.every((drill) => drill.sessionData !== undefined);

/** The team's norm of the month that ends with the session. */
export const normOf = async ({ teamId, date }: TeamSessionDoc): Promise<SessionNormRecord | null> =>
  (await dayLoads.getNormalValuesForTimePeriod({ teamId, startDate: daysAfter(date, -30), endDate: date })) ?? null;

interface Refresh {
  teamId?: string | undefined;
  teamSessionId?: string | undefined;
  fromDate?: Date | undefined;
  retag?: boolean | undefined;
}

/** Rebuilds that nobody waits for. They survive a restart. Those of one team keep no other waiting. */
const teamSessionJobs = jobKind('refreshSessionsForTeam', refresh, {
  inTurn: ({ teamId = '' }) => teamId,
  attempts: 5,
});

/** One session, or those of a team since a date. Of one that is gone nothing stays. */
async function refresh({ teamId = '', teamSessionId, fromDate, retag = false }: Refresh): Promise<void> {
  if (teamSessionId && !(await teamSessions.get(teamSessionId))) {
    await removePlayerRows(teamSessionId);
    return clearDeletedSession({ teamId, teamSessionId });
  }
  const which = teamSessionId ? { _id: teamSessionId } : fromDate && { date: { $gte: fromDate } };
  const sessions = await teamSessions.find({ teamId, completedAt: { $ne: null }, ...which }, { fields: { _id: 1 } });
  for (const { _id } of sessions) await rebuildFigures({ teamId, teamSessionId: _id, retag });
}

/** Phones still send what was measured last, and a change mostly comes with others, so figures wait for a little (ms). */
const pause = 5000;

// Of several changes of one session the last is enough.
sessionChanged.hear(({ teamId, teamSessionId, settled }) => {
  const at = new Date(Date.now() + (settled ? 0 : pause));
  return teamSessionJobs.add({ teamId, teamSessionId, retag: true }, { at, key: teamSessionId });
});

// The copy has the figures of the other one until its own are made. It takes no packets of other sessions.
sessionCopied.hear(async ({ from, to }) => {
  await copyPlayerRows(from, to);
  await refreshRecentSessions({ teamSessionId: to });
});

/** Has the sessions that are over rebuilt: one, those of a team, or all. */
export async function refreshRecentSessions({
  teamId,
  teamSessionId,
  retag = false,
  fromDate = daysAgo(10),
}: Refresh): Promise<void> {
  const sessions = await teamSessions.find(
    { completedAt: { $ne: null }, ...(teamId && { teamId }), ...(teamSessionId && { _id: teamSessionId }) },
    { fields: { teamId: 1 } },
  );
  for (const { _id, teamId } of sessions) {
    await teamSessionJobs.add({ teamId, fromDate, teamSessionId: _id, retag }, { key: `${_id} ${retag}` });
  }
}

/** Of all teams, each in turn: for whoever changes how figures are made. */
export async function refreshAllSessions(): Promise<void> {
  const sessions = await teamSessions.find({ completedAt: { $ne: null } }, { fields: { teamId: 1 } });
  for (const teamId of new Set(sessions.map((session) => session.teamId))) await teamSessionJobs.add({ teamId });
}

export function scheduleTeamSessionDataRefresh(): void {
  startRecurring('Checking for new data and uploading session cache', 5 * 60, async () => {
    await updateCacheOnNewData();
    log.info('updated all data');
  });
}

/** Transmitters that were out of reach send hours later what belongs to a session. */
export async function updateCacheOnNewData(): Promise<void> {
  // Those of all clubs: each is read when it is its turn.
  const recent = await query<{ _id: string }>(
    `select _id from "teamSessions" where "completedAt" > 'null' and date >= $1::jsonb`,
    [toText(daysAgo(3))],
  );
  for (const { _id } of recent) {
    const session = await teamSessions.get(_id);
    // One that fails keeps no other club's waiting.
    if (session) await updateOnNewData(session).catch((error) => log.error(`The session ${_id} is left out`, error));
  }
}

async function updateOnNewData(session: TeamSessionDoc): Promise<void> {
  const of = { teamId: session.teamId, teamSessionId: session._id };
  if (session.dataCachedOn) {
    const { counting: playerIds } = await playersFor(session);
    const unseen = await countUnseen({ ...session, ...of, playerIds }, spanOf(session), session.dataCachedOn);
    if (unseen.newData === 0 && unseen.untaggedData === 0) return;
    log.info(`found new or untagged data for session ${toText({ ...of, ...unseen })}`);
  }
  await refreshRecentSessions({ ...of, retag: true });
}
