import type { playerBiometricsMethods } from '../../../model/biometrics/player-biometrics.server';
import { deviceKeys, deviceStorage } from '../../../platform/device.client';
import { newId } from '../../../platform/ids';
import { remote } from '../../../platform/server.client';
import type { SpeedPacket } from './speed-packets';

const server = remote<typeof playerBiometricsMethods>();

const prefix = 'playerbio_';

/** As the device keeps it until the server has it. */
interface Waiting extends SpeedPacket {
  playerId: string;
  clientId: string;
}

/** Packets of older modules on their way to the server. They outlive the app. */
export class SpeedQueue {
  /** The link holds a call until it is answered, however long there is no network: a second one would only come on top. */
  private readonly underWay = new Set<string>();

  add(playerId: string, packet: SpeedPacket): void {
    const waiting: Waiting = { ...packet, playerId, clientId: newId() };
    deviceStorage.setItem(prefix + waiting.clientId, JSON.stringify(waiting));
    this.send(prefix + waiting.clientId);
  }

  /** Tries all again that the server hasn't taken. */
  sendAll(): void {
    for (const key of deviceKeys()) if (key.startsWith(prefix)) this.send(key);
  }

  private async send(key: string): Promise<void> {
    if (this.underWay.has(key)) return;
    this.underWay.add(key);
    try {
      const packet: Waiting = JSON.parse(deviceStorage.getItem(key) ?? '');
      const held = await server.storeNewBiometricPacket({ playerId: packet.playerId, packet });
      if (held?.clientId) deviceStorage.removeItem(key);
    } catch (error) {
      console.error(error);
    } finally {
      this.underWay.delete(key);
    }
  }
}
