import { z } from 'zod';
import { date, flag, id, number, optional, text } from '../../platform/ddp/arguments.server';
import { methods, publications } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { jobKind } from '../../platform/jobs/queue.server';
import { log } from '../../platform/log.server';
import { settings } from '../../platform/settings.server';
import { transaction } from '../../platform/store/database.server';
import type { Selector } from '../../platform/store/documents';
import { minutesAfter } from '../../platform/time/spans';
import { toText } from '../../platform/values';
import { getForeignTransmitters } from '../packets/wearers.server';
import { administrator, callingUser, coachOfTeam } from '../people/access.server';
import { playersIn } from '../people/organisations.server';
import { players, teams } from '../people/records.server';
import { hasGatewayKey } from './gateway-key.server';
import { scheduleGatewayDeviceCleanup } from './gateway-status.server';
import { gateways } from './records.server';
import type { GatewayConfigRecord, GatewayDoc } from './sensors';

/** The gateways of all clubs: what they report, what they are to do, and which transmitters they leave to a phone. */

/** A gateway that is none: new ones get its configuration. Operators change it in the database. */
const templateName = 'brovik-default-gateway';

const defaultConfig = (): GatewayConfigRecord => ({
  storageQuotaMB: 4096,
  processBufferIntervalMs: 5000,
  processQueueIntervalMs: 10_000,
  lastUpdatedAt: new Date(),
  runCommand: '',
  logLevel: 'debug',
  rawDataIntervalMs: 10_000,
  isRawDataModeEnabled: 'disabled',
  targetCodeVersion: 'production',
  gatewayUpdateInterval: 30_000,
  env: 'prod',
});

const defaultInfo = { org: 'Brovik', location: 'HQ', receiver: '', details: '' };

interface Device {
  orgId: string;
  transmitterId: string;
}

export const Gateway = {
  /**
   * Keeps what a gateway says of itself and returns what it is to do: nothing at first, with the next report it has its
   * configuration. From then on only the server changes that.
   */
  updateGateway: async (gatewayName: string, gatewayObj: GatewayReport): Promise<GatewayConfigRecord | undefined> => {
    try {
      return await transaction(() => keepReport(gatewayName, gatewayObj));
    } catch (error) {
      log.error('gateway.updateGateway: mongo error occured in updateGateway', error);
      throw error;
    }
  },

  getGateways: async (): Promise<GatewayDoc[]> => ((await administrator()) ? gateways.find() : []),

  getGatewayConfigByName: async ({ name }: { name: string }): Promise<GatewayConfigRecord | null> =>
    (await gateways.findOne({ name }))?.config ?? null,

  async getGatewaysForOrg({ orgId }: { orgId: string }): Promise<{ orgId: string; gatewayNames: string[] }> {
    return { orgId, gatewayNames: (await gateways.find({ orgId })).map(({ name }) => name) };
  },

  getGatewaysForOrgCursor: ({ orgId }: { orgId: string }) => gateways.live({ orgId }, { fields: connectionFields }),

  enableRealTimeStream: ({ orgId, transmitterId }: Device): Promise<number> =>
    gateways.updateMany({ orgId }, { $addToSet: { 'config.realTimeDevices': streamOf(transmitterId) } }),

  disableRealTimeStream: ({ orgId, transmitterId }: Device): Promise<number> =>
    gateways.updateMany({ orgId }, { $pull: { 'config.realTimeDevices': streamOf(transmitterId) } }),

  /** Has the gateways leave a transmitter alone for a minute, so that a phone can connect to it. */
  disableDeviceConnection: ({ orgId, transmitterId }: Device): Promise<void> =>
    transaction(async () => {
      const block = { orgId, transmitterId, isShared: await isShared({ orgId, transmitterId }) };
      const $addToSet = { 'config.blockedDevices': { transmitterId } };
      if ((await gateways.updateMany(blockedFor(block), { $addToSet })) === 0) return;
      // A second block within the minute lasts a whole one too.
      await unblocking.add(block, { at: minutesAfter(Date.now(), 1), key: toText(Object.values(block)) });
    }),

  reenableDeviceConnection: async (device: Device): Promise<void> =>
    unblock({ ...device, isShared: await isShared(device) }),

  scheduleGatewayDeviceCleanup,
};

/** A transmitter that gateways are to leave alone. */
interface Block extends Device {
  isShared?: boolean;
}

async function unblock({ transmitterId, ...of }: Block): Promise<void> {
  const $pull = { 'config.blockedDevices': { transmitterId } };
  await gateways.updateMany(blockedFor({ transmitterId, ...of }), { $pull });
}

const unblocking = jobKind('unblockTransmitter', unblock);

const connectionFields = { name: 1, isConnected: 1, lastSeenAt: 1, orgId: 1 } as const;
const streamOf = (deviceName: string) => ({ deviceName, realTimeMode: 'emg' as const });

/** Whether players of other organisations have it too. Anybody can say so of a player of their own. */
async function isShared({ orgId, transmitterId }: Device): Promise<boolean> {
  const wearers = await players.find({ transmitterId }, { fields: { teams: 1 } });
  return (await playersIn(orgId, wearers)).length < wearers.length;
}

/**
 * Gateways that serve the organisation, or nobody yet, and those of the organisation that always takes part. A transmitter
 * that others have too is left alone by its own only.
 */
