import { query } from '../../platform/store/database.server';
import type { PlayerBiometricsDoc } from './packet';
import { packetsWhere, packetTable } from './packet-table.server';

/** Who sends at the moment, for the screens and jobs that watch transmitters and gateways. */

interface AroundNow {
  minutesAgo?: number;
  /** The clocks of several servers can differ. */
  endingMintuesInFuture?: number;
}

const around = ({ minutesAgo = 5, endingMintuesInFuture = 5 }: AroundNow) => [
  new Date(Date.now() - minutesAgo * 60_000),
  new Date(Date.now() + endingMintuesInFuture * 60_000),
];

type RecentPacket = Pick<
  PlayerBiometricsDoc,
  'transmitterId' | 'reportTime' | 'storedAt' | 'processedAt' | 'batteryLife' | 'dateStamp'
>;

export const getRecentTransmittersWithBiometrics = (when: AroundNow = {}): Promise<RecentPacket[]> =>
  query(
    `select "transmitterId", "reportTime", "storedAt", "processedAt", "batteryLife", "dateStamp"
     from ${packetTable} where "storedAt" between $1 and $2`,
    around(when),
  );

export interface RecentTransmitterRecord {
  _id: string;
  transmitterId: string;
  storedAt: Date;
  /** The lowest one. */
  batteryLife: number | null;
  dateStamp: Date | null;
  /** What brought the packet that was stored last. */
  gatewayName: string | null;
  /** When the packet was measured that was stored last. Only where there was one before it. */
  lastPacketDateStamp?: Date;
  /** How long before that one the packet before it was measured, in milliseconds. */
  dateStampDiff?: number;
}

export async function getRecentTransmittersIdsWithBiometrics(when: AroundNow = {}): Promise<RecentTransmitterRecord[]> {
  const [from = new Date(), to = from] = around(when);
  const sent = new Map<string, SentRecently>();
  // After a training all transmitters send what they have kept, and the database is free for others after each minute of it.
  for (let start = from.getTime(); start < to.getTime(); start += minute) {
    for (const of of await sentWithin(new Date(start), new Date(Math.min(to.getTime(), start + minute)))) {
      const earlier = sent.get(of.transmitterId);
      sent.set(of.transmitterId, earlier ? joined(earlier, of) : of);
    }
  }
  const alone = [...sent.values()].filter(({ stamps }) => stamps.length === 1);
  const before = await lastStampsBefore(
    from,
    alone.map(({ transmitterId }) => transmitterId),
  );
  return [...sent.values()]
    .sort((one, other) => (one.transmitterId < other.transmitterId ? -1 : 1))
    .map(({ stamps: [latest, second], ...of }) => {
      const previous = second ?? before.get(of.transmitterId);
      return {
        _id: of.transmitterId,
        ...of,
        ...(latest &&
          previous && { lastPacketDateStamp: latest, dateStampDiff: latest.getTime() - previous.getTime() }),
      };
    });
}

/** What a transmitter has sent in a while, with when its last two packets were measured. */
interface SentRecently
  extends Pick<RecentTransmitterRecord, 'transmitterId' | 'storedAt' | 'batteryLife' | 'dateStamp' | 'gatewayName'> {
  stamps: Date[];
}

const minute = 60_000;

const joined = (earlier: SentRecently, later: SentRecently): SentRecently => ({
  ...later,
  batteryLife: preferred(earlier.batteryLife, later.batteryLife, (one, other) => one < other),
  dateStamp: preferred(earlier.dateStamp, later.dateStamp, (one, other) => one > other),
  gatewayName: later.gatewayName ?? earlier.gatewayName,
  stamps: [...later.stamps, ...earlier.stamps].slice(0, 2),
});

/** Of two values the better one, or the only one that is known. */
const preferred = <T>(one: T | null, other: T | null, better: (one: T, other: T) => boolean): T | null =>
  one === null || (other !== null && better(other, one)) ? other : one;

/** Without its end. What a stranger's phone says of a transmitter counts for nothing. */
const sentWithin = (from: Date, to: Date): Promise<SentRecently[]> =>
  query(
    `select "transmitterId", max("storedAt") as "storedAt", min("batteryLife") as "batteryLife",
            max("dateStamp") as "dateStamp",
            (array_agg("gatewayName" order by "storedAt" desc) filter (where "gatewayName" is not null))[1] as "gatewayName",
            coalesce((array_agg("dateStamp" order by "storedAt" desc, "dateStamp" desc)
              filter (where "dateStamp" is not null))[1:2], '{}') as stamps
     from ${packetTable} as packet
     where "storedAt" >= $1 and "storedAt" < $2 and "transmitterId" is not null and (
       "playerId" is not null or not exists (
         select from users where users._id = packet."senderId" and not exists (
           select from "calyxaDevices" as device where device."transmitterId" = to_jsonb(packet."transmitterId")
             and device.doc -> 'orgId' = users.doc -> 'profile' -> 'orgId')))
     group by 1`,
    [from, to],
  );

/** By transmitter. */
async function lastStampsBefore(time: Date, transmitterIds: readonly string[]): Promise<Map<string, Date>> {
  const rows = await query<{ id: string; stamp: Date | null }>(
    `select id, (
       select "dateStamp" from ${packetTable}
       where "transmitterId" = id and "storedAt" < $1 and "dateStamp" is not null
       order by "reportTime" desc limit 1) as stamp
     from unnest($2::text[]) as sent (id)`,
    [time, transmitterIds],
  );
  return new Map(rows.flatMap(({ id, stamp }) => (stamp ? [[id, stamp] as const] : [])));
}

/** The player's latest packet, in a list. */
export const getPlayerBiometricData = (playerId: string): Promise<PlayerBiometricsDoc[]> =>
  packetsWhere('"playerId" = $1 and "reportTime" is not null order by "reportTime" desc limit 1', [playerId]);
