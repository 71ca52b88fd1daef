/*
 * Declares the stored collections for gateways, devices, recordings and raw readings, with the
 * fields by which each is indexed.
 */
import { collection } from '../../platform/store/collection.server';
import type { Doc } from '../../platform/store/documents';
import type { CalyxaDeviceDoc, GatewayDoc, RecordingDoc } from './sensors';

export const gateways = collection<GatewayDoc>('gateways', { index: ['name', 'orgId'] });
export const calyxaDevices = collection<CalyxaDeviceDoc>('calyxaDevices', {
  index: ['transmitterId', 'orgId', 'teamId'],
  lists: ['usedBy'],
});
export const recordings = collection<RecordingDoc>('recordings', { index: ['userId'] });

/** A reading as a sensor module gave it, and who sent it. */
export interface RawDataDoc extends Doc {
  userId: string;
  /**
   * The server's time on arrival, which exports compare with a recording's start and end.
   */
  storedAt: Date;
  data: unknown;
}

/**
 * SQL elsewhere names this table and its `userId` directly, so a renaming has to reach there too.
 */
export const rawData = collection<RawDataDoc>('rawdata', { index: ['userId'] });
