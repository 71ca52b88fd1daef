import type { StoragePacket } from '../../model/biometrics/packet';
import { insertPackets, type NewPacket } from '../../model/biometrics/packet-table.server';
import { type SimulatedDrill, SimulatedWearer } from '../../model/biometrics/simulated-wearer';
import { players } from '../../model/roster/records.server';
import { addDays, dayOf, instantOf } from '../../platform/time/zones';

/** A player of the demonstration with a transmitter, which keeps its strengths from one training to the next. */
export interface DemoWearer {
  playerId: string;
  wearer: SimulatedWearer;
}

/** Gives every player a transmitter, and the curve by which steps tell the speed. */
export function addTransmitters(playerIds: readonly string[]): Promise<DemoWearer[]> {
  return Promise.all(
    playerIds.map(async (playerId, index) => {
      const transmitterId = `HC-${String(index + 1).padStart(2, '0')}`;
      const coefficients = { one: -1500, two: 14 + (index % 5) / 5, three: -0.02 };
      await players.updateOne({ _id: playerId }, { $set: { transmitterId, biometrics: { coefficients } } });
      return { playerId, wearer: new SimulatedWearer(transmitterId, index + 1) };
    }),
  );
}

/** A drill, and what is stamped on its packets where a session has it. */
export type DemoDrill = SimulatedDrill & Pick<NewPacket, 'teamId' | 'tag'>;

/**
 * Stores what the transmitters sent in a training: every second of it, or a few hundred packets a player that add up to the
 * same.
 */
export async function addPackets(
  wearers: readonly DemoWearer[],
  drills: readonly DemoDrill[],
  detail: 'every second' | 'few packets',
): Promise<void> {
  let storing: Promise<unknown> = Promise.resolve();
  for (const { playerId, wearer } of wearers) {
    const packets = drills.flatMap((drill) => {
      const measured = detail === 'every second' ? wearer.packets(drill) : wearer.fewPackets(drill);
      return measured.map((packet) => storedFor(playerId, packet, drill));
    });
    await storing;
    // While the database stores one player's packets the next player trains.
    storing = insertPackets(packets);
  }
  await storing;
}

const storedFor = (playerId: string, packet: StoragePacket, { teamId, tag }: DemoDrill): NewPacket => ({
  ...packet,
  playerId,
  storedAt: new Date(packet.reportTime.getTime() + 2000),
  ...(teamId && { teamId }),
  ...(tag && { tag }),
});

/** Some players come for an hour of their own, three days ago: nobody has planned a session for it. */
export async function addOwnTraining(wearers: readonly DemoWearer[], timezone: string): Promise<void> {
  const from = instantOf(addDays(dayOf(new Date(), timezone), -3), '19:00', timezone);
  const to = new Date(from.getTime() + 3_600_000);
  await addPackets(wearers.slice(0, 5), [{ from, to, effort: 0.7, jumps: 2 }], 'few packets');
}
