import { listedNameOf, type PlayerDoc } from '../../model/people/roster';
import type { CalyxaDeviceDoc } from '../../model/sensors/sensors';

/** A transmitter as the list shows it: what the server knows of it, and what this phone does with it. */
export interface SeenDevice extends Omit<CalyxaDeviceDoc, '_id'> {
  /** This phone reads it. */
  locallyConnected?: boolean;
  /** When the last packet was measured that this phone has read of it. */
  lastPacketDate?: Date | undefined;
  /** Packets of it that wait on this phone. */
  waiting?: number;
  /** A player of the club wears it whom the coach doesn't see. */
  isOthers?: boolean;
}

export interface ListedDevice extends SeenDevice {
  /** Who wears it. */
  player: PlayerDoc | undefined;
}

export interface DeviceTabs {
  assigned: ListedDevice[];
  other: ListedDevice[];
}

/** The transmitters of the team's players, and all others. Those that send come first. */
export function listedDevices(
  devices: readonly SeenDevice[],
  players: readonly PlayerDoc[],
  teamId: string,
): DeviceTabs {
  const wearers = new Map(players.toReversed().map((player) => [player.transmitterId, player]));
  const listed = devices.map((device) => ({ ...device, player: wearers.get(device.transmitterId) }));
  const isAssigned = ({ player }: ListedDevice) => player?.teams.includes(teamId) === true;
  return {
    assigned: listed.filter(isAssigned).toSorted(connectedFirst(({ player }) => player?.lastName)),
    other: listed
      .filter((device) => !isAssigned(device))
      .toSorted(connectedFirst(({ transmitterId }) => transmitterId)),
  };
}

const connectedFirst =
  (nameOf: (device: ListedDevice) => string | undefined) =>
  (one: ListedDevice, other: ListedDevice): number => {
    const name = (device: ListedDevice) => nameOf(device)?.toUpperCase() ?? '';
    const connected = Number(other.isConnected === true) - Number(one.isConnected === true);
    return connected || (name(one) < name(other) ? -1 : Number(name(one) > name(other)));
  };

/** Milliseconds by which a phone may lag while it reads what is measured at the moment. */
const usualLag = 30_000;
const fewWaiting = 10;

export function statusOf(
  { isConnected, hasDataToDownload, lastPacketDate, waiting = 0 }: SeenDevice,
  now: number,
): string {
  if (lastPacketDate && now - lastPacketDate.getTime() > usualLag) return 'Downloading data...';
  if (!isConnected) return 'N/A';
  return waiting > fewWaiting || hasDataToDownload ? 'Downloading data ...' : 'Device is up to date';
}

/** Who wears a device, as far as the coach may know. */
export const holderOf = (player: PlayerDoc | undefined, isOthers: boolean | undefined): string | undefined =>
  (player && nameAndNbr(player)) || (isOthers ? 'Another player wears this device' : undefined);

/** Such as "Young, Leo # 7". */
export const nameAndNbr = (player: PlayerDoc): string =>
  [listedNameOf(player), player.playerNumber && `# ${player.playerNumber}`].filter(Boolean).join(' ');
