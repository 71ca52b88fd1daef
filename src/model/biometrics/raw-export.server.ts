import { toCsv } from '../../platform/csv';
import { writeLongExport } from '../../platform/export-files.server';
import { mapInPieces } from '../../platform/pieces.server';
import { Places } from '../../platform/places.server';
import type { PlayerBiometricsDoc } from '../packets/packet';
import { allTransmitters, packetsInOrder } from '../packets/packet-reader.server';
import type { PacketSelection } from '../packets/packet-selection.server';
import { players, teams } from '../people/records.server';
import { seenPlayers } from '../people/seen.server';
import type { Zone } from '../people/time-utils';
import { TimeUtils } from '../people/time-utils.server';
import { headCoachZone } from '../people/zones.server';
import { fullTable, headerOf, type PacketTable, shortTable } from './export-columns.server';
import type { CsvExportBatchRecord } from './export-pages';

/** Packets as tables, one row each, for whoever wants to look into them with tools of their own. */

interface AskedExport {
  teamId: string;
  mode?: 'localfile' | 'rawData' | undefined;
  teamSessionId?: string | undefined;
  transmitterId?: string | undefined;
  startingFrom?: Date | undefined;
  numPackets?: number | undefined;
  startPacket?: number | undefined;
}

/** Nobody can take in more than this as one answer: who wants more asks for the next page. */
const longestPage = 20_000;

/** Each page is long in memory, and whoever comes first has it soonest. */
const exporting = new Places(2);

export const exportTeamBiometricsToCSV = (asked: AskedExport): Promise<CsvExportBatchRecord | undefined> =>
  exporting.run(() => exportOf(asked));

async function exportOf({
  teamId,
  mode = 'localfile',
  teamSessionId,
  transmitterId,
  startingFrom,
  numPackets = 0,
  startPacket = 0,
}: AskedExport): Promise<CsvExportBatchRecord | undefined> {
  const team = await teams.get(teamId);
  if (!team) return undefined;
  const [roster, seen, zone] = await Promise.all([
    players.find({ teams: teamId }),
    seenPlayers({ teamId }),
    headCoachZone(teamId),
  ]);
  const table = fullTable({ team, roster, zone });
  const of: PacketSelection = {
    playerIds: roster.map(({ _id }) => _id).filter(seen.has),
    transmitterIds: transmitterId ? [transmitterId] : undefined,
    teamSessionId,
    from: startingFrom,
  };
  const skip = Math.max(0, startPacket);
  const limit = numPackets > 0 ? numPackets : undefined;

  const packets = await packetsInOrder(of);
  if (mode === 'rawData') {
    const lines = skip === 0 ? [headerOf(table)] : [];
    const longest = Math.min(limit ?? longestPage, longestPage);
    let packetsInBatch = 0;
    for await (const some of packets.read({ skip, limit: longest })) {
      packetsInBatch += some.length;
      lines.push(...(await linesIn(table, some)));
    }
    return { csv: lines.join('\n'), totalPackets: packets.count, packetsInBatch, startPacket: skip };
  }
  const session = teamSessionId ? `${teamSessionId} - ` : '';
  const transmitter = transmitterId ? `${transmitterId}-` : '';
  await writeLongExport(
    `${session}${transmitter}${teamId}-biometrics.csv`,
    linesOf(packets.read({ skip, limit }), () => table),
  );
  return undefined;
}

interface AskedShortExport {
  playerId?: string;
  transmitterId?: string;
  transmitterIds?: readonly string[];
}

/** The few figures of packets that tell how a transmitter works; without any argument those of all transmitters. */
export async function exportBiometricsToCSV({
  playerId,
  transmitterId,
  transmitterIds,
}: AskedShortExport): Promise<void> {
  const sent = transmitterId ? [transmitterId] : (transmitterIds ?? (await allTransmitters()));
  const packets = await packetsInOrder(playerId ? { playerIds: [playerId] } : { transmitterIds: sent });
  await writeLongExport(
    'biometricsCSVExport.csv',
    linesOf(packets.read(), async (first) => shortTable(await zoneOfWearer(first))),
  );
}

/** The table may depend on the first packet. */
async function* linesOf(
  pages: AsyncIterable<PlayerBiometricsDoc[]>,
  tableFor: (first: PlayerBiometricsDoc) => PacketTable | Promise<PacketTable>,
): AsyncGenerator<string> {
  let table: PacketTable | undefined;
  for await (const packets of pages) {
    const [first] = packets;
    if (!first) continue;
    if (!table) {
      table = await tableFor(first);
      yield headerOf(table);
    }
    yield (await linesIn(table, packets)).join('\n');
  }
}

const linesIn = (table: PacketTable, packets: readonly PlayerBiometricsDoc[]): Promise<string[]> =>
  mapInPieces(packets, (packet) => toCsv([table.rowOf(packet)]));

async function zoneOfWearer({ playerId, transmitterId }: PlayerBiometricsDoc): Promise<Zone> {
  const wearer = playerId ? await players.get(playerId) : await players.findOne({ transmitterId });
  return wearer && TimeUtils.getTimezone({ coachId: wearer.coach });
}
