import type { ExploreDataRecord } from '../../../model/results/explore-data.server';

const heading =
  'Session,Load,Distance,% Active Time,Total Active Time,Load / Min,Interal Load,Internal Load / Min, External / Internal';

/** Those of one answer, in the order of the heading. */
const columns = [
  'playerLoadGraph',
  'playerDistanceGraph',
  'percentActiveTimeGraph',
  'totalActiveTimeGraph',
  'loadPerMinuteGraph',
  'muscleLoad',
  'muscleLoadPerMinute',
  'externalLoadToInternalLoad',
] as const;

/** A line for each session. What was not measured stays empty. */
export function exportedSeason(season: ExploreDataRecord | undefined): string {
  const labels = season?.playerLoadGraph[0]?.values.map(({ label }) => label) ?? [];
  const lines = labels.map((label, nth) =>
    [quoted(label), ...columns.map((name) => season?.[name]?.[0]?.values[nth]?.value ?? '')].join(','),
  );
  return `${[heading, ...lines].join('\n')}\n`;
}

const quoted = (text: string): string => (/[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text);
