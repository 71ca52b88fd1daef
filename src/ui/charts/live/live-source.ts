import { gatewayStream } from '../../../model/sensors/gateway-stream.client';

/** What a worn sensor says right now. Nothing, or something that isn't a number, while it doesn't know. */
export interface LiveReadings {
  getAcceleration(): number | undefined;
  getSpeed(): number | undefined;
  /** The mean of the last heart rates. */
  getHeartRateTenAverage(): number | undefined;
}

/** Where the live charts read. */
export const liveSource: { readings: LiveReadings } = { readings: gatewayStream };

/** By these a screen steers all charts of muscles at once. */
export const liveFlags: {
  /** The live view stands still. Absent until the first one has begun. */
  pauseDataFeed?: boolean;
  /** Another view begins: what was drawn is dropped. */
  clearDataFeed?: boolean;
} = {};
