import { groupBy } from '../../platform/group-by';
import { log } from '../../platform/log.server';
import type { PacketSelection } from '../packets/packet-selection.server';
import { moveToPlayer } from '../packets/stamping.server';
import { byTransmitter, type Wearing, wornIn } from '../packets/worn.server';
import { callingUser, openPlayers } from '../people/access.server';
import { players } from '../people/records.server';
import { seenPlayers } from '../people/seen.server';
import { idsOfPlayersIn } from '../people/team-players.server';
import { letIn, playersFor } from './chosen-players.server';
import { dayOfSession, namedWearers } from './named-wearers.server';
import { sessionChanged } from './session-events.server';
import type { TeamSessionDoc } from './sessions';
import { changeSession, type SessionOfTeam, sessionOf } from './stored-session.server';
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
  /** Whether its packets don't count for the session. */
  isExcluded: boolean;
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
      { fields: { firstName: 1, lastName: 1, cellPhone: 1, teams: 1 } },
    ),
    seenPlayers({ teamId }),
  ]);
  return worn.map(({ transmitterId, playerId, isExcluded }) => {
    if (!seen.has(playerId)) return { transmitterId, isExcluded };
    const { firstName, lastName, cellPhone, teams } = wearers.find(({ _id }) => _id === playerId) ?? {};
    // Of who has left the team since there is only the name.
    const phone = teams?.includes(teamId) ? { cellPhone } : {};
    return { transmitterId, playerId, firstName, lastName, ...phone, isExcluded };
  });
}

/** One player for each transmitter: one who counts, if any does. */
async function wornInSession(session: TeamSessionDoc): Promise<(Wearing & { isExcluded: boolean })[]> {
  const { _id: teamSessionId, excludedTransmitters = [] } = session;
  const { leftOut } = await playersFor(session);
  const worn = await Promise.all([
    wornIn({ teamSessionId }),
    wornDuring(session, { transmitterIds: excludedTransmitters }),
    wornDuring(session, { playerIds: leftOut }),
  ]);
  const wearers = [...groupBy(worn.flat(), ({ transmitterId }) => transmitterId)].map(([transmitterId, wearings]) => {
    const all = wearings.map(({ playerId }) => playerId).sort();
    const counting = all.find((playerId) => !leftOut.includes(playerId));
    const isExcluded = !counting || excludedTransmitters.includes(transmitterId);
    return { transmitterId, playerId: counting ?? all[0] ?? '', isExcluded };
  });
  return wearers.sort(byTransmitter);
}

/** Which players of the team wore which transmitters at the time of the session, whether or not that counts. */
async function wornDuring(
  session: TeamSessionDoc,
  { transmitterIds, playerIds }: Pick<PacketSelection, 'transmitterIds' | 'playerIds'>,
): Promise<Wearing[]> {
  if ((transmitterIds ?? playerIds)?.length === 0) return [];
  const { from, to } = spanOf(session);
  const wearers = playerIds ?? (await idsOfPlayersIn(session.teamId));
  return wornIn({ transmitterIds, playerIds: wearers, from: new Date(from), to: new Date(to) });
}

/** Who wore one of them in the session. */
async function wearersIn(of: SessionOfTeam, transmitterId: string): Promise<string[]> {
  const session = await sessionOf(of);
  if (!session) return [];
  const counted = await wornIn({ teamSessionId: session._id, transmitterIds: [transmitterId] });
  return [...counted, ...(await wornDuring(session, { transmitterIds: [transmitterId] }))].map(
    ({ playerId }) => playerId,
  );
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
  const devices = await wornInSession(session);
  if (devices.some((device) => device.transmitterId === transmitterId && !device.isExcluded)) {
    await letIn(of.teamSessionId, [newPlayerId]);
  }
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

/** From the next tagging on the transmitter's packets count for the session, or no longer do. */
export async function excludeTransmitterFromSession({
  transmitterId,
  shouldExcludeTransmitter,
  ...of
}: SessionOfTeam & { transmitterId: string; shouldExcludeTransmitter?: boolean | undefined }): Promise<void> {
  const session = await changeSession(of, ({ excludedTransmitters = [] }) => {
    const others = excludedTransmitters.filter((excluded) => excluded !== transmitterId);
    return { excludedTransmitters: shouldExcludeTransmitter ? [...others, transmitterId] : others };
  });
  if (!session) return;
  if (!shouldExcludeTransmitter) {
    // Where nobody who wore it was chosen, they are now.
    const [wearers, { leftOut }] = await Promise.all([wearersIn(of, transmitterId), playersFor(session)]);
    if (wearers.every((playerId) => leftOut.includes(playerId))) await letIn(session._id, wearers);
  }
  await sessionChanged.tell(of);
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
