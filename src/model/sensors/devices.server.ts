import { id, ids, optional } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods, publications } from '../../platform/ddp/contract.server';
import { groupBy } from '../../platform/group-by';
import { MergedRuns } from '../../platform/jobs/merged-runs.server';
import { log } from '../../platform/log.server';
import { transaction } from '../../platform/store/database.server';
import type { FindOptions, Selector } from '../../platform/store/documents';
import { hearPackets } from '../packets/upload.server';
import type { Wearing } from '../packets/worn.server';
import { signedIn, userIfAny } from '../people/access.server';
import { players, users } from '../people/records.server';
import { Player } from '../roster/player.server';
import { Team } from '../roster/team.server';
import { calyxaDevices } from './records.server';
import { byTeam, type CalyxaDeviceDoc, devicesOf } from './sensors';
import { mayReassign, type Reassignment, reachableWearers, wearersInClub } from './transmitter-access.server';

/** The motion sensors of all clubs: whose they are, whether they send, and how far behind they are with it. */

interface NewDevice {
  transmitterId: string;
  orgId?: string | undefined;
  teamId?: string | undefined;
}

type DeviceFields = Partial<Omit<CalyxaDeviceDoc, '_id' | 'transmitterId'>>;

/** Milliseconds that a sensor may lag while it counts as up to date. */
const usualLag = 300_000;

export const CalyxaDevices = {
  getDb: () => calyxaDevices,

  /**
   * Puts it on the list of an organisation or a team. Whoever had it first keeps it on theirs, as anybody can claim a
   * transmitter.
   */
  async addDevice({ transmitterId, orgId, teamId }: NewDevice): Promise<void> {
    const now = new Date();
    const user = orgId ?? teamId;
    const owner = orgId ? { orgId } : { ...(teamId && { teamId }) };
    const $setOnInsert = { ...owner, lastSeenAt: now, lastGatewayName: null, isConnected: false, created: now };
    const { inserted } = await calyxaDevices.upsert({ transmitterId }, { $setOnInsert });
    if (!user || inserted) return;
    await calyxaDevices.updateMany({ transmitterId }, (device) => {
      if (!device.orgId && !device.teamId) return { $set: owner };
      return device.orgId === user || device.teamId === user ? {} : { $addToSet: { usedBy: user } };
    });
  },

  /** Moves the transmitter to the player, or only takes it from whoever wears it. */
  reassignTransmitter: ({ orgId, transmitterId, newPlayerId }: Reassignment): Promise<void> =>
    transaction(async () => {
      // From here on nobody else moves it: of two who do so at once, one would leave it with both players.
      await CalyxaDevices.addDevice({ orgId, transmitterId });
      const worn = await reachableWearers({ orgId, transmitterId });
      const wearers = worn.map(({ _id }) => _id);
      if (newPlayerId && wearers.includes(newPlayerId) && wearers.length === 1) return;
      await players.updateMany({ _id: { $in: wearers, $ne: newPlayerId ?? null } }, { $set: { transmitterId: null } });
      if (newPlayerId) await players.updateOne({ _id: newPlayerId }, { $set: { transmitterId } });
      // Without an organisation it is the team whose coach finds it again when nobody wears it.
      const holder = newPlayerId ? await players.get(newPlayerId) : worn[0];
      if (!orgId) await CalyxaDevices.addDevice({ transmitterId, teamId: holder?.teams[0] });
      await CalyxaDevices.updateMotionDevice(transmitterId, { lastUpdatedAt: new Date() });
    }),

  getTeamCalyxaDeviceData: async (coachId: string | null | undefined): Promise<CalyxaDeviceDoc[] | null> =>
    coachId ? calyxaDevices.find(await devicesOfCoach(coachId), byTeam) : null,

  async getTeamCalyxaDeviceDataForTeam(coachId: string | null | undefined, teamId: string) {
    return coachId ? calyxaDevices.find({ transmitterId: { $in: await wornIn([teamId]) } }, byTeam) : null;
  },

  getCalyxaDevices: (selector: Selector<CalyxaDeviceDoc> = {}, options: FindOptions<CalyxaDeviceDoc> = {}) =>
    calyxaDevices.find(selector, options),

  async getCalyxaDevicesByOrgs(): Promise<{ _id: string | null; deviceIds: CalyxaDeviceDoc[] }[]> {
    const byOrg = groupBy(await calyxaDevices.find(), ({ orgId }) => orgId ?? null);
    return [...byOrg].map(([_id, deviceIds]) => ({ _id, deviceIds }));
  },

  async updateConnectedState(transmitterId: string, isConnected = true, orgId?: string): Promise<void> {
    const { inserted } = await calyxaDevices.upsert(
      { transmitterId },
      { $set: { lastSeenAt: new Date(), isConnected }, $setOnInsert: orgId ? { orgId } : {} },
    );
    if (inserted) log.info('updateConnectedState: add new device');
  },

  updateMotionDevice: (transmitterId: string, fields: DeviceFields): Promise<number> =>
    CalyxaDevices.updateMotionDevices(new Map([[transmitterId, fields]])),

  /** By their transmitters. Of one that nobody knows there is nothing to update. */
  updateMotionDevices: (changes: ReadonlyMap<string, DeviceFields>): Promise<number> =>
    calyxaDevices.updateMany({ transmitterId: { $in: [...changes.keys()] } }, ({ transmitterId }) => {
      const fields = changes.get(transmitterId) ?? {};
      return { $set: { ...fields, ...lagOf(fields) } };
    }),

  updateCalyxaDevcesConnectionStatus: ({ transmitterIds, isConnected = false }: ConnectionStatus): Promise<number> =>
    calyxaDevices.updateMany({ transmitterId: { $in: transmitterIds } }, { $set: { isConnected } }),

  updateDeviceBatteryLevel: ({ transmitterId, batteryLevel }: { transmitterId: string; batteryLevel: number }) =>
    calyxaDevices.updateOne({ transmitterId }, { $set: { batteryLevel } }),
};

