import { groupBy } from '../../platform/group-by';
import { isStorable } from '../../platform/values';
import { firstTime } from './packet';
import { keysOf, readings, sentOnly, texts, times } from './packet-columns';
import type { NewPacket } from './packet-table.server';

/**
 * What comes from outside becomes a packet here, or not. Only the fields of the format count, and of these only what phones
 * and gateways may say: sessions, teams and the time of storing are the server's.
 */
export function packetFrom(sent: unknown): IncomingPacket | undefined {
  const packet = packetIn(sent) as IncomingPacket | null | undefined;
  return packet?.clientId ? mended(packet) : undefined;
}

/** A packet before it is stored. */
export type IncomingPacket = Omit<NewPacket, 'storedAt' | 'senderId'>;

/** Gives the value, `null` for none, and nothing for what can't stand in this place. */
type Reader = (value: unknown) => unknown;

/** Beyond this no sensor measures, and sums would overflow. */
const highest = 1e12;

const number: Reader = (value) => {
  if (typeof value !== 'number') return undefined;
  if (!Number.isFinite(value)) return null;
  return Math.abs(value) <= highest ? value : undefined;
};

const text: Reader = (value) => {
  if (typeof value !== 'string' || value.length > 200 || !isStorable(value)) return undefined;
  return value || null;
};

const scalar: Reader = (value) => {
  if (typeof value === 'boolean') return value;
  return typeof value === 'string' ? text(value) : number(value);
};

/** A date, or its ISO text, of the years that all calendars write with four digits. */
const time: Reader = (value) => {
  const date = typeof value === 'string' ? new Date(value) : value;
  if (!(date instanceof Date)) return undefined;
  return date.getTime() >= 0 && date.getUTCFullYear() < 9999 ? date : null;
};

interface Field {
  keys: readonly string[];
  read: Reader;
}

const fieldsOf = (paths: readonly string[], read: Reader): Field[] =>
  paths.map((path) => ({ keys: keysOf(path), read }));

/** Reads a record that may have these fields, and none without any of them. Packets come by the second: each group is visited once. */
function recordOf(fields: readonly Field[]): Reader {
  const parts = [...groupBy(fields, ({ keys: [first = ''] }) => first)].map(([key, within]) => {
    const inner = within.map(({ keys, read }) => ({ keys: keys.slice(1), read }));
    return { key, read: inner.find(({ keys }) => keys.length === 0)?.read ?? recordOf(inner) };
  });
  return (value) => {
    if (typeof value !== 'object' || value === null) return null;
    let record: Record<string, unknown> | null = null;
    for (const { key, read } of parts) {
      const sent = (value as Record<string, unknown>)[key] ?? undefined;
      if (sent === undefined) continue;
      const taken = read(sent);
      if (taken === undefined) return undefined;
      // Numbers that are none are missing readings.
      if (taken === null) continue;
      record ??= {};
      record[key] = taken;
    }
    return record;
  };
}

const packetIn = recordOf([
  ...fieldsOf(Object.values(texts), text),
  ...fieldsOf(
    Object.values(times).filter((path) => path !== 'storedAt'),
    time,
  ),
  ...fieldsOf(Object.values(readings), number),
  ...fieldsOf(sentOnly, scalar),
]);

/** The same is done at every start for packets that came another way. */
function mended<P extends IncomingPacket>(packet: P): P {
  const { reportTime, processedAt } = packet;
  const isOff = reportTime && reportTime < firstTime && processedAt && processedAt > firstTime;
  return isOff ? { ...packet, reportTime: processedAt } : packet;
}
