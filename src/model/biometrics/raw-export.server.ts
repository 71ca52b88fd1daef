import { toCsv } from '../../platform/csv';
import { callerId } from '../../platform/ddp/caller.server';
import { writeLongExport } from '../../platform/export-files.server';
import { mapInPieces } from '../../platform/pieces.server';
import { SharedPlaces } from '../../platform/shared-places.server';
import type { PlayerBiometricsDoc } from '../packets/packet';
import { allTransmitters, type OrderedPackets, packetsInOrder } from '../packets/packet-reader.server';
import { type PacketSelection, playersIn } from '../packets/packet-selection.server';
import { players, teams } from '../people/records.server';
import { seenPlayers } from '../people/seen.server';
import { idsOfPlayersIn } from '../people/team-players.server';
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

/** Each page is long in memory. A season's file takes long: nobody's page waits for it. */
const exporting = {
  pages: new SharedPlaces('exports', { each: 1, all: 2, waiting: 3 }),
  files: new SharedPlaces('exports', { each: 1, all: 2, waiting: 3 }),
};

/** A page as text, or a file of which nobody gets anything here. */
export const exportTeamBiometricsToCSV = (asked: AskedExport): Promise<CsvExportBatchRecord | undefined> =>
  asked.mode === 'rawData'
    ? exporting.pages.run(`user ${callerId()}`, () => pageOf(asked))
    : exporting.files.run(`user ${callerId()}`, () => writeFile(asked));

interface Found {
  table: PacketTable;
  packets: OrderedPackets;
}

/** As far as the caller sees the players. */
async function packetsOf({ teamId, ...asked }: AskedExport): Promise<Found | undefined> {
  const team = await teams.get(teamId);
  if (!team) return undefined;
  const { teamSessionId } = asked;
  // Who took part in a session may have left the team since.
  const playerIds = await (teamSessionId ? playersIn({ teamId, teamSessionId }) : idsOfPlayersIn(teamId));
  const [roster, seen, zone] = await Promise.all([
    players.find({ _id: { $in: playerIds } }),
    seenPlayers({ teamId }),
    headCoachZone(teamId),
  ]);
  const of: PacketSelection = {
    playerIds: playerIds.filter(seen.has),
    transmitterIds: asked.transmitterId ? [asked.transmitterId] : undefined,
    teamSessionId,
    from: asked.startingFrom,
  };
  return { table: fullTable({ team, roster, zone }), packets: await packetsInOrder(of) };
}

const skipped = ({ startPacket = 0 }: AskedExport): number => Math.max(0, startPacket);
const wanted = ({ numPackets = 0 }: AskedExport): number | undefined => (numPackets > 0 ? numPackets : undefined);

async function pageOf(asked: AskedExport): Promise<CsvExportBatchRecord | undefined> {
  const found = await packetsOf(asked);
  if (!found) return undefined;
  const { table, packets } = found;
  const skip = skipped(asked);
  const lines = skip === 0 ? [headerOf(table)] : [];
  const limit = Math.min(wanted(asked) ?? longestPage, longestPage);
  let packetsInBatch = 0;
  for await (const some of packets.read({ skip, limit })) {
    packetsInBatch += some.length;
    lines.push(...(await linesIn(table, some)));
  }
  return { csv: lines.join('\n'), totalPackets: packets.count, packetsInBatch, startPacket: skip };
}

async function writeFile(asked: AskedExport): Promise<undefined> {
  const found = await packetsOf(asked);
  if (!found) return undefined;
  const session = asked.teamSessionId ? `${asked.teamSessionId} - ` : '';
  const transmitter = asked.transmitterId ? `${asked.transmitterId}-` : '';
  const pages = found.packets.read({ skip: skipped(asked), limit: wanted(asked) });
  await writeLongExport(
    `${session}${transmitter}${asked.teamId}-biometrics.csv`,
    linesOf(pages, () => found.table),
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
