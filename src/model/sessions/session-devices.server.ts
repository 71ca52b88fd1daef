import { groupBy } from '../../platform/group-by';
import { log } from '../../platform/log.server';
import { query } from '../../platform/store/database.server';
import { packetTable } from '../packets/packet-table.server';
import { moveToPlayer } from '../packets/stamping.server';
import { callingUser, openPlayers } from '../people/access.server';
import { players } from '../people/records.server';
import { seenPlayers } from '../people/seen.server';
import { idsOfPlayersIn } from '../people/team-players.server';
import { dayOfSession, namedWearers } from './named-wearers.server';
import { sessionChanged } from './session-events.server';
import type { TeamSessionDoc } from './sessions';
import { type SessionOfTeam, sessionOf } from './stored-session.server';
import { spanOf } from './stretches';
import { tagPlayerBiometrics } from './tagging.server';
import { byTransmitter, type Wearing, wornIn } from './worn-transmitters.server';

/** Which transmitters were worn in a session, and by whom: players mix them up. */

export interface SessionDeviceRecord {
  transmitterId: string;
  /** Of players whom the caller sees. */
  playerId?: string;
  firstName?: string | undefined;
  lastName?: string | undefined;
}

/** Those with packets that have once counted for the team, and those that were left out from the start. */
export async function getPlayersAndTransmittersForSession({
  teamId,
  teamSessionId,
}: {
  teamId: string;
  teamSessionId?: string | undefined;
}): Promise<SessionDeviceRecord[] | undefined> {
  const session = teamSessionId ? await sessionOf({ teamId, teamSessionId }) : undefined;
  if (!session) return undefined;
  const worn = session.startedAt ? await wornInSession(session, session.startedAt) : [];
  const [wearers, seen] = await Promise.all([
    players.find({ _id: { $in: worn.map(({ playerId }) => playerId) } }, { fields: { firstName: 1, lastName: 1 } }),
    seenPlayers({ teamId }),
  ]);
  return worn.map(({ transmitterId, playerId }) => {
    if (!seen.has(playerId)) return { transmitterId };
    const { firstName, lastName } = wearers.find(({ _id }) => _id === playerId) ?? {};
    return { transmitterId, playerId, firstName, lastName };
  });
}

/** One player for each transmitter. */
async function wornInSession(session: TeamSessionDoc, from: Date): Promise<Wearing[]> {
  const { _id: teamSessionId, teamId, completedAt, excludedTransmitters: transmitterIds = [] } = session;
  const during = { playerIds: await idsOfPlayersIn(teamId), from, to: completedAt ?? new Date() };
  const counted = await wornIn({ ...during, teamId });
  const leftOut = transmitterIds.length > 0 ? await wornIn({ ...during, transmitterIds }) : [];
  const worn = [...counted, ...leftOut, ...(await wornIn({ teamSessionId }))];
  const wearers = [...groupBy(worn, ({ transmitterId }) => transmitterId)].map(([transmitterId, wearings]) => ({
    transmitterId,
    playerId: wearings.map(({ playerId }) => playerId).sort()[0] ?? '',
  }));
  return wearers.sort(byTransmitter);
}

interface Reassignment extends SessionOfTeam {
  transmitterId: string;
  newPlayerId: string;
}

/**
 * What the transmitter measured in the session was another player's. Another club may have one of the same name: its packets
 * stay. Returns before the figures are right.
 */
export async function reassignTransmitterForSession({
  transmitterId,
  newPlayerId,
  ...of
}: Reassignment): Promise<void> {
  const session = await sessionOf(of);
  if (!session?.startedAt || !session.completedAt) return log.info('no start or end date');
  const open = await players.find(await openPlayers(await callingUser()), { fields: { _id: 1 } });
  await moveToPlayer(transmitterId, spanOf(session), newPlayerId, {
    teamId: of.teamId,
    playerIds: open.map(({ _id }) => _id),
  });
  // What comes late, or belongs to the session only after its times were changed, is that player's too.
  const on = { teamSessionId: of.teamSessionId, transmitterId, day: await dayOfSession(session) };
  await namedWearers.upsert(on, { $set: { playerId: newPlayerId } });
  await tagPlayerBiometrics(of);
  await sessionChanged.tell({ ...of, settled: true });
}

/** Whether the caller sees all players of the team who have the transmitter or wore it in the session. */
export async function seesWearers({ transmitterId, ...of }: SessionOfTeam & { transmitterId: string }) {
  const { teamId } = of;
  const { ids } = await seenPlayers(of);
  if (!ids) return true;
  if ((await players.count({ transmitterId, teams: teamId, _id: { $nin: [...ids] } })) > 0) return false;
  const session = await sessionOf(of);
  const { from, to } = session ? spanOf(session) : { from: 0, to: 0 };
  const hidden = await query(
    `select from ${packetTable} where "transmitterId" = $1 and "reportTime" between $2 and $3 and "teamId" = $4
       and "playerId" <> all($5::text[]) limit 1`,
    [transmitterId, new Date(from), new Date(to), teamId, ids],
  );
  return hidden.length === 0;
}

/** Whether the player is on the team, and the transmitter one of the session or of a player whom the caller sees. */
export async function mayReassign({ transmitterId, newPlayerId, ...of }: Reassignment): Promise<boolean> {
  const [newPlayer, seen] = await Promise.all([players.get(newPlayerId), seenPlayers(of)]);
  if (!newPlayer?.teams.includes(of.teamId) || !seen.has(newPlayerId)) return false;
  if (!(await seesWearers({ ...of, transmitterId }))) return false;
  const open = await openPlayers(await callingUser());
  if ((await players.count({ transmitterId, $and: [open] })) > 0) return true;
  const [packet] = await query(
    `select from ${packetTable} where "teamSessionId" = $1 and "transmitterId" = $2 limit 1`,
    [of.teamSessionId, transmitterId],
  );
  return packet !== undefined;
}
