import { toCsv } from '../../platform/csv';
import { callerId } from '../../platform/ddp/caller.server';
import { Failure } from '../../platform/failure';
import { query } from '../../platform/store/database.server';
import { isPlain } from '../../platform/store/documents';
import { fromText } from '../../platform/values';
import { administrator } from '../roster/access.server';
import { type RawDataDoc, rawData, recordings } from './records.server';

/**
 * Raw readings of the older sensor modules. Each belongs to whoever sent it; administrators have them all. They come by the
 * thousand and nobody watches them, so they are read and removed in SQL.
 */

/** Characters of a file that a page takes in one answer. */
const longestFile = 32_000_000;
const page = 2000;

interface Selection {
  /** Whose; `null` for everybody's. */
  userId: string | null;
  from?: Date | undefined;
  to?: Date | undefined;
}

const ownSelection = async (): Promise<Selection> => ({ userId: (await administrator()) ? null : callerId() });

export async function storeRawData(data: unknown): Promise<void> {
  const userId = callerId();
  if (userId) await rawData.insert({ userId, storedAt: new Date(), data });
}

export async function exportData(): Promise<{ csv: string }> {
  return { csv: await fileOf(await ownSelection()) };
}

/** What its owner's modules said while the recording ran. */
export async function exportRecordingData(recordingId: string): Promise<{ csv: string } | undefined> {
  const recording = await recordings.get(recordingId);
  if (!recording) return undefined;
  const { userId, startTime: from, endTime: to } = recording;
  return { csv: await fileOf({ userId, from, to }) };
}

export async function deleteAll(): Promise<void> {
  const { userId } = await ownSelection();
  await query(`delete from rawdata where $1::text is null or "userId" = to_jsonb($1::text)`, [userId]);
}

async function fileOf(selection: Selection): Promise<string> {
  const rows: Row[] = [];
  let words = 0;
  let length = 0;
  for await (const readings of readingsOf(selection)) {
    for (const row of readings.map(rowOf)) {
      rows.push(row);
      words = Math.max(words, row.words.length);
      length += 60 + 6 * row.words.length;
    }
    if (length > longestFile) throw new Failure(413, 'These are too many readings for one file');
  }
  const header = ['time', 'service', 'characteristic', 'device', 'pair', ...Array.from({ length: words }, wordName)];
  return toCsv([header, ...rows.map(({ source, words: all }) => [...source, ...padded(all, words)])]);
}

const wordName = (_: unknown, index: number) => `word${index}`;
const padded = (words: readonly number[], length: number) => Array.from({ length }, (_, index) => words[index]);

async function* readingsOf({ userId, from, to }: Selection): AsyncGenerator<RawDataDoc[]> {
  for (let last = '0'; ; ) {
    const rows = await query<{ place: string; doc: string }>(
      `select place::text, doc from rawdata where ($1::text is null or "userId" = to_jsonb($1::text)) and place > $2
       order by place limit ${page}`,
      [userId, last],
    );
    const readings = rows.map(({ doc }) => fromText(doc) as RawDataDoc);
    yield readings.filter(({ storedAt }) => (!from || storedAt >= from) && (!to || storedAt <= to));
    if (rows.length < page) return;
    last = rows.at(-1)?.place ?? last;
  }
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
