import { toCsv } from '../../platform/csv';
import { writeExport } from '../../platform/export-files.server';
import { log } from '../../platform/log.server';
import { BiometricsConversion } from '../biometrics/conversion.server';
import {
  getLiveMetricsAggregation,
  getMainMetricsAggregation,
  getZoneMetricsAggregation,
  type MainMetricsRecord,
  type ZoneMetricsRecord,
} from '../biometrics/main-metrics.server';
import type { AskedPackets, GroupBy } from '../biometrics/selections.server';
import { players } from '../people/records.server';
import { fullNameOf, type PlayerDoc, type TeamDoc } from '../people/roster';
import { idsShownTo, seenPlayers } from '../people/seen.server';
import { namesIn } from './player-rows.server';
import { playerNameOf } from './summaries';

/** What tables of players have in common: rows summed from packets, names, the team's units, and the forms they come in. */

/**
 * As summed for screens, as lines with their columns, as text, or as a file, with which nothing is returned.
 */
export const tableModes = ['aggregation', 'JSON', 'rawData', 'localfile'] as const;

export interface AskedTable {
  teamId: string;
  mode?: (typeof tableModes)[number] | undefined;
  playerId?: string | undefined;
  includePlayerName?: boolean | undefined;
  /** Whether rows as summed for screens have the lists of every packet's value, which are long. */
  graphs?: boolean | undefined;
  /** Whether rows have the ids of their latest packets, for whoever adds what comes next. */
  latest?: boolean | undefined;
}

export type PlayerRow = (ZoneMetricsRecord | MainMetricsRecord) & {
  playerName?: string;
  playerId?: string;
  latestPackets?: string[];
};

/** The rows, and the players whose names were looked up for them. */
interface PlayerRows {
  rows: PlayerRow[];
  playerIds: string[];
  playerDocs: PlayerDoc[];
}

/** A row of its own is only for those who see all players in it. One row for everybody is for everybody. */
export async function playerRows(
  { teamId, includePlayerName = false, mode, graphs = true, latest, ...of }: AskedPackets & AskedTable,
  groupBy: GroupBy,
): Promise<PlayerRows> {
  const withGraphs = mode === 'aggregation' && graphs ? getMainMetricsAggregation : getZoneMetricsAggregation;
  const metricsOf = latest ? getLiveMetricsAggregation : withGraphs;
  const [{ res }, seen] = await Promise.all([metricsOf({ ...of, teamId, groupBy }), seenPlayers({ teamId })]);
  const rows = groupBy
    ? res.filter((row) => row.playerIds.every(seen.has))
    : res.map((row) => ({ ...row, playerIds: idsShownTo(seen, row.playerIds) }));
  if (!includePlayerName) return { rows, playerIds: [], playerDocs: [] };
  const playerIds = [...new Set(rows.flatMap((row) => row.playerIds))].filter(Boolean);
  const playerDocs = await players.find(
    { _id: { $in: playerIds }, teams: teamId },
    { fields: { firstName: 1, lastName: 1, cellPhone: 1 } },
  );
  // Of who has left the team since there is only the name.
  const called = await namesIn(of.teamSessionId ?? '');
  const named = rows.map((row): PlayerRow => {
    const player = playerDocs.find(({ _id }) => row.playerIds.includes(_id));
    if (player) return { ...row, playerName: fullNameOf(player), playerId: player._id };
    const [playerId] = row.playerIds;
    if (!playerId || row.playerIds.length > 1) return row;
    return { ...row, playerName: playerNameOf(called.get(playerId) ?? {}, fullNameOf), playerId };
  });
  return { rows: named, playerIds, playerDocs };
}

/** A part of the key by which the row was summed. */
export const keyOf = ({ _id }: PlayerRow, name: string): string | undefined => {
  const part = typeof _id === 'object' && _id !== null ? _id[name] : undefined;
  return part === undefined || part === null ? undefined : String(part);
};

export const wearerOf = (row: PlayerRow): string | undefined =>
  row.playerId ?? keyOf(row, 'playerId') ?? (row.playerIds.length === 1 ? row.playerIds[0] : undefined);

/** What a table shows of the rows beside its own columns: whatever is plain. */
export const plainFields = (row: PlayerRow | undefined, others: readonly string[]): string[] =>
  Object.entries(row ?? {}).flatMap(([name, value]) =>
    others.includes(name) || (typeof value === 'object' && value !== null) ? [] : name,
  );

const converted = {
  distance: ['totalDistance', ...['One', 'Two', 'Three', 'Four', 'Five'].map((zone) => `distanceZone${zone}`)],
  speed: ['averageSpeed', 'maxSpeed', 'avgMaxSpeed'],
} as const;

/** Distances and speeds as the team reads them. A unit that it hasn't chosen stays that of the store. */
export function inUnitsOf(teamDoc: TeamDoc | undefined, row: PlayerRow): Record<string, unknown> {
  const line: Record<string, unknown> = { ...row };
  for (const metricType of ['distance', 'speed'] as const) {
    for (const name of converted[metricType]) {
      const metricValue = Number(line[name] ?? 0);
      const shown = BiometricsConversion.convertToTeamUnits({ teamDoc, metricType, metricValue });
      if (name in line && shown) line[name] = shown.value;
    }
  }
  return line;
}

/** A table with its columns in order. */
interface Table {
  fields: string[];
  lines: Record<string, unknown>[];
}

export async function asText({ fields, lines }: Table, mode: 'rawData' | 'localfile', file: string) {
  const csv = toCsv([fields, ...lines.map((line) => fields.map((name) => line[name]))]);
  if (mode === 'rawData') return csv;
  await writeExport(file, csv).catch((error) => log.error(`The export ${file} could not be written`, error));
  return undefined;
}
