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
  /** When the packet was measured that was stored last. Only where there was one before it. */
  lastPacketDateStamp?: Date;
  /** How long before that one the packet before it was measured, in milliseconds. */
  dateStampDiff?: number;
}

export async function getRecentTransmittersIdsWithBiometrics(when: AroundNow = {}): Promise<RecentTransmitterRecord[]> {
  const rows = await query<RecentTransmitterRecord & { latest: Date | null; before: Date | null }>(
    `select sent.*, coalesce(stamps[2], (
         select "dateStamp" from ${packetTable} as earlier
         where earlier."transmitterId" = sent."transmitterId" and "storedAt" < $1 and "dateStamp" is not null
         order by "reportTime" desc limit 1)) as before, stamps[1] as latest
     from (
       select "transmitterId", max("storedAt") as "storedAt", min("batteryLife") as "batteryLife",
              max("dateStamp") as "dateStamp",
              array_agg("dateStamp" order by "storedAt" desc, "dateStamp" desc)
                filter (where "dateStamp" is not null) as stamps
       from ${packetTable} as packet
       where "storedAt" between $1 and $2 and "transmitterId" is not null and (
         "playerId" is not null or "senderId" is null or exists (
           select from "calyxaDevices" as device join users on users._id = "senderId"
           where device."transmitterId" = to_jsonb(packet."transmitterId")
             and device.doc -> 'orgId' = users.doc -> 'profile' -> 'orgId'))
       group by 1
     ) as sent order by 1`,
    around(when),
  );
  return rows.map(({ transmitterId, storedAt, batteryLife, dateStamp, latest, before }) => ({
    _id: transmitterId,
    transmitterId,
    storedAt,
    batteryLife,
    dateStamp,
    ...(latest && before && { lastPacketDateStamp: latest, dateStampDiff: latest.getTime() - before.getTime() }),
  }));
}

/** The player's latest packet, in a list. */
export const getPlayerBiometricData = (playerId: string): Promise<PlayerBiometricsDoc[]> =>
  packetsWhere('"playerId" = $1 and "reportTime" is not null order by "reportTime" desc limit 1', [playerId]);
