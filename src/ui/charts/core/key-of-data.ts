const keys = new WeakMap<object, number>();
let count = 0;

/** A key for charts that keep what they were first given: with another answer of the server they are drawn anew. */
export function keyOfData(data: object): number {
  const key = keys.get(data) ?? ++count;
  keys.set(data, key);
  return key;
}
