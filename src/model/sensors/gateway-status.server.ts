import { startRecurring } from '../../platform/jobs/recurring.server';
import { log } from '../../platform/log.server';
import { getRecentTransmittersIdsWithBiometrics } from '../packets/recent-packets.server';
import { CalyxaDevices } from './devices.server';
import { calyxaDevices, gateways } from './records.server';

/** Milliseconds of silence after which a gateway or a sensor no longer counts as connected. */
const longestSilence = 120_000;

/** Sees after who is connected, by what gateways and sensors were last heard to say. */
export async function updateConnections(): Promise<string> {
  const cutOff = new Date(Date.now() - longestSilence);
  const [lost, found] = await Promise.all([
    gateways.updateMany({ lastSeenAt: { $lt: cutOff }, isConnected: true }, { $set: { isConnected: false } }),
    gateways.updateMany({ lastSeenAt: { $gte: cutOff }, isConnected: { $ne: true } }, { $set: { isConnected: true } }),
  ]);

  const silent = await calyxaDevices.find({ lastSeenAt: { $lte: cutOff }, isConnected: true });
  const stale = new Set(silent.map(({ transmitterId }) => transmitterId));
  let devices = 0;
  for (const sent of await getRecentTransmittersIdsWithBiometrics({ minutesAgo: 3 })) {
    const { transmitterId, storedAt, batteryLife, dateStamp, lastPacketDateStamp, dateStampDiff } = sent;
    if (storedAt < cutOff) continue;
    stale.delete(transmitterId);
    const lastDateStamp = lastPacketDateStamp ?? dateStamp;
    devices += await CalyxaDevices.updateMotionDevice(transmitterId, {
      isConnected: true,
      lastSeenAt: storedAt,
      // Below zero the transmitter didn't tell.
      ...(batteryLife !== null && batteryLife >= 0 && { batteryLevel: batteryLife }),
      ...(lastDateStamp && { lastDateStamp }),
      ...(dateStampDiff !== undefined && { dateStampDiff }),
    });
  }
  await CalyxaDevices.updateCalyxaDevcesConnectionStatus({ transmitterIds: [...stale] });
  return `Updated # of Gateways / Transmitters: ${lost + found} / ${devices}`;
}

export function scheduleGatewayDeviceCleanup(): void {
  let reported = '';
  startRecurring('Gateway & Transmitter Status Cleanup', { everySeconds: 30 }, async () => {
    const report = await updateConnections();
    // Every half minute the same would hide the rest of the log.
    if (report !== reported) log.info(report);
    reported = report;
  });
}
