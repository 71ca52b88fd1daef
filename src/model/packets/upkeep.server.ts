import { log } from '../../platform/log.server';
import { query } from '../../platform/store/database.server';
import { prepareToo } from '../../platform/store/store.server';
import { firstTime } from './packet';
import { isJunk, isTimeless, packetTable } from './packet-table.server';

/** What keeps the packets in order. The first two run at every start, before anybody asks for figures. */

/** Removes what transmitters send when they have nothing to say. */
export async function cleanUpJunkPackets(): Promise<void> {
  await query(`delete from ${packetTable} where ${isJunk}`);
}

/** A transmitter that didn't know the time yet gets that of the phone. */
export async function fixBadReportTimesWithProcessedAt(): Promise<void> {
  await query(`update ${packetTable} set "reportTime" = "processedAt" where ${isTimeless} and "processedAt" > $1`, [
    firstTime,
  ]);
}

prepareToo(cleanUpJunkPackets);
prepareToo(fixBadReportTimesWithProcessedAt);

interface Duplicates {
  transmitterId: string;
  /** Without it they are only counted. */
  performDelete?: boolean;
}

/** Two phones can read the same packet of a transmitter: of those with one `dateStamp` the first stays. */
export async function clearDuplicatePacketsForTransmitterId({
  transmitterId,
  performDelete = false,
}: Duplicates): Promise<void> {
  const found = await query<{ clientId: string }>(
    `select "clientId" from (
       select "clientId", row_number() over (partition by "playerId", "dateStamp" order by "storedAt", "clientId") as place
       from ${packetTable} where "transmitterId" = $1 and "dateStamp" is not null
     ) as numbered where place > 1`,
    [transmitterId],
  );
  if (!performDelete) return log.info(`simulating a deletion ${JSON.stringify({ dupCount: found.length })}`);
  await query(`delete from ${packetTable} where "clientId" = any($1::text[])`, [found.map(({ clientId }) => clientId)]);
  log.info(`deleted ${found.length} rows`);
}
