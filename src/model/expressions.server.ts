/**
 * A piece of SQL over the columns of a table, such as `"avgSpeed"`, or a parameter, such as `$1`. It is always written
 * by the program, never made of what a client sent.
 */
export type Expression = string;

/** A stored column by its name. */
export const column = (name: string): Expression => `"${name.replaceAll('"', '""')}"`;

/** When something was, as a time that knows zones: the date in a field of documents. */
export const dateInDocument = (field: string): Expression =>
  `to_timestamp((doc -> ${literal(field)} ->> '$date')::float8 / 1000)`;

/** A text as it stands in SQL. */
export const literal = (text: string): Expression => `'${text.replaceAll("'", "''")}'`;

/** A number as it stands in SQL, whatever a record holds in its place. */
export const numeral = (value: number): Expression => `'${Number(value)}'::float8`;

/** Conditions inside sums and averages, which both skip what is null. */
export const MongoUtils = {
  /** Leaves zero and negative readings out of an average. */
  averageIfNotZero: (reading: Expression): Expression => `case when ${reading} > 0 then ${reading} end`,

  /** Sums what is above 0, of the rows whose value lies in the range, both bounds included. */
  sumIfInRange: (value: Expression, summed: Expression, low: Expression, high: Expression): Expression =>
    `case when ${value} between ${low} and ${high} and ${summed} > 0 then ${summed} end`,
};
