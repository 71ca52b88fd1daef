import { z } from 'zod';
import { Failure } from '../failure';
import type { LiveQuery } from '../store/live.server';
import type { FeedSelection } from './feed.server';

/** What a row says of its arguments: the fields of one argument object, or a list of positional ones. */
type Shape = z.ZodRawShape | readonly z.ZodType[];

type ArgumentsOf<S> = S extends readonly z.ZodType[]
  ? { -readonly [I in keyof S]: z.output<S[I]> }
  : S extends z.ZodRawShape
    ? [z.output<z.ZodObject<S>>]
    : never;

/** The same as the caller writes them, who may leave out what is optional. */
export type ParametersOf<S> = S extends readonly z.ZodType[]
  ? OptionalTail<{ -readonly [I in keyof S]: z.input<S[I]> }>
  : S extends z.ZodRawShape
    ? Partial<z.input<z.ZodObject<S>>> extends z.input<z.ZodObject<S>>
      ? [z.input<z.ZodObject<S>>?]
      : [z.input<z.ZodObject<S>>]
    : never;

type OptionalTail<A extends unknown[]> = A extends [...infer Head, infer Last]
  ? undefined extends Last
    ? [...OptionalTail<Head>, Last?]
    : A
  : A;

interface Row<S> {
  args: S;
  /** Who may. A refused call returns `undefined` and changes nothing. */
  may: (...args: ArgumentsOf<S>) => boolean | Promise<boolean>;
}

/**
 * `true` where running it twice does no harm. What is `'unless answered'` would return or do something else the second time,
 * as when it deletes, or takes back what somebody else has changed since: it runs again only where the server doesn't know
 * how the first time ended.
 */
type Again = true | 'unless answered';

interface Method<S, R> extends Row<S> {
  run: (...args: ArgumentsOf<S>) => R;
  /** Lets the client's next call begin as soon as this one has: before it ends. */
  unblock?: true;
  /** Whether a client may send it again after the link broke. */
  again?: Again;
  /** Changes nothing and may take long: it stops when its client has gone. */
  onlyReads?: true;
}

export type Published = LiveQuery | FeedSelection;

interface Publication<S> extends Row<S> {
  /**
   * What the subscriber gets, kept up to date. It runs again when a document changes that it, or `may`, has read.
   */
  run: (...args: ArgumentsOf<S>) => Answer | Promise<Answer>;
}

type Answer = Published[] | Published | undefined;
export type PublicationAnswer = ReturnType<Publication<[]>['run']>;

/** The table of what clients may call: a method without a row does not exist. */
export function methods<const S extends Record<string, Shape>, R extends Record<keyof S, unknown>>(
  rows: {
    [K in keyof S & keyof R]: Method<S[K], R[K]>;
  },
): { [K in keyof S & keyof R]: Method<S[K], R[K]> } {
  return rows;
}

export function publications<const S extends Record<string, Shape>>(
  rows: { [K in keyof S]: Publication<S[K]> },
): {
  [K in keyof S]: Publication<S[K]>;
} {
  return rows;
}

/** A row of whatever arguments, as the server takes it. */
interface AnyRow<R> {
  args: Shape;
  may: (...args: never) => boolean | Promise<boolean>;
  run: (...args: never) => R;
  unblock?: true;
  again?: Again;
  onlyReads?: true;
}

export type Methods = Record<string, AnyRow<unknown>>;
export type Publications = Record<string, AnyRow<PublicationAnswer>>;

/** A row ready for calls from the wire. */
export interface Callable<R> {
  /** For the log. */
  name: string;
  check: (params: readonly unknown[]) => unknown[];
  may: (...args: unknown[]) => boolean | Promise<boolean>;
  run: (...args: unknown[]) => R;
  unblock?: true;
  again?: Again;
  onlyReads?: true;
}

/** From here on only `check` knows the row's types: nothing else calls `may` and `run` than with what it returns. */
export function callable<R>(row: AnyRow<R>, name: string): Callable<R> {
  return { ...(row as unknown as Callable<R>), name, check: argumentCheck(row) };
}

/** The check of what came over the wire, made once a row. What follows it never checks again. */
function argumentCheck({ args: shape }: { args: Shape }): (params: readonly unknown[]) => unknown[] {
  const parts = isList(shape) ? shape : [z.object(shape).prefault({})];
  const schema = z.tuple(parts as [z.ZodType]);
  return (params) => {
    // What the caller left out is absent, and surplus arguments don't count.
    const checked = schema.safeParse(parts.map((_, index) => params[index]));
    if (!checked.success) throw new Failure(400, 'Invalid arguments');
    return checked.data;
  };
}

const isList = (shape: Shape): shape is readonly z.ZodType[] => Array.isArray(shape);
