/*
 * Fills the store with teams, players and simulated packets for the measurements. One function
 * stores a single session and returns the ids and times needed to ask for it. The other stores
 * such a session and lets the database copy its rows to 22 earlier days, which spares simulating
 * them again. Indexes are dropped before the copying and made anew after it.
 */
import { insertPackets, makeIndexes, type NewPacket, packetTable } from '../src/model/packets/packet-table.server';
import { SimulatedWearer } from '../src/model/packets/simulated-wearer';
import { players, teams, users } from '../src/model/people/records.server';
import { query } from '../src/platform/store/database.server';

export interface MeasuredSession {
  teamId: string;
  teamSessionId: string;
  playerIds: string[];
  startedAt: Date;
  completedAt: Date;
}

interface Measured {
  stamped: boolean;
  players?: number;
  minutes?: number;
  startedAt?: Date;
}

/** A team's session, by default of 25 players and an hour and a half, a packet a second, stamped as one drill. */
export async function storeSession({
  minutes = 90,
  players: number = 25,
  startedAt = new Date(Math.floor(Date.now() / 1000) * 1000 - 2 * 3_600_000),
  ...of
}: Measured): Promise<MeasuredSession> {
  const created = new Date();
  const coachId = await users.insert({ created, profile: { timezone: 'America/New_York' } });
  const metrics = { distance: 'miles', speed: 'mph' };
  const teamId = await teams.insert({ teamName: 'Measured', coachId, playerIds: null, metrics, created });
  // The team's id is part of each transmitter's, so sessions stored one after another don't share
  // transmitters.
  const roster = Array.from({ length: number }, (_, index) => ({ transmitterId: `${teamId}-${index}` }));
  const playerIds = await players.insertMany(
    roster.map(({ transmitterId }) => ({ transmitterId, coach: coachId, teams: [teamId], created })),
  );
  const completedAt = new Date(startedAt.getTime() + minutes * 60_000);
  const teamSessionId = `session-${teamId}`;
  // Without a stamp this is false or undefined, and spreading either adds no fields, so the
  // packets stay without team, session and drill.
  const stamp = of.stamped && { teamId, tag: { teamSessionId, tagId: 'drill', tagName: 'Drill', tagSequence: 0 } };
  for (const [index, playerId] of playerIds.entries()) {
    // Pairs players and transmitters by index, which relies on the ids coming back in the order of
    // the roster. The index is also the seed.
    const wearer = new SimulatedWearer(roster[index]?.transmitterId ?? '', index);
    const packets = wearer.packets({ from: startedAt, to: completedAt, effort: 0.9, jumps: 1 });
    await insertPackets(packets.map((packet): NewPacket => ({ ...packet, ...stamp, playerId, storedAt: created })));
  }
  return { teamId, teamSessionId, playerIds, startedAt, completedAt };
}

/** Three million packets of days gone by: one session again and again, which then has its own packets no more. */
export async function storeSeason(): Promise<void> {
  await storeSession({ stamped: true });
  // The insert below names no columns and matches them by position, so they have to come in the
  // table's own order.
  const columns = await namesFrom(
    'select attname as name from pg_attribute where attrelid = $1::regclass and attnum > 0 order by attnum',
  );
  // The index of the primary key stays, as it belongs to a constraint and can't be dropped this
  // way.
  const indexes = await namesFrom(
    'select indexrelid::regclass as name from pg_index where indrelid = $1::regclass and not indisprimary',
  );
  // These expressions keep the copies apart. For day 3 an id ends in -3 and the time is three days
  // earlier.
  const changed = new Map([
    ['clientId', `"clientId" || '-' || $1::int`],
    ['teamSessionId', `"teamSessionId" || '-' || $1::int`],
    ['reportTime', `"reportTime" - $1::int * interval '1 day'`],
  ]);
  // All at once they are made in a tenth of the time.
  for (const index of indexes) await query(`drop index ${index}`);
  // Copying from a separate table keeps the copies from being copied again. Being temporary, it is
  // seen only by the connection that made it, so the queries up to its drop have to share one.
  await query(`create temporary table pattern as select * from ${packetTable}`);
  const copied = columns.map((name) => changed.get(name) ?? `"${name}"`);
  // 22 * 135,000 are 2,970,000 rows, beside the 135,000 that were there.
  for (let day = 1; day <= 22; day++) {
    await query(`insert into ${packetTable} select ${copied.join(', ')} from pattern`, [day]);
  }
  await query('drop table pattern');
  await makeIndexes();
  await query(`vacuum (analyze) ${packetTable}`);
}

const namesFrom = async (question: string): Promise<string[]> =>
  (await query<{ name: string }>(question, [packetTable])).map(({ name }) => name);
