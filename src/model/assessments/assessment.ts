import type { Doc } from '../../platform/store/documents';
import { instantOf } from '../../platform/time/zones';
import { ZoneTimes } from '../people/time-utils';
import type { EmgChannelsRecord } from '../sensors/sensors';

/**
 * An assessment is what a coach recorded of a player's muscles. It is a file on the phone that recorded it, and a copy on the
 * server. Both have the same table and the same name, so that each knows the other's.
 */

/** What identifies an assessment, and the name that the coach gave it. */
export interface AssessmentName {
  /** When it was saved, in milliseconds. */
  date: number;
  playerId: string;
  transmitterId: string;
  customName: string;
}

/** The server's copy, without its table. */
export interface AssessmentDoc extends Doc {
  playerId: string;
  transmitterId: string;
  savedAt: number;
  /** The coach's name for it. */
  fileName: string;
}

export interface StoredAssessmentRecord extends AssessmentDoc {
  fileContents: string;
}

/** The muscles at one moment, in milliseconds. */
export type EmgSampleRecord = EmgChannelsRecord & { date: number; ts: number; total: number };

export const unnamed = 'no-name';

/** A dot ends the name in a file's, a slash would lead to another folder, and some phones take neither nor a line break. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is taken out
export const cleanName = (name: string): string => name.replace(/[/\\.\u0000-\u001F\u007F]/g, '-');

export const fileNameOf = ({ date, playerId, transmitterId, customName }: AssessmentName): string =>
  [date, playerId, cleanName(transmitterId), 'assessment', cleanName(customName), 'csv'].join('.');

/** What a file's name tells; `undefined` for a file that is no assessment. */
export function nameIn(fileName: string): AssessmentName | undefined {
  const [date = '', playerId, transmitterId, kind, customName] = fileName.split('.');
  if (!/^\d{1,15}$/.test(date) || !playerId || !transmitterId || kind !== 'assessment' || !customName) return undefined;
  return { date: Number(date), playerId, transmitterId, customName };
}

/** The channels that tell how hard each muscle works. */
export const strengths = ['quad_left', 'quad_right', 'ham_left', 'ham_right', 'glute_left', 'glute_right'] as const;
const frequencies = [
  'quad_frequency_left',
  'quad_frequency_right',
  'hamstring_frequency_left',
  'hamstring_frequency_right',
  'glute_frequency_left',
  'glute_frequency_right',
] as const;

const header =
  'Time,Left Quad,Right Quad,Left Hamstring,Right Hamstring,Left Glute,Right Glute,Total,Left Quad Freq,Right Quad Freq,' +
  'Left Hamstring Freq,Right Hamstring Freq,Left Glute Freq,Right Glute Freq';

/** What stands before the table where it is sent or written as an address. */
export const dataPrefix = 'data:text/csv;charset=utf-8,';

const totalOf = (sample: EmgChannelsRecord) => strengths.reduce((sum, channel) => sum + sample[channel], 0);

/** The samples as a table, with the times that clocks in the zone showed. */
export function tableOf(samples: readonly (EmgChannelsRecord & { ts: number })[], zone: string): string {
  const line = (sample: EmgChannelsRecord & { ts: number }) =>
    [
      ZoneTimes.timeStampForCSVExportWithTz({ tz: zone, dateObj: sample.ts }),
      ...strengths.map((channel) => sample[channel]),
      totalOf(sample),
      ...frequencies.map((channel) => sample[channel]),
      '',
    ].join(',');
  return [header, ...samples.map(line)].join('\n');
}

/** The way back, of a table with or without what stands before it. */
export function samplesIn(table: string, zone: string): EmgSampleRecord[] {
  const lines = table.split('\n').slice(1);
  return lines.map((line) => {
    const [time = '', ...cells] = line.split(',');
    const [values, total, rates] = [cells.slice(0, 6), cells[6], cells.slice(7, 13)];
    const ts = momentOf(time, zone);
    const channels = [...strengths, ...frequencies].map((channel, index) => [
      channel,
      Number.parseInt([...values, ...rates][index] ?? '', 10),
    ]);
    return {
      date: ts,
      ts,
      total: Number.parseInt(total ?? '', 10),
      ...(Object.fromEntries(channels) as EmgChannelsRecord),
    };
  });
}

/** Of a text such as "2026-03-08 01:59:59.250 PM". */
function momentOf(text: string, zone: string): number {
  const [, day, hours, rest, half] = /^(\d{4}-\d\d-\d\d) (\d\d):(\d\d:\d\d\.\d{3}) ([AP])M$/.exec(text) ?? [];
  if (!day) return Number.NaN;
  const hour = (Number(hours) % 12) + (half === 'P' ? 12 : 0);
  return instantOf(day, `${String(hour).padStart(2, '0')}:${rest}`, zone).getTime();
}

const row = /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.\d{3} [AP]M,(?:-?\d+(?:\.\d+)?,){13}$/;

/** Whether a text is such a table and nothing else. */
export function isTable(text: string): boolean {
  const [first, ...rows] = text.split('\n');
  return first === header && rows.length > 0 && rows.every((line) => row.test(line));
}
