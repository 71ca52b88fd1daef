import type { StoragePacket } from '../../model/packets/packet';
import { insertPackets, type NewPacket } from '../../model/packets/packet-table.server';
import { type SimulatedDrill, SimulatedWearer } from '../../model/packets/simulated-wearer';
import { players } from '../../model/people/records.server';
import { CalyxaDevices } from '../../model/sensors/devices.server';
import type { TeamSessionDoc } from '../../model/sessions/sessions';
import { addDays, dayOf, instantOf } from '../../platform/time/zones';
import { hardness } from './answers';

/** A player of the demonstration with a transmitter, which keeps its strengths from one training to the next. */
export interface DemoWearer {
  playerId: string;
  wearer: SimulatedWearer;
}

/** Gives every player a transmitter, and the curve by which steps tell the speed. */
export function addTransmitters(teamId: string, playerIds: readonly string[]): Promise<DemoWearer[]> {
  return Promise.all(
    playerIds.map(async (playerId, index) => {
      const transmitterId = `Brovik-${String(index + 1).padStart(2, '0')}`;
      const coefficients = { one: -1500, two: 14 + (index % 5) / 5, three: -0.02 };
      await players.updateOne({ _id: playerId }, { $set: { transmitterId, biometrics: { coefficients } } });
      await CalyxaDevices.addDevice({ transmitterId, teamId });
      return { playerId, wearer: new SimulatedWearer(transmitterId, index + 1) };
    }),
  );
}

type Detail = 'every second' | 'few packets';

/**
 * Stores what the transmitters sent in a session that is over, already stamped: each drill as hard as it was planned, and a
 * walk in between. Either every second of it, or a hundred packets a player that add up to the same.
 */
export async function addSessionPackets(
  wearers: readonly DemoWearer[],
  { _id: teamSessionId, teamId, type, tags = [], startedAt, completedAt }: TeamSessionDoc,
  detail: Detail,
): Promise<void> {
  if (!startedAt || !completedAt) return;
  const session = { teamSessionId, ...(type && { teamSessionType: type }) };
  const parts: StampedDrill[] = [];
  let from = startedAt;
  for (const { _id: tagId, name, sequence, defaultLoadPerMinute, startedAt: start, completedAt: end } of tags) {
    if (!start || !end) continue;
    const tag = { ...session, tagId, tagName: name, tagSequence: sequence };
    parts.push({ from, to: start, effort: 0.1, teamId, tag: session });
    parts.push({ from: start, to: end, effort: (defaultLoadPerMinute ?? 2) / loadPerMinute, jumps: 1, teamId, tag });
    from = end;
  }
  await addPackets(wearers, [...parts, { from, to: completedAt, effort: 0.1, teamId, tag: session }], detail);
}

/** Of a player who gives everything. */
const loadPerMinute = 3;

type StampedDrill = SimulatedDrill & Pick<NewPacket, 'teamId' | 'tag'>;

/** Packets that are stored together: a statement of few takes nearly as long. */
const worthStoring = 900;

async function addPackets(
  wearers: readonly DemoWearer[],
  drills: readonly StampedDrill[],
  detail: Detail,
): Promise<void> {
  let storing: Promise<unknown> = Promise.resolve();
  let packets: NewPacket[] = [];
  for (const { playerId, wearer } of wearers) {
    for (const drill of drills) {
      const measured = detail === 'every second' ? wearer.packets(drill) : wearer.fewPackets(drill);
      for (const packet of measured) packets.push(storedFor(playerId, packet, drill));
    }
    if (packets.length < worthStoring) continue;
    await storing;
    // While the database stores these the next player trains.
    storing = insertPackets(packets);
    packets = [];
  }
  await storing;
  await insertPackets(packets);
}

const storedFor = (playerId: string, packet: StoragePacket, { teamId, tag }: StampedDrill): NewPacket => ({
  ...packet,
  playerId,
  storedAt: new Date(packet.reportTime.getTime() + 2000),
  ...(teamId && { teamId }),
  ...(tag && { tag }),
});

/** Some players come for an hour of their own on the last free day: nobody has planned a session for it. */
export async function addOwnTraining(wearers: readonly DemoWearer[], timezone: string): Promise<void> {
  const days = [1, 2, 3, 4, 5, 6].map((ago) => addDays(dayOf(new Date(), timezone), -ago));
  const free = days.find((day) => hardness[new Date(day).getUTCDay()] === 0) ?? days[0] ?? '';
  const from = instantOf(free, '09:00', timezone);
  const to = new Date(from.getTime() + 3_600_000);
  await addPackets(wearers.slice(0, 5), [{ from, to, effort: 0.7, jumps: 2 }], 'few packets');
}
