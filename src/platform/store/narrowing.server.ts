import { isStorable, toText } from '../values';
import { isPlain } from './documents';

/** The indexed fields of a collection. Those that hold lists are indexed by each element. */
interface Indexes {
  index: readonly string[];
  lists: readonly string[];
}

/**
 * What SQL can say of a selector: conditions that every matching document fulfils, and perhaps others too, since the
 * selector itself decides on what comes back. In the order of `jsonb`, the one that indexed columns are sorted by, texts
 * come before numbers, then booleans, lists and objects (which dates are).
 */
export class Narrowing {
  readonly values: unknown[] = [];
  /** The conditions as SQL that follows `where`. */
  readonly where: string;
  /** Whether the matching documents are the only ones that fulfil them, but for those with a list in a `listed` column. */
  exactBesideLists = true;
  /** Indexed columns that are asked for dates or for nothing. In a list each element would count. */
  readonly listed = new Set<string>();

  constructor(
    private readonly indexes: Indexes,
    selector: object,
  ) {
    this.where = this.conditions(selector).join(' and ') || 'true';
  }

  /** Whether there are no others at all, so that SQL can count and cut. */
  get exact(): boolean {
    return this.exactBesideLists && this.listed.size === 0;
  }

  /** A value that travels beside the SQL. */
  parameter(value: unknown): string {
    return `$${this.values.push(value)}`;
  }

  private conditions(selector: object): string[] {
    return Object.entries(selector).flatMap(([field, condition]) => {
      if (field === '$and' && Array.isArray(condition)) return condition.flatMap((part) => this.conditions(part));
      if (field === '$or' && Array.isArray(condition)) return this.either(condition);
      if (/[.$]/.test(field)) return this.unsaid();
      const isQuestion = isPlain(condition) && Object.keys(condition).some((key) => key.startsWith('$'));
      const questions = isQuestion ? Object.entries(condition) : [['$eq', condition] as const];
      return questions.flatMap(([operator, value]) => this.question(field, operator, value));
    });
  }

  /** Narrows only if each of the alternatives does. */
  private either(parts: object[]): string[] {
    if (parts.length === 0) return ['false'];
    const before = this.values.length;
    const alternatives = parts.map((part) => this.conditions(part));
    if (alternatives.every((conditions) => conditions.length > 0)) {
      return [`(${alternatives.map((conditions) => `(${conditions.join(' and ')})`).join(' or ')})`];
    }
    this.values.length = before;
    return this.unsaid();
  }

  /** Leaves it to the selector. */
  private unsaid(): string[] {
    this.exactBesideLists = false;
    return [];
  }

  private question(field: string, operator: string, value: unknown): string[] {
    const wanted = operator === '$eq' ? [value] : operator === '$in' && Array.isArray(value) ? value : undefined;
    if (wanted?.every(field === '_id' ? isNoPattern : isSimple)) return this.oneOf(field, wanted.filter(isStorable));
    if (!this.indexes.index.includes(field)) return this.unsaid();
    const column = `"${field}"`;
    const sign = ranges[operator];
    if (sign) return this.range(column, sign, value);
    if (value !== null || (operator !== '$eq' && operator !== '$ne')) return this.unsaid();
    this.listed.add(column);
    return [`(coalesce(${column}, 'null') ${operator === '$eq' ? '=' : '<>'} 'null' or ${isList(column)})`];
  }

  /** The field holds one of the values, on its own or in a list. */
  private oneOf(field: string, wanted: unknown[]): string[] {
    if (field === '_id') return [`_id = any(${this.parameter(wanted.filter(isText))}::text[])`];
    const column = `"${field}"`;
    if (this.indexes.lists.includes(field)) return [`${column} @> any(${this.texts(wanted)})`];
    if (this.indexes.index.includes(field)) {
      const any = `any(${this.texts(wanted)})`;
      return [`(${column} = ${any} or ${isList(column)} and ${column} @> ${any})`];
    }
    // Without an index each value costs another look at the document.
    if (wanted.length > 10) return this.unsaid();
    return [`doc @> any(${this.texts(wanted.flatMap((value) => [{ [field]: value }, { [field]: [value] }]))})`];
  }

  private texts(values: unknown[]): string {
    return `${this.parameter(values.map(toText))}::jsonb[]`;
  }

  private range(column: string, sign: string, limit: unknown): string[] {
    if (limit instanceof Date && Number.isFinite(limit.getTime())) {
      this.listed.add(column);
      const isDate = sign.startsWith('<') ? `${column} > ${beforeDates}` : `${column} < ${afterDates}`;
      return [`(${column} ${sign} ${this.parameter(toText(limit))}::jsonb and ${isDate} or ${isList(column)})`];
    }
    this.exactBesideLists = false;
    // A list matches by any of its elements, and infinity is stored as an object.
    if (typeof limit === 'number' && Number.isFinite(limit)) {
      return [`(${column} ${sign} ${this.parameter(toText(limit))}::jsonb or ${column} > 'true'::jsonb)`];
    }
    return [];
  }
}

const ranges: Record<string, string | undefined> = { $gt: '>', $gte: '>=', $lt: '<', $lte: '<=' };

const isText = (value: unknown): value is string => typeof value === 'string';

/** Values that are equal in SQL exactly when they are equal here. */
const isSimple = (value: unknown) => isText(value) || typeof value === 'boolean' || Number.isFinite(value);

/** An id is always a text, so nothing else finds one, except a pattern. */
const isNoPattern = (value: unknown) => !(value instanceof RegExp);

/** Between these are the dates, and nothing else. */
const [beforeDates, afterDates] = [`'{"$date":null}'`, `'{"$date":false}'`];

/** Whether a column holds something that is neither a date nor nothing. */
export const isOther = (column: string) =>
  `(${column} <> 'null' and not (${column} > ${beforeDates} and ${column} < ${afterDates}))`;

export const isList = (column: string) => `(${column} > 'true'::jsonb and ${column} < '{}'::jsonb)`;
