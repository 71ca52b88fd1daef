import { isStorable } from '../../platform/values';
import { firstTime } from './packet';
import { keysOf, putAt, readings, sentOnly, texts, times, valueAt } from './packet-columns';
import type { NewPacket } from './packet-table.server';

/**
 * What comes from outside becomes a packet here, or not. Only the fields of the format count, and of these only what phones
 * and gateways may say: sessions, teams and the time of storing are the server's.
 */
export function packetFrom(sent: unknown): IncomingPacket | undefined {
  if (typeof sent !== 'object' || sent === null) return undefined;
  const packet = {};
  for (const { keys, read } of fields) {
    const value = valueAt(sent, keys) ?? undefined;
    if (value === undefined) continue;
    const taken = read(value);
    if (taken === undefined) return undefined;
    // Numbers that are none are missing readings.
    if (taken !== null) putAt(packet, keys, taken);
  }
  return 'clientId' in packet ? mended(packet as IncomingPacket) : undefined;
}

/** A packet before it is stored. */
export type IncomingPacket = Omit<NewPacket, 'storedAt'>;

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

/** A date, or its ISO text, of the years that the database knows too. */
const time: Reader = (value) => {
  const date = typeof value === 'string' ? new Date(value) : value;
  if (!(date instanceof Date)) return undefined;
  return date.getTime() >= 0 && date.getUTCFullYear() < 10_000 ? date : null;
};

const fields = [
  ...fieldsOf(Object.values(texts), text),
  ...fieldsOf(
    Object.values(times).filter((path) => path !== 'storedAt'),
    time,
  ),
  ...fieldsOf(Object.values(readings), number),
  ...fieldsOf(sentOnly, scalar),
];

function fieldsOf(paths: readonly string[], read: Reader) {
  return paths.map((path) => ({ keys: keysOf(path), read }));
}

/** The same is done at every start for packets that came another way. */
function mended<P extends IncomingPacket>(packet: P): P {
  const { reportTime, processedAt } = packet;
  const isOff = reportTime && reportTime < firstTime && processedAt && processedAt > firstTime;
  return isOff ? { ...packet, reportTime: processedAt } : packet;
}
