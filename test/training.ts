import { setTimeout as pause } from 'node:timers/promises';
import type { StoragePacket } from '../src/model/packets/packet';
import { SimulatedWearer } from '../src/model/packets/simulated-wearer';
import { passOn } from './gateway';
import { WireClient } from './wire';

interface Training {
  /** Of the program, such as http://localhost:3000. */
  url: string;
  login: object;
  transmitterIds?: readonly string[];
  /** When it begins. */
  from?: Date;
  /** How many times as fast as real. */
  pace?: number;
  until?: AbortSignal;
  /** The `GATEWAY_KEY` of the program. With it a gateway passes on muscles and hearts too. */
  gatewayKey?: string | undefined;
  /** Sees what is sent. */
  onPackets?: ((packets: readonly StoragePacket[]) => void) | undefined;
}

/**
 * Has the players of a coach train, as a phone that stands at the field tells it: each packet goes to who watches at once,
 * and is stored after that.
 */
export async function train({
  url,
  login,
  from = new Date(),
  pace = 1,
  until,
  gatewayKey,
  onPackets,
  ...of
}: Training) {
  const phone = await WireClient.connect(`${url.replace(/^http/, 'ws').replace(/\/$/, '')}/websocket`);
  const { error } = await phone.call('login', login);
  if (error) throw new Error(error.reason);
  const worn = of.transmitterIds ?? (await wornByPlayers(phone));
  const wearers = worn.map((transmitterId, index) => new SimulatedWearer(transmitterId, index + 1));
  console.log(`${wearers.length} players train`);
  if (gatewayKey) void passOn({ url, key: gatewayKey, transmitterIds: worn, ...(until && { until }) });

  const gatewayName = 'Personal Device (App)';
  const began = Date.now();
  for (let second = 0; !until?.aborted; second++) {
    const at = Math.floor(from.getTime() / 1000 + second) * 1000;
    const drill = { from: new Date(at), to: new Date(at + 1000), effort: 0.8, jumps: 2 };
    const newPackets = wearers.flatMap((wearer) => wearer.packets(drill));
    onPackets?.(newPackets);
    for (const storagePacket of newPackets)
      void phone.call('tapPacketStream', { gatewayName, data: { storagePacket } });
    for (let start = 0; start < newPackets.length; start += 50) {
      await phone.call('storePacketsArrayFromApp', { newPackets: newPackets.slice(start, start + 50) });
    }
    phone.messages.length = 0;
    await pause(Math.max(0, began + ((second + 1) * 1000) / pace - Date.now()));
  }
  phone.socket.close();
}

async function wornByPlayers(phone: WireClient): Promise<string[]> {
  const { result } = await phone.call('getMyPlayersCS');
  return (result as { transmitterId?: string }[]).flatMap(({ transmitterId }) => transmitterId || []);
}