function blockedFor({ orgId, isShared = false }: Block): Selector<GatewayDoc> {
  if (isShared) return { name: { $ne: templateName }, orgId };
  const { gatewayBlockExtraOrgId = orgId } = settings();
  return { name: { $ne: templateName }, $or: [{ orgId: { $in: [orgId, gatewayBlockExtraOrgId] } }, { orgId: null }] };
}

async function keepReport(name: string, { config: sent, ...report }: GatewayReport) {
  const now = new Date();
  const found = await gateways.findOne({ name }, { fields: { _id: 1 } });
  // Somebody may ask for a stream or a block at the same time, which are part of the configuration.
  const known = found && (await gateways.getLocked(found._id));
  const config = known ? await configOf(known) : sent;
  const { id } = await gateways.upsert(
    { name },
    {
      $set: {
        ...report,
        // The time here counts: by a clock that is ahead a gateway would seem connected for ever.
        lastSeenAt: report.lastSeenAt && report.lastSeenAt < now ? report.lastSeenAt : now,
        ...(config && { config }),
        ...(known && !isConfigured(known) && { info: known.info ?? report.info ?? defaultInfo }),
      },
    },
  );
  return (await gateways.get(id))?.config;
}

/** What was set for a gateway stays. Lists of transmitters alone are no configuration yet. */
async function configOf(known: GatewayDoc): Promise<GatewayConfigRecord | undefined> {
  if (isConfigured(known)) return undefined;
  const template = await Gateway.getGatewayConfigByName({ name: templateName });
  return { ...(template ?? defaultConfig()), ...known.config };
}

const isConfigured = ({ config = {} }: GatewayDoc): boolean =>
  Object.keys(config).some((name) => name !== 'realTimeDevices' && name !== 'blockedDevices');

/** Whatever a gateway says beside this is left out, above all commands that gateways would run. */
const status = optional(z.unknown().refine((value) => toText(value ?? null).length <= 20_000));
const said = optional(text);
const reportFields = {
  orgId: optional(id),
  isConnected: optional(flag),
  lastSeenAt: optional(date),
  info: optional(z.object({ org: said, location: said, receiver: said, details: said }).transform(withoutAbsent)),
  config: optional(
    z.object({
      storageQuotaMB: optional(number),
      processBufferIntervalMs: optional(number),
      processQueueIntervalMs: optional(number),
      lastUpdatedAt: optional(date),
      logLevel: optional(text),
      rawDataIntervalMs: optional(number),
      isRawDataModeEnabled: optional(text),
      targetCodeVersion: optional(text),
      gatewayUpdateInterval: optional(number),
      env: optional(text),
      transmitterPrefix: optional(text),
    }),
  ),
  server: status,
  nodeUptimeSecs: status,
  nodeVersion: status,
  gatewayVersion: status,
  transmitterIds: status,
  httpForwardAddress: status,
  ipAddress: status,
  ipAddressVpn: status,
  hasAWS: status,
  gatewaysHost: status,
  ddpLiveHost: status,
  apiUrl: status,
};
const gatewayReport = z.object(reportFields).transform(withoutAbsent);
type GatewayReport = z.output<typeof gatewayReport>;

function withoutAbsent<T extends object>(fields: T): T {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as T;
}

const ofOwnOrg = async ({ orgId }: { orgId: string }): Promise<boolean> =>
  (await callingUser())?.profile?.orgId === orgId;

/** A transmitter that only others' players wear is theirs to stop. */
const mayConnect = async ({ orgId, transmitterId }: Device): Promise<boolean> =>
  (await ofOwnOrg({ orgId })) && (await getForeignTransmitters({ transmitterIds: [transmitterId] })).length === 0;

const device = { orgId: id, transmitterId: id };

export const gatewayMethods = methods({
  updateGateway: {
    args: { gatewayName: id, gatewayObj: gatewayReport, key: optional(text) },
    may: hasGatewayKey,
    run: ({ gatewayName, gatewayObj }) => {
      if (gatewayName === templateName) throw new Failure(403, 'No gateway has this name');
      return Gateway.updateGateway(gatewayName, gatewayObj);
    },
    again: true,
  },
  getGatewaysForOrg: {
    args: { orgId: id },
    may: ofOwnOrg,
    run: Gateway.getGatewaysForOrg,
    unblock: true,
    again: true,
  },
  disableDeviceConnection: {
    args: device,
    may: mayConnect,
    run: Gateway.disableDeviceConnection,
    unblock: true,
    again: true,
  },
  reenableDeviceConnection: {
    args: device,
    may: mayConnect,
    run: Gateway.reenableDeviceConnection,
    unblock: true,
    again: true,
  },
});

export const gatewayPublications = publications({
  getGateways: { args: [], may: administrator, run: () => gateways.live() },
  gatewayConnectionsForOrg: {
    args: { orgId: id, teamId: optional(id) },
    /** A team can serve another organisation than its coach's own. */
    may: async ({ orgId, teamId }) =>
      (await ofOwnOrg({ orgId })) ||
      (teamId !== undefined && (await coachOfTeam({ teamId })) && (await teams.get(teamId))?.orgId === orgId),
    run: Gateway.getGatewaysForOrgCursor,
  },
});
