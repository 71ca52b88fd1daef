import { setTimeout as pause } from 'node:timers/promises';
import { SimulatedWearer } from '../src/model/packets/simulated-wearer';
import type { PlayerDoc } from '../src/model/roster/roster';
import { sha256 } from '../src/platform/accounts/sha256';
import { WireClient } from '../test/wire';

// Has the players of a coach train, as a phone that stands at the field would tell it, until Ctrl+C. Sign in as the
// demonstration's coach: npx tsx scripts/wear.ts http://localhost:3000 coach@demo.invalid PASSWORD
const [address = '', email = '', password = ''] = process.argv.slice(2);
const phone = await WireClient.connect(`${address.replace(/^http/, 'ws').replace(/\/$/, '')}/websocket`);
const login = { user: { email }, password: { digest: sha256(password), algorithm: 'sha-256' } };
const { error } = await phone.call('login', login);
if (error) throw new Error(error.reason);

const { result } = await phone.call('getMyPlayersCS');
const worn = (result as PlayerDoc[]).flatMap(({ transmitterId }) => transmitterId || []);
const wearers = worn.map((transmitterId, index) => new SimulatedWearer(transmitterId, index + 1));
console.log(`${wearers.length} players train`);

for (;;) {
  const from = new Date(Math.floor(Date.now() / 1000) * 1000);
  const to = new Date(from.getTime() + 1000);
  const newPackets = wearers.flatMap((wearer) => wearer.packets({ from, to, effort: 0.8, jumps: 2 }));
  const gatewayName = 'Personal Device (App)';
  for (const storagePacket of newPackets) void phone.call('tapPacketStream', { gatewayName, data: { storagePacket } });
  for (let start = 0; start < newPackets.length; start += 50) {
    await phone.call('storePacketsArrayFromApp', { newPackets: newPackets.slice(start, start + 50) });
  }
  phone.messages.length = 0;
  await pause(to.getTime() - Date.now());
}
