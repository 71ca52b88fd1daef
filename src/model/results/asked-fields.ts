/** A record with only the fields that somebody asks for, or with all. */
export const asAsked = <T extends object>(record: T, fields: Readonly<Record<string, 0 | 1>> | undefined): T =>
  fields
    ? (Object.fromEntries(Object.entries(record).filter(([name]) => name === '_id' || fields[name])) as T)
    : record;
