import { startRecurring } from '../../platform/jobs/recurring.server';
import { log } from '../../platform/log.server';
import { getRecentTransmittersIdsWithBiometrics, type RecentTransmitterRecord } from '../packets/recent-packets.server';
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
  const recent = await getRecentTransmittersIdsWithBiometrics({ minutesAgo: 3 });
  const sending = new Map(
    recent.filter(({ storedAt }) => storedAt >= cutOff).map((sent) => [sent.transmitterId, stateOf(sent)]),
  );
  const devices = await CalyxaDevices.updateMotionDevices(sending);
  const lostDevices = silent.map(({ transmitterId }) => transmitterId).filter((id) => !sending.has(id));
  await CalyxaDevices.updateCalyxaDevcesConnectionStatus({ transmitterIds: lostDevices });
  return `Updated # of Gateways / Transmitters: ${lost + found} / ${devices}`;
}

function stateOf({ storedAt, batteryLife, dateStampDiff, gatewayName, ...sent }: RecentTransmitterRecord) {
  const lastDateStamp = sent.lastPacketDateStamp ?? sent.dateStamp;
  return {
    isConnected: true,
    lastSeenAt: storedAt,
    ...(gatewayName && { lastGatewayName: gatewayName }),
    // Below zero the transmitter didn't tell.
    ...(batteryLife !== null && batteryLife >= 0 && { batteryLevel: batteryLife }),
    ...(lastDateStamp && { lastDateStamp }),
    ...(dateStampDiff !== undefined && { dateStampDiff }),
  };
}

export function scheduleGatewayDeviceCleanup(): void {
  let reported = '';
  startRecurring('Gateway & Transmitter Status Cleanup', 30, async () => {
    const report = await updateConnections();
    // Every half minute the same would hide the rest of the log.
    if (report !== reported) log.info(report);
    reported = report;
  });
}
