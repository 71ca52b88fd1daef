/** A record's value under a key that people choose, such as a question's label: "constructor" is a label like any other. */
export const own = <V>(record: Readonly<Record<string, V>> | undefined, key: string): V | undefined =>
  record && Object.hasOwn(record, key) ? record[key] : undefined;
