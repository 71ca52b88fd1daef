import type { Doc, Selector } from '../../platform/store/documents';
import type { PlayerBiometricsDoc } from '../packets/packet';

/** A motion sensor that a player wears. What it never reported is absent. */
export interface CalyxaDeviceDoc extends Doc {
  transmitterId: string;
  orgId?: string;
  teamId?: string;
  /** Other organisations, and teams without one, whose players have worn it since. */
  usedBy?: string[];
  lastSeenAt?: Date;
  lastGatewayName?: string | null;
  isConnected?: boolean;
  created?: Date;
  lastUpdatedAt?: Date;
  /** Per cent. */
  batteryLevel?: number;
  lastDateStamp?: Date;
  millisecondsBehind?: number;
  hasDataToDownload?: boolean;
  /** Milliseconds between the two packets that were stored last. */
  dateStampDiff?: number;
}

interface Owners {
  orgId: string | undefined;
  teamIds: readonly string[];
  /** The transmitters that players of these teams wear. */
  worn: readonly string[];
}

/** A coach's devices: those of its organisation and teams, and those that its players wear. */
export const devicesOf = ({ orgId, teamIds, worn }: Owners): Selector<CalyxaDeviceDoc> => ({
  $or: [
    ...(orgId ? [{ orgId }] : []),
    { teamId: { $in: teamIds } },
    { usedBy: { $in: [...teamIds, orgId ?? []].flat() } },
    { transmitterId: { $in: worn } },
  ],
});

export const byTeam = { sort: { teamId: 1, isConnected: -1 } } as const;

/** A small computer at a training site that picks up what transmitters send. What it never reported is absent. */
export interface GatewayDoc extends Doc {
  name: string;
  /** The organisation that it serves. */
  orgId?: string;
  isConnected?: boolean;
  lastSeenAt?: Date;
  config?: GatewayConfigRecord;
  info?: { org?: string; location?: string; receiver?: string; details?: string };
  /** What follows is as the gateway has said it. */
  server?: { cpu?: number; memoryMB?: number; disk?: { freeMB?: number } };
  nodeUptimeSecs?: number;
  nodeVersion?: string;
  gatewayVersion?: string;
  transmitterIds?: readonly string[];
  /** Addresses with commas between them. */
  httpForwardAddress?: string;
  ipAddress?: string;
  ipAddressVpn?: string;
  hasAWS?: boolean;
  gatewaysHost?: string;
  ddpLiveHost?: string;
  apiUrl?: string;
}

/** What a gateway is to do. It follows this on its own. */
export interface GatewayConfigRecord {
  storageQuotaMB?: number;
  processBufferIntervalMs?: number;
  processQueueIntervalMs?: number;
  lastUpdatedAt?: Date;
  runCommand?: string;
  logLevel?: string;
  rawDataIntervalMs?: number;
  isRawDataModeEnabled?: string;
  targetCodeVersion?: string;
  gatewayUpdateInterval?: number;
  env?: string;
  transmitterPrefix?: string;
  /** Transmitters whose muscles it passes on as they work. */
  realTimeDevices?: { deviceName: string; realTimeMode: 'emg' }[];
  /** Transmitters that it leaves to a phone. */
  blockedDevices?: { transmitterId: string }[];
}

/** What somebody let the server note of the sensors' raw readings. It runs until it has an end. */
export interface RecordingDoc extends Doc {
  userId: string;
  name: string;
  startTime: Date;
  endTime?: Date;
}

/** In place of a player's id: whoever of those that the caller may see says something. */
export const demoPlayer = 'demo';

/** A packet on its way to whoever watches. */
export interface TapStreamRecord {
  gatewayName?: string | undefined;
  data: { storagePacket: Omit<PlayerBiometricsDoc, '_id' | 'storedAt'>; gatewayName?: string | undefined };
}

/** A raw reading of a sensor module. */
export interface ModuleReadingRecord {
  /** Which of its values it is: an identifier in lower case without dashes. */
  char: string;
  /** Unsigned words of 16 bits. */
  sensorData?: readonly number[];
  service?: string;
  moduleTime?: Date;
  deviceId?: string;
  deviceName?: string;
  packetCounter?: number;
  /** Taken on this phone. */
  isLocal?: boolean;
}

/** How hard each muscle works, and how quickly it fires. */
export type EmgChannelsRecord = Record<
  `${'quad' | 'ham' | 'glute'}_${'right' | 'left'}` | `${'quad' | 'hamstring' | 'glute'}_frequency_${'right' | 'left'}`,
  number
>;

export interface HrSamplesRecord extends Record<`hr${1 | 2 | 3 | 4 | 5 | 6}`, number> {
  /** In their order. */
  c: readonly number[];
}
