import type { Doc } from '../../platform/store/documents';

/** A motion sensor that a player wears. What it never reported is absent. */
export interface CalyxaDeviceDoc extends Doc {
  transmitterId: string;
  orgId?: string;
  teamId?: string;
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
  dateStampDiff?: number;
}