interface ConnectionStatus {
  transmitterIds: readonly string[];
  isConnected?: boolean;
}

function lagOf({ lastSeenAt, lastDateStamp }: DeviceFields): DeviceFields {
  if (!lastSeenAt || !lastDateStamp) return {};
  const millisecondsBehind = Math.abs(lastSeenAt.getTime() - lastDateStamp.getTime());
  return { millisecondsBehind, hasDataToDownload: millisecondsBehind > usualLag };
}

async function devicesOfCoach(coachId: string): Promise<Selector<CalyxaDeviceDoc>> {
  const [user, coached] = await Promise.all([userIfAny(coachId), Team.getTeamsForCoach({ coachId })]);
  const teamIds = coached.map(({ _id }) => _id);
  return devicesOf({ orgId: user?.profile?.orgId, teamIds, worn: await wornIn(teamIds) });
}

const wornIn = async (teamIds: string[]): Promise<string[]> =>
  (await Team.getPlayersInTeamWithDevices({ teamIds })).flatMap(({ transmitterId }) => transmitterId || []);

/** Who has worn what since the start, each as a text. These devices are on their lists. */
const known = new Set<string>();

/**
 * The first packet of a worn transmitter makes its device known, for the organisation of its wearer or else for the team:
 * its coaches find it again when the player wears another one or is gone.
 */
const arrivals = new MergedRuns<ReadonlyMap<string, Wearing>>(
  async (worn) => {
    const playerIds = [...worn.values()].map(({ playerId }) => playerId);
    const wearers = await players.find({ _id: { $in: playerIds } }, { fields: { coach: 1, teams: 1 } });
    const coaches = await users.find({ _id: { $in: wearers.map(({ coach }) => coach) } });
    for (const [key, { transmitterId, playerId }] of worn) {
      const wearer = wearers.find(({ _id }) => _id === playerId);
      const orgId = coaches.find(({ _id }) => _id === wearer?.coach)?.profile?.orgId;
      await CalyxaDevices.addDevice({ transmitterId, orgId, teamId: wearer?.teams[0] });
      known.add(key);
    }
  },
  (one, another) => new Map([...one, ...another]),
);

hearPackets((packets) => {
  const worn = new Map<string, Wearing>();
  for (const { transmitterId, playerId } of packets) {
    const key = `${transmitterId} ${playerId}`;
    if (transmitterId && playerId && !known.has(key)) worn.set(key, { transmitterId, playerId });
  }
  if (worn.size === 0) return;
  arrivals.ask('devices', worn).catch((error) => log.error('A device could not be added', error));
});

/** Those of these transmitters that players of the club wear whom the caller doesn't see. Only that is told of them. */
async function getTransmittersOfOthers({ transmitterIds }: { transmitterIds: string[] }): Promise<string[]> {
  const [worn, seen] = await Promise.all([
    wearersInClub(transmitterIds),
    Player.getPlayersInOrg({ userId: callerId() ?? undefined }),
  ]);
  const seenIds = new Set(seen?.map(({ _id }) => _id));
  return worn.flatMap(({ _id, transmitterId }) => (seenIds.has(_id) ? [] : (transmitterId ?? [])));
}

export const deviceMethods = methods({
  reassignTransmitter: {
    args: { orgId: optional(id), transmitterId: id, newPlayerId: optional(id) },
    may: mayReassign,
    // A refusal returns `undefined`.
    run: (asked) => CalyxaDevices.reassignTransmitter(asked).then(() => true),
    again: 'unless answered',
  },
  getTransmittersOfOthers: {
    args: { transmitterIds: ids },
    may: signedIn,
    run: getTransmittersOfOthers,
    unblock: true,
    again: true,
  },
});

export const devicePublications = publications({
  getTeamCalyxaDeviceData: {
    args: [],
    may: signedIn,
    run: async () => {
      const coachId = callerId();
      return coachId ? calyxaDevices.live(await devicesOfCoach(coachId), byTeam) : undefined;
    },
  },
});
