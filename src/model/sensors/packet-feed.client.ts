import { server, subscribe } from '../../platform/server.client';
import type { TapStreamRecord } from './sensors';

/** What a sensor has just measured. Old phones leave out whole groups of it. */
export type LivePacket = TapStreamRecord['data']['storagePacket'];

interface Asked {
  /** A transmitter, or "all". */
  transmitterId?: string;
  teamId?: string;
  playerIds?: readonly string[];
}

/** Hears the packets of those players as they are sent, until the answered function is called. */
export function followPackets(asked: Asked, hear: (packet: LivePacket | undefined) => void): () => void {
  const subscription = subscribe('memoryTAPFeed', asked);
  const leave = server().onFeed<{ data?: TapStreamRecord }>('memoryTAPFeed', ({ data }) => {
    const { storagePacket, gatewayName } = data?.data ?? {};
    hear(storagePacket && { ...storagePacket, gatewayName: storagePacket.gatewayName ?? gatewayName });
  });
  return () => {
    leave();
    subscription.stop();
  };
}
