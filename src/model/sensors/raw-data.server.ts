import { toCsv } from '../../platform/csv';
import { callerId } from '../../platform/ddp/caller.server';
import { Failure } from '../../platform/failure';
import { mapInPieces } from '../../platform/pieces.server';
import { SharedPlaces } from '../../platform/shared-places.server';
import { query } from '../../platform/store/database.server';
import { isPlain } from '../../platform/store/documents';
import { toText } from '../../platform/values';
import { administrator } from '../people/access.server';
import { type RawDataDoc, rawData, recordings } from './records.server';

/**
 * Raw readings of the older sensor modules. Each belongs to whoever sent it; administrators have them all. They come by the
 * thousand and nobody watches them, so they are read and removed in SQL.
 */

/** Characters of a file that a page takes in one answer. */
const longestFile = 32_000_000;

/** A file is long in memory until it is whole. */
const exporting = new SharedPlaces('exports', { each: 1, all: 2, waiting: 3 });

interface Selection {
  /** Whose; `null` for everybody's. */
  userId: string | null;
  from?: Date | undefined;
  to?: Date | undefined;
}

const ownSelection = async (): Promise<Selection> => ({ userId: (await administrator()) ? null : callerId() });

/** Bytes that are kept for a user, some hours of readings, and after how many new ones that is looked at again. */
const room = { forUser: 100_000_000, between: 4_000_000 };
/** What a reading takes beside what it says. */
const overhead = 500;
/** Bytes of each user since then. Of whom nothing is known here may have everything full. */
const unchecked = new Map<string, number>();

export async function storeRawData(data: unknown): Promise<void> {
  const userId = callerId();
  if (!userId) return;
  await rawData.insert({ userId, storedAt: new Date(), data });
  const more = (unchecked.get(userId) ?? room.between) + toText(data ?? null).length + overhead;
  unchecked.set(userId, more % room.between);
  if (more >= room.between) await removeOldest(userId, room.forUser);
}

/** Leaves the newest readings of the user, as many as have room. */
export async function removeOldest(userId: string, bytes: number): Promise<void> {
  await query(
    `delete from rawdata where "userId" = to_jsonb($1::text) and place <= (
       select max(place) from (
         select place, sum(pg_column_size(doc) + ${overhead}) over (order by place desc) as held
         from rawdata where "userId" = to_jsonb($1::text)) as newest
       where held > $2)`,
    [userId, bytes],
  );
}

export async function exportData(): Promise<{ csv: string }> {
  const selection = await ownSelection();
  return { csv: await exported(selection) };
}

/** What its owner's modules said while the recording ran. */
export async function exportRecordingData(recordingId: string): Promise<{ csv: string } | undefined> {
  const recording = await recordings.get(recordingId);
  if (!recording) return undefined;
  const { userId, startTime: from, endTime: to } = recording;
  return { csv: await exported({ userId, from, to }) };
}

export async function deleteAll(): Promise<void> {
  const { userId } = await ownSelection();
  await query(`delete from rawdata where $1::text is null or "userId" = to_jsonb($1::text)`, [userId]);
}

const columns = ['time', 'service', 'characteristic', 'device', 'pair'];

const exported = (selection: Selection): Promise<string> =>
  exporting.run(`user ${callerId()}`, () => fileOf(selection));

async function fileOf(selection: Selection): Promise<string> {
  const { userId } = selection;
  const lines: { text: string; words: number }[] = [];
  let length = 0;
  for await (const readings of rawData.parts(userId ? { userId } : {})) {
    for (const line of await mapInPieces(readings, (reading) => lineOf(reading, selection))) {
      if (line) lines.push(line);
      length += line?.text.length ?? 0;
    }
    if (length > longestFile) throw new Failure(413, 'These are too many readings for one file');
  }
  const most = lines.reduce((longest, { words }) => Math.max(longest, words), 0);
  const header = toCsv([[...columns, ...Array.from({ length: most }, (_, index) => `word${index}`)]]);
  return [header, ...(await mapInPieces(lines, ({ text, words }) => text + ','.repeat(most - words)))].join('\n');
}

/** Nothing for what came at another time. */
function lineOf(reading: RawDataDoc, { from, to }: Selection): { text: string; words: number } | undefined {
  const { storedAt } = reading;
  if ((from && storedAt < from) || (to && storedAt > to)) return undefined;
  const { source, words } = rowOf(reading);
  return { text: toCsv([[...source, ...words]]), words: words.length };
}

interface Row {
  source: (string | undefined)[];
  words: number[];
}

/** Of a reading with the time when it was taken. Other things that somebody stored have a time and nothing else. */
function rowOf({ storedAt, data: sent }: RawDataDoc): Row {
  const { data, ts } = fieldsOf(sent);
  const reading = fieldsOf(data);
  const texts = [
    reading.service ?? reading.serviceUUID,
    reading.char ?? reading.characteristic ?? reading.characteristicUUID,
    reading.deviceId ?? reading.address,
    reading.gpId,
  ];
  const time = ts instanceof Date ? ts : storedAt;
  const { sensorData } = reading;
  return {
    source: [time.toISOString(), ...texts.map((text) => (typeof text === 'string' ? text : undefined))],
    words: Array.isArray(sensorData) ? sensorData.slice(0, 200).map(Number) : [],
  };
}

const fieldsOf = (value: unknown): Record<string, unknown> => (isPlain(value) ? value : {});
