import { toText } from '../values';
import { isPlain } from './documents';

/** The indexed fields of a collection. Those that hold lists are indexed by each element. */
export interface Indexes {
  index: readonly string[];
  lists: readonly string[];
}

/**
 * What SQL can say of a selector with the indexed columns: conditions that every matching document fulfils, and perhaps
 * others too, since the selector itself decides on what comes back. In the order of `jsonb`, the one that
 * these columns are sorted by, texts come before numbers, then booleans, lists and objects (which dates are).
 */
export class Narrowing {
  readonly values: unknown[] = [];

  constructor(private readonly indexes: Indexes) {}

  /** The conditions as SQL that follows `where`. */
  where(selector: Record<string, unknown>): string {
    return this.conditions(selector).join(' and ') || 'true';
  }

  private conditions(selector: Record<string, unknown>): string[] {
    return Object.entries(selector).flatMap(([field, condition]) => {
      if (field === '$and' && Array.isArray(condition)) return condition.flatMap((part) => this.conditions(part));
      if (field === '$or' && Array.isArray(condition)) return this.either(condition);
      if (field === '_id') return this.idConditions(condition);
      const column = `"${field}"`;
      if (this.indexes.lists.includes(field)) return this.listConditions(column, condition);
      return this.indexes.index.includes(field) ? this.fieldConditions(column, condition) : [];
    });
  }

  /** Narrows only if each of the alternatives does. */
  private either(parts: Record<string, unknown>[]): string[] {
    if (parts.length === 0) return ['false'];
    const before = this.values.length;
    const alternatives = parts.map((part) => this.conditions(part));
    if (alternatives.every((conditions) => conditions.length > 0)) {
      return [`(${alternatives.map((conditions) => `(${conditions.join(' and ')})`).join(' or ')})`];
    }
    this.values.length = before;
    return [];
  }

  private idConditions(condition: unknown): string[] {
    if (typeof condition === 'string') return [`_id = ${this.parameter(condition)}`];
    const list = isPlain(condition) ? condition.$in : undefined;
    if (!Array.isArray(list)) return [];
    return [`_id = any(${this.parameter(list.filter((id) => typeof id === 'string'))}::text[])`];
  }

  private listConditions(column: string, condition: unknown): string[] {
    const wanted = isPlain(condition) ? condition.$in : [condition];
    if (!Array.isArray(wanted) || wanted.length > 100 || !wanted.every(isText)) return [];
    const any = wanted.map((value) => `${column} @> ${this.parameter(toText(value))}::jsonb`);
    return [any.length > 0 ? `(${any.join(' or ')})` : 'false'];
  }

  private fieldConditions(column: string, condition: unknown): string[] {
    if (isText(condition)) return [this.oneOf(column, [condition])];
    if (!isPlain(condition)) return [];
    return Object.entries(condition).flatMap(([operator, value]) => {
      if (operator === '$in' && Array.isArray(value) && value.every(isText)) return [this.oneOf(column, value)];
      const sign = ranges[operator];
      if (!sign) return [];
      // A list matches by any of its elements, and infinity is stored as an object.
      if (value instanceof Date && Number.isFinite(value.getTime())) {
        return [`(${column} ${sign} ${this.parameter(toText(value))}::jsonb or ${isList(column)})`];
      }
      if (typeof value === 'number' && Number.isFinite(value)) {
        return [`(${column} ${sign} ${this.parameter(toText(value))}::jsonb or ${column} > 'true'::jsonb)`];
      }
      return [];
    });
  }

  private oneOf(column: string, values: string[]): string {
    return `(${column} = any(${this.parameter(values.map(toText))}::jsonb[]) or ${isList(column)})`;
  }

  private parameter(value: unknown): string {
    return `$${this.values.push(value)}`;
  }
}

const ranges: Record<string, string | undefined> = { $gt: '>', $gte: '>=', $lt: '<', $lte: '<=' };

const isText = (value: unknown): value is string => typeof value === 'string';

const isList = (column: string) => `(${column} > 'true'::jsonb and ${column} < '{}'::jsonb)`;
