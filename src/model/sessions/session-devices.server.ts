import { groupBy } from '../../platform/group-by';
import { log } from '../../platform/log.server';
import { moveToPlayer } from '../packets/stamping.server';
import { byTransmitter, type Wearing, wornIn } from '../packets/worn.server';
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

/** Which transmitters were worn in a session, and by whom: players mix them up. */

export interface SessionDeviceRecord {
  transmitterId: string;
  /** Of players whom the caller sees. */
  playerId?: string;
  firstName?: string | undefined;
  lastName?: string | undefined;
  cellPhone?: string | undefined;
}

/** Those with packets that count for the session, and those that were left out. */
export async function getPlayersAndTransmittersForSession({
  teamId,
  teamSessionId,
}: {
  teamId: string;
  teamSessionId?: string | undefined;
}): Promise<SessionDeviceRecord[] | undefined> {
  const session = teamSessionId ? await sessionOf({ teamId, teamSessionId }) : undefined;
  if (!session) return undefined;
  const worn = session.startedAt ? await wornInSession(session) : [];
  const [wearers, seen] = await Promise.all([
    players.find(
      { _id: { $in: worn.map(({ playerId }) => playerId) } },
      { fields: { firstName: 1, lastName: 1, cellPhone: 1 } },
    ),
    seenPlayers({ teamId }),
  ]);
  return worn.map(({ transmitterId, playerId }) => {
    if (!seen.has(playerId)) return { transmitterId };
    const { firstName, lastName, cellPhone } = wearers.find(({ _id }) => _id === playerId) ?? {};
    return { transmitterId, playerId, firstName, lastName, cellPhone };
  });
}

/** One player for each transmitter. */
async function wornInSession(session: TeamSessionDoc): Promise<Wearing[]> {
  const counted = await wornIn({ teamSessionId: session._id });
  const worn = [...counted, ...(await wornDuring(session, session.excludedTransmitters))];
  const wearers = [...groupBy(worn, ({ transmitterId }) => transmitterId)].map(([transmitterId, wearings]) => ({
    transmitterId,
    playerId: wearings.map(({ playerId }) => playerId).sort()[0] ?? '',
  }));
  return wearers.sort(byTransmitter);
}

/** Which players of the team wore these transmitters at the time of the session, whether or not that counts. */
async function wornDuring(session: TeamSessionDoc, transmitterIds: string[] = []): Promise<Wearing[]> {
  if (transmitterIds.length === 0) return [];
  const { from, to } = spanOf(session);
  const playerIds = await idsOfPlayersIn(session.teamId);
  return wornIn({ transmitterIds, playerIds, from: new Date(from), to: new Date(to) });
}

/** Who wore one of them in the session. */
async function wearersIn(of: SessionOfTeam, transmitterId: string): Promise<string[]> {
  const session = await sessionOf(of);
  if (!session) return [];
  const counted = await wornIn({ teamSessionId: session._id, transmitterIds: [transmitterId] });
  return [...counted, ...(await wornDuring(session, [transmitterId]))].map(({ playerId }) => playerId);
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
  const seen = await seenPlayers(of);
  if (!seen.ids) return true;
  if ((await players.count({ transmitterId, teams: of.teamId, _id: { $nin: [...seen.ids] } })) > 0) return false;
  return (await wearersIn(of, transmitterId)).every(seen.has);
}

/** Whether the player is on the team, and the transmitter one of the session or of a player whom the caller sees. */
export async function mayReassign({ transmitterId, newPlayerId, ...of }: Reassignment): Promise<boolean> {
  const [newPlayer, seen] = await Promise.all([players.get(newPlayerId), seenPlayers(of)]);
  if (!newPlayer?.teams.includes(of.teamId) || !seen.has(newPlayerId)) return false;
  if (!(await seesWearers({ ...of, transmitterId }))) return false;
  const open = await openPlayers(await callingUser());
  if ((await players.count({ transmitterId, $and: [open] })) > 0) return true;
  return (await wearersIn(of, transmitterId)).length > 0;
}
