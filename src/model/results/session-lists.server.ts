import { caller, callerId } from '../../platform/ddp/caller.server';
import { groupBy } from '../../platform/group-by';
import { mean, rounded } from '../../platform/statistics';
import { query } from '../../platform/store/database.server';
import { arrange, type Fields, type Sort } from '../../platform/store/documents';
import { textOfDay } from '../../platform/time/calendar';
import { dayOf } from '../../platform/time/zones';
import { toText } from '../../platform/values';
import { packetTable } from '../packets/packet-table.server';
import { teams } from '../people/records.server';
import type { TeamDoc } from '../people/roster';
import { seenPlayers } from '../people/seen.server';
import { TimeUtils } from '../people/time-utils.server';
import { Team } from '../roster/team.server';
import { placesOfStamps } from '../sessions/drills';
import { teamSessions } from '../sessions/records.server';
import type { SessionTagRecord, TeamSessionDoc } from '../sessions/sessions';
import { type SessionOfTeam, sessionOf } from '../sessions/stored-session.server';
import { tagTeamSession } from '../sessions/tagging.server';
import { playerSessions } from './cached-sessions.server';
import { type PlayerRows, playerCountsOf, playerRowsOf } from './player-rows.server';
import { cachedFields, hasFigures, normOf, rebuildFigures } from './session-cache.server';
import { figuresOfSession } from './session-summaries.server';
import type { OfPlayer } from './summaries';

/** Lists of a team's sessions, with the figures that are kept or made for them. */

interface AskedList {
  teamId: string;
  fromDate?: Date | undefined;
  toDate?: Date | undefined;
  sort?: Sort<TeamSessionDoc> | undefined;
  /** All without it, or below 1. */
  limit?: number | undefined;
  /** Only those that are over. */
  filterOutIncomplete?: boolean | undefined;
  filterOutCompleted?: boolean | undefined;
  includeSessionData?: boolean | undefined;
  forceUpdate?: boolean | undefined;
  teamSessionId?: string | undefined;
  retag?: boolean | undefined;
  /** Without `playerData` the players' rows stay out, those of drills too: they are most of it. */
  fields?: Fields<TeamSessionDoc> | undefined;
}

export async function getTeamSessionsForTeam({
  teamId,
  fromDate,
  toDate,
  sort,
  limit = 0,
  filterOutIncomplete,
  filterOutCompleted,
  includeSessionData = false,
  forceUpdate = false,
  teamSessionId,
  retag = false,
  fields,
}: AskedList): Promise<TeamSessionDoc[]> {
  const sessions = await teamSessions.find(
    {
      teamId,
      ...(teamSessionId && { _id: teamSessionId }),
      ...((fromDate || toDate) && { date: { ...(fromDate && { $gte: fromDate }), ...(toDate && { $lte: toDate }) } }),
      ...(filterOutIncomplete ? { completedAt: { $ne: null } } : filterOutCompleted && { completedAt: null }),
    },
    { sort: sort ?? { date: 1 }, ...(limit > 0 && { limit }) },
  );
  const listed: Listed[] = [];
  for (const session of sessions) {
    listed.push(includeSessionData ? await withFigures(session, forceUpdate, retag) : { session });
  }
  const answered = await (namesPlayerData(fields) ? withPlayers(teamId, listed) : withCounts(listed));
  return arrange(answered, { fields });
}

/** A session, and the players' rows that were made just now. */
interface Listed {
  session: TeamSessionDoc;
  rows?: PlayerRows;
}

/** Figures of a session that is over are kept. Those of a running one are new each time. */
async function withFigures(session: TeamSessionDoc, forceUpdate: boolean, retag: boolean): Promise<Listed> {
  const of = { teamId: session.teamId, teamSessionId: session._id };
  if (!session.startedAt) return { session };
  if (session.completedAt) {
    if (!forceUpdate && hasFigures(session)) return { session: withPercents(session) };
    await rebuildFigures({ ...of, retag: retag || !session.dataCachedOn });
    return { session: withPercents((await teamSessions.get(session._id)) ?? session) };
  }
  await tagTeamSession({ ...of, retag });
  const found = await figuresOfSession(session);
  return {
    session: withPercents({ ...session, ...cachedFields(session, found, await normOf(session)) }),
    rows: { playerData: found?.byPlayer ?? [], ofDrills: found?.byTagByPlayer ?? [] },
  };
}

function withPercents(session: TeamSessionDoc): TeamSessionDoc {
  const { sessionData, normalData } = session;
  if (!sessionData || !normalData) return session;
  const percentOf = (value: number, norm: number | null) => rounded(((value - (norm ?? 0)) / (norm ?? 0)) * 100);
  return {
    ...session,
    normalPercents: {
      distance: percentOf(sessionData.avgDistance, normalData.avgDistance),
      load: percentOf(sessionData.avgLoad, normalData.avgLoad),
      explosiveMovements: percentOf(sessionData.avgExplosiveMovements, normalData.avgExplosiveMovements),
    },
  };
}

function namesPlayerData(fields: Fields<TeamSessionDoc> | undefined): boolean {
  const shown = Object.entries(fields ?? {});
  return shown.some(([, value]) => value === 1) ? fields?.playerData === 1 : fields?.playerData !== 0;
}

/** Who has the same one stands by the first name. */
const byLastName = (one: OfPlayer, other: OfPlayer): number =>
  (one.playerLastName ?? '').localeCompare(other.playerLastName ?? '') ||
  (one.playerFirstName ?? '').localeCompare(other.playerFirstName ?? '');

