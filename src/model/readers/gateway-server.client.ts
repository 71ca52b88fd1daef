import { remote, server } from '../../platform/server.client';
import type { playerBiometricsMethods } from '../biometrics/player-biometrics.server';
import type { PacketSchemaFieldRecord } from '../packets/transmitter-schema';
import type { HeldPacket } from '../packets/upload.server';
import type { liveFeedMethods } from '../sensors/live-feeds.server';
import type { TapStreamRecord } from '../sensors/sensors';

/** What a phone that collects packets needs of the server. A refused call returns `undefined`. */
export interface GatewayServer {
  getCurrentSchema: (asked: { version: number }) => Promise<readonly PacketSchemaFieldRecord[] | undefined>;
  /** Those of these that only other clubs' players wear. */
  getForeignTransmitters: (asked: { transmitterIds: string[] }) => Promise<readonly string[] | undefined>;
  storePacketsArrayFromApp: (upload: { newPackets: readonly unknown[] }) => Promise<readonly HeldPacket[] | undefined>;
  /** Shows the packet to whoever watches. Nobody waits for it. */
  tapPacketStream: (record: TapStreamRecord) => void;
}

const { getCurrentSchema, getForeignTransmitters, storePacketsArrayFromApp, tapPacketStream } = remote<
  typeof playerBiometricsMethods & typeof liveFeedMethods
>();

export const gatewayServer: GatewayServer = {
  getCurrentSchema,
  getForeignTransmitters,
  storePacketsArrayFromApp: ({ newPackets }) => storePacketsArrayFromApp({ newPackets: [...newPackets] }),
  tapPacketStream: (record) => {
    // Without a link it would be late: those who watch hear of the packet when it is stored.
    if (!server().connected) return;
    tapPacketStream(record).catch((error) => console.error('ddp-live.sendTAP Error', error));
  },
};
