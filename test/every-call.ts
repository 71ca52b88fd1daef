import { vi } from 'vitest';
import { z } from 'zod';
import { offer } from '../src/app/offer.server';
import type { Methods, Publications } from '../src/platform/ddp/contract.server';
import { daysAgo } from '../src/platform/time/spans';
import { useClubs } from './clubs';
import { becoming } from './people';
import { useSettingsOf } from './settings';
import { useStore } from './store';
import { type ServedEndpoint, useEndpoint, type WireClient } from './wire';

/** Calls of whatever a server offers, with arguments that its tables take. */

type Row = Methods[string] | Publications[string];

export const rowsOf = (tables: readonly Record<string, Row>[]): [string, Row][] => tables.flatMap(Object.entries);

/** Serves all that the program offers, about two clubs. */
export function useWholeOffer(): ServedEndpoint {
  // Thousands of calls take minutes on a machine that others keep busy.
  vi.setConfig({ testTimeout: 600_000 });
  const served = useEndpoint({
    ...offer,
    methods: [...offer.methods, becoming],
    // Refusals come so fast that one question after another is more than a page may ask.
    limits: { messagesPerSecond: Number.POSITIVE_INFINITY },
  });
  useStore();
  useSettingsOf({});
  useClubs();
  return served;
}

/** Records, by words that the names of arguments have. */
export type Ids = Record<string, string>;

/** Every way to call the row with these ids and with the caller's own. What isn't an id has one value. */
export function argumentsFor({ args }: Row, own: string, ids: Ids): unknown[][] {
  const valuesOf = valuesFrom(own, ids);
  const ways = Array.isArray(args)
    ? product(args.map((schema) => valuesOf(schema, '')))
    : valuesOf(z.object(args as z.ZodRawShape), '').map((value) => [value]);
  if (ways.length === 0) throw new Error(`Nothing fits ${Object.keys(args)}: the call would go untried`);
  return ways;
}

/** Makes the calls from several pages at the same time, and shows each answer: one alone would mostly wait. */
export async function callAll(
  pages: readonly WireClient[],
  name: string,
  calls: readonly unknown[][],
  look: (answer: Awaited<ReturnType<WireClient['call']>>) => void,
): Promise<void> {
  const left = [...calls];
  const callOn = async (page: WireClient) => {
    for (let given = left.shift(); given; given = left.shift()) look(await page.call(name, ...given));
  };
  await Promise.all(pages.map(callOn));
}

const product = (choices: readonly unknown[][]): unknown[][] =>
  choices.reduce<unknown[][]>((all, some) => all.flatMap((row) => some.map((value) => [...row, value])), [[]]);

/** No list may be endless, so of very many values it holds a few from all over. */
const someOf = (values: readonly unknown[]): unknown[] =>
  values.filter((_, index) => index % Math.ceil(values.length / 100) === 0);

const valuesFrom = (own: string, ids: Ids) =>
  function valuesOf(schema: z.ZodType, name: string): unknown[] {
    if (schema instanceof z.ZodObject) {
      const fields = Object.entries<z.ZodType>(schema.shape);
      return product(fields.map(([field, value]) => valuesOf(value, field))).map((values) =>
        Object.fromEntries(fields.map(([field], index) => [field, values[index]])),
      );
    }
    if (schema instanceof z.ZodArray) return [someOf(valuesOf(schema.element as z.ZodType, name))];
    if (schema instanceof z.ZodOptional || schema instanceof z.ZodNullable) {
      return valuesOf(schema.unwrap() as z.ZodType, name);
    }
    if (schema instanceof z.ZodPipe) return valuesOf(schema.in as z.ZodType, name);
    if (schema instanceof z.ZodEnum) return schema.options.slice(0, 1);
    if (schema instanceof z.ZodLiteral) return [...schema.values];
    if (schema instanceof z.ZodUnion) return valuesOf(schema.options[0] as z.ZodType, name);
    const named = Object.entries(ids).filter(([kind]) => name.toLowerCase().includes(kind));
    const known = new Set((named.length > 0 ? named : Object.entries(ids)).map(([, id]) => id));
    const fitting = (values: readonly unknown[]) => values.filter((value) => schema.safeParse(value).success);
    const isId = named.length > 0 || !schema.safeParse('').success;
    const found = isId ? fitting([...known, own || 'x']) : [];
    if (found.length > 0) return found;
    // Spans hold the last week.
    return fitting(name.startsWith('start') ? [daysAgo(7), ...samples] : samples).slice(0, 1);
  };

const samples = ['x', 1, true, false, new Date(), '5550100199', '09:00', '12/01/2026', [], {}, undefined];
