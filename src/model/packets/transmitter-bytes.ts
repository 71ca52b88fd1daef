import type { PacketSchemaFieldRecord } from './transmitter-schema';

/** How transmitters write their numbers: little-endian, wherever they stand. */

interface NumberKind {
  width: number;
  get: (view: DataView, offset: number) => number;
  set: (view: DataView, offset: number, value: number) => void;
}

const kinds: Readonly<Partial<Record<string, NumberKind>>> = {
  Uint32Array: {
    width: 4,
    get: (view, at) => view.getUint32(at, true),
    set: (view, at, value) => view.setUint32(at, value, true),
  },
  Int32Array: {
    width: 4,
    get: (view, at) => view.getInt32(at, true),
    set: (view, at, value) => view.setInt32(at, value, true),
  },
  Uint16Array: {
    width: 2,
    get: (view, at) => view.getUint16(at, true),
    set: (view, at, value) => view.setUint16(at, value, true),
  },
  Float32Array: {
    width: 4,
    get: (view, at) => view.getFloat32(at, true),
    set: (view, at, value) => view.setFloat32(at, value, true),
  },
  Float64Array: {
    width: 8,
    get: (view, at) => view.getFloat64(at, true),
    set: (view, at, value) => view.setFloat64(at, value, true),
  },
};

/** Of every other type. */
const byte: NumberKind = {
  width: 1,
  get: (view, at) => view.getUint8(at),
  set: (view, at, value) => view.setUint8(at, value),
};

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

/** The numbers in a read. A field whose place is too short for one, or beyond the end, is missing. */
export function decodeFields(bytes: Uint8Array, schema: readonly PacketSchemaFieldRecord[]): Record<string, number> {
  const view = viewOf(bytes);
  const fields: Record<string, number> = {};
  for (const { key, type, offsetStart, offsetEnd } of schema) {
    const { width, get } = kinds[type] ?? byte;
    if (offsetStart + width <= Math.min(offsetEnd, bytes.length)) fields[key] = get(view, offsetStart);
  }
  return fields;
}

/** The read that says these numbers; what isn't given is 0. */
export function encodeFields(
  fields: Readonly<Record<string, unknown>>,
  schema: readonly PacketSchemaFieldRecord[],
): Uint8Array {
  const bytes = new Uint8Array(Math.max(0, ...schema.map(({ offsetEnd }) => offsetEnd)));
  const view = viewOf(bytes);
  for (const { key, type, offsetStart } of schema)
    (kinds[type] ?? byte).set(view, offsetStart, Number(fields[key]) || 0);
  return bytes;
}

/** Little-endian words of 16 bits, as most characteristics give them. Half a word at the end is none. */
export function wordsOf(bytes: Uint8Array): number[] {
  const view = viewOf(bytes);
  return Array.from({ length: Math.floor(bytes.length / 2) }, (_, index) => view.getUint16(2 * index, true));
}
