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

/** Hears what a live feed says to a question, until the returned function is called. */
export function followFeed<T>(name: string, asked: object, hear: (data: T) => void): () => void {
  const subscription = subscribe(name, asked);
  const leave = server().onFeed<{ data?: T }>(name, ({ data }) => data && hear(data));
  return () => {
    leave();
    subscription.stop();
  };
}

/** Hears the packets of those players as they are sent, until the returned function is called. */
export const followPackets = (asked: Asked, hear: (packet: LivePacket) => void): (() => void) =>
  followFeed<TapStreamRecord>('memoryTAPFeed', asked, ({ data: { storagePacket, gatewayName } = {} }) => {
    if (storagePacket) hear({ ...storagePacket, gatewayName: storagePacket.gatewayName ?? gatewayName });
  });