/** Puts the players' rows into the sessions and their drills, as far as the caller sees the players. */
async function withPlayers(teamId: string, listed: readonly Listed[]): Promise<TeamSessionDoc[]> {
  const kept = listed.filter(({ session, rows }) => !rows && hasFigures(session)).map(({ session }) => session._id);
  const [seen, stored] = await Promise.all([seenPlayers({ teamId }), playerRowsOf(kept)]);
  const own = <Row extends OfPlayer & { _id: { playerId: string } }>(rows: readonly Row[] = []) =>
    rows.filter(({ _id }) => seen.has(_id.playerId)).sort(byLastName);
  return listed.map(({ session, rows = stored.get(session._id) }) => {
    if (!rows) return session;
    const placeOf = placesOfStamps(session.tags);
    const ofDrills = groupBy(rows.ofDrills, ({ stamp }) => placeOf(stamp));
    const tags = session.tags?.map((drill, place) => {
      const inDrill = ofDrills.get(place)?.map(({ figures }) => figures);
      return { ...counted(drill, inDrill?.length), playerData: own(inDrill) };
    });
    return { ...counted(session, rows.playerData.length), ...(tags && { tags }), playerData: own(rows.playerData) };
  });
}

async function withCounts(listed: readonly Listed[]): Promise<TeamSessionDoc[]> {
  const counts = await playerCountsOf(listed.flatMap(({ session }) => (session.sessionData ? session._id : [])));
  return listed.map(({ session, rows }) => counted(session, rows?.playerData.length ?? counts.get(session._id)));
}

/** Among how many the sums are divided is for everybody, whomever the caller sees. */
const counted = <T extends SessionTagRecord | TeamSessionDoc>(of: T, playerCount = 0): T =>
  of.sessionData ? { ...of, sessionData: { ...of.sessionData, playerCount } } : of;

/** The session as the team's coaches see it, and the team's time zone. */
export async function getTeamSessionById(of: SessionOfTeam): Promise<TeamSessionDoc | null> {
  const [session, timezone] = await Promise.all([sessionOf(of), TimeUtils.getTimezone(of)]);
  if (!session) return null;
  const [shown = session] = await withPlayers(of.teamId, [{ session }]);
  return { ...shown, ...(timezone && { timezone }) };
}

export async function getTeamSessionWithTags(
  of: SessionOfTeam,
): Promise<{ teamSession: TeamSessionDoc | null; tags: SessionTagRecord[] }> {
  const teamSession = await getTeamSessionById(of);
  return { teamSession, tags: teamSession?.tags ?? [] };
}

export async function getTeamSessionWithTeamDoc(
  asked: AskedList,
): Promise<{ teamSessions: TeamSessionDoc[]; teamDoc: TeamDoc | undefined }> {
  const [listed, teamDoc] = await Promise.all([getTeamSessionsForTeam(asked), teams.get(asked.teamId)]);
  return { teamSessions: listed, teamDoc };
}

/** One of the latest sessions, with the mean load of those who trained in earnest. */
export interface SessionLoadPointRecord {
  /** Such as "03/05". */
  label: string;
  value: number;
  teamSessionId: string;
  date: Date;
}

/** Less load is no training. */
const leastLoad = 30;

/** The oldest first. */
export async function getTeamSessionLoadForDays({
  teamId,
  numSessions,
  timezone,
  startingFrom = new Date(),
  coachId,
}: {
  teamId: string;
  numSessions: number;
  timezone?: string | null | undefined;
  startingFrom?: Date | undefined;
  coachId?: string | undefined;
}): Promise<SessionLoadPointRecord[]> {
  const latest = await teamSessions.find(
    { teamId, completedAt: { $ne: null, $lte: startingFrom } },
    { sort: { date: -1 }, limit: numSessions },
  );
  const missing = latest.filter((session) => !hasFigures(session));
  for (const { _id } of missing) await rebuildFigures({ teamId, teamSessionId: _id, retag: true });
  const rows = groupBy(await playerSessions(latest, ['traditionalPlayerLoad']), ({ session }) => session._id);
  const zone = timezone || (await TimeUtils.getTimezone({ coachId, teamId: coachId ? undefined : teamId })) || 'UTC';
  return latest.reverse().map(({ _id, date }) => {
    const loads = (rows.get(_id) ?? []).map(({ traditionalPlayerLoad }) => traditionalPlayerLoad ?? 0);
    return {
      label: textOfDay(dayOf(date, zone)).slice(0, 5),
      value: mean(loads.filter((load) => load > leastLoad)),
      teamSessionId: _id,
      date,
    };
  });
}

/**
 * The sessions in which the player wore a transmitter, the newest first, as far as the caller has their teams: a player can be on
 * several. Their figures stay out.
 */
export async function getTeamSessionForPlayer({
  playerId,
}: {
  playerId: string;
}): Promise<TeamSessionDoc[] | undefined> {
  const own = caller() && (await Team.getTeamsForCoach({ coachId: callerId() }));
  // One look at the index for each session: the player's packets are many more.
  const worn = await query<{ _id: string }>(
    `select _id from "teamSessions", lateral (
       select from ${packetTable} where "teamSessionId" = _id and "playerId" = $1 limit 1) as packet
     where $2::jsonb[] is null or "teamId" = any($2::jsonb[])`,
    [playerId, own?.map(({ _id }) => toText(_id)) ?? null],
  );
  if (worn.length === 0) return undefined;
  return teamSessions.find(
    { _id: { $in: worn.map(({ _id }) => _id) } },
    { sort: { date: -1 }, fields: { tags: 0, sessionData: 0, normalData: 0 } },
  );
}
