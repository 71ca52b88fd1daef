/**
 * Columns of numbers and times for `unnest`, in the database's own binary form: a bulk write spends most of its time on
 * reading numbers from text otherwise.
 */
export const numbersOf = (values: readonly (number | null | undefined)[]): Buffer =>
  arrayOf(values, 701, (bytes, at, value) => bytes.writeDoubleBE(value, at));

export const timesOf = (values: readonly (Date | null | undefined)[]): Buffer =>
  arrayOf(values, 1184, (bytes, at, value) => {
    bytes.writeBigInt64BE(BigInt(value.getTime() - start) * 1000n, at);
  });

/** The database counts microseconds from here. */
const start = Date.UTC(2000, 0, 1);

function arrayOf<T>(
  values: readonly (T | null | undefined)[],
  type: number,
  write: (bytes: Buffer, at: number, value: T) => void,
): Buffer {
  const head = 20;
  const bytes = Buffer.allocUnsafe(head + values.length * 12);
  // One dimension, which may hold nulls, with this type of elements, so many of them, counted from 1.
  for (const [index, field] of [1, 1, type, values.length, 1].entries()) bytes.writeInt32BE(field, index * 4);
  let at = head;
  for (const value of values) {
    const isNull = value === null || value === undefined;
    bytes.writeInt32BE(isNull ? -1 : 8, at);
    at += 4;
    if (isNull) continue;
    write(bytes, at, value);
    at += 8;
  }
  return bytes.subarray(0, at);
}
