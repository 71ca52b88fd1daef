import type { Bluetooth, BluetoothDevice } from '../../platform/bluetooth/bluetooth';
import { bluetoothOff, followReadiness } from '../../platform/bluetooth/readiness';
import { phoneShell } from '../../platform/phone-shell';
import { Org } from '../coaches/org.client';
import { Gateway } from '../sensors/devices.client';
import { followFeed } from '../sensors/packet-feed.client';
import type { EmgChannelsRecord } from '../sensors/sensors';
import { musclesIn, transmitterProfile as profile, showMuscles } from './transmitter-profile';
import { transmitterWornBy } from './worn-devices.client';

/** How a player's muscles work, as long as somebody looks. It can be started again at any time. */
export interface MuscleSource {
  start: () => void;
  /** Nobody looks for the moment. */
  pause: () => void;
  end: () => void;
}

interface Watching {
  playerId: string;
  hear: (muscles: EmgChannelsRecord) => void;
  /** How far the way to the transmitter is; nothing when it is there. */
  tell?: (status: string | undefined) => void;
}

/** In the phone app from the player's transmitter, anywhere else from the server. Both at once would count twice. */
export const muscleSource = (watching: Watching): MuscleSource =>
  phoneShell.isPhoneApp ? new TransmitterSource(watching) : feedSource(watching);

/** It goes on through a pause: gateways need half a minute to begin. */
function feedSource({ playerId, hear }: Watching): MuscleSource {
  let end: (() => void) | undefined;
  return {
    start: () => {
      end ??= followFeed<EmgChannelsRecord>('memoryRealTimeEMGFeed', { playerId }, hear);
    },
    pause: () => {},
    end: () => {
      end?.();
      end = undefined;
    },
  };
}

/** Milliseconds in which a transmitter in reach is found, and after which nobody looks for it any more. */
const soon = 3000;
const longestScan = 120_000;

class TransmitterSource implements MuscleSource {
  private letGo = () => {};

  constructor(private readonly watching: Watching) {}

  start(): void {
    this.pause();
    const { bluetooth } = phoneShell;
    if (!bluetooth) return;
    let search = new AbortController();
    const stopFollowing = followReadiness(bluetooth, (isReady) => {
      search.abort();
      search = new AbortController();
      if (isReady) this.search(bluetooth, search.signal).catch((error) => console.error(error));
      else this.watching.tell?.(`${bluetoothOff} The search begins as soon as it is on.`);
    });
    this.letGo = () => {
      stopFollowing();
      search.abort();
    };
  }

  pause(): void {
    this.letGo();
  }

  end(): void {
    this.letGo();
  }

  private async search(bluetooth: Bluetooth, until: AbortSignal): Promise<void> {
    const { playerId, tell = () => {} } = this.watching;
    tell('Finding Puck ID...');
    const transmitterId = await transmitterWornBy(playerId);
    if (until.aborted) return;
    if (!transmitterId) return tell('Error connecting to server - Offline?');
    tell('Scanning for Puck...');
    const late = setTimeout(() => tell('Error finding puck - Please reset battery'), soon);
    until.addEventListener('abort', () => clearTimeout(late));
    const orgId = Org.getCurrentOrgId();
    if (orgId) Gateway.disableDeviceConnection({ orgId, transmitterId }).catch((error) => console.error(error));

    const device = await this.find(bluetooth, transmitterId, until);
    clearTimeout(late);
    if (!device || until.aborted) return;
    tell('Puck Found - Connecting...');
    until.addEventListener('abort', () => bluetooth.disconnect(device.id).catch(() => {}));
    const connected = () => {
      tell(undefined);
      return this.listen(bluetooth, device);
    };
    bluetooth.connect(device.id, { connected }, { again: true });
  }

  /** One that the phone is linked to already doesn't advertise. */
  private async find(
    bluetooth: Bluetooth,
    transmitterId: string,
    until: AbortSignal,
  ): Promise<BluetoothDevice | undefined> {
    const linked = await bluetooth.connectedDevices(profile.heartRate.service).catch(() => []);
    const known = linked.find(({ name }) => name === transmitterId);
    if (known || until.aborted) return known;
    return new Promise((resolve, reject) => {
      const scan = bluetooth.scan((device) => device.name === transmitterId && end(device));
      scan.catch(reject);
      const giveUp = setTimeout(() => end(undefined), longestScan);
      const end = (device: BluetoothDevice | undefined) => {
        clearTimeout(giveUp);
        scan.then((stop) => stop()).catch(() => {});
        resolve(device);
      };
      until.addEventListener('abort', () => end(undefined));
    });
  }

  /** After each connection anew: a transmitter forgets it with the link. */
  private async listen(bluetooth: Bluetooth, { id }: BluetoothDevice): Promise<void> {
    await bluetooth.notify(id, profile.muscles, (bytes) => {
      const muscles = musclesIn(bytes);
      if (muscles) this.watching.hear(muscles);
    });
    await bluetooth.write(id, profile.control, showMuscles);
  }
}
