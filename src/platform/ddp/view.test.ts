/*
 * Checks `View` against a plain model of what it should send. `useView` applies each message to
 * `got`, as a client would, and `ask` makes live queries that read the shared map `stored`. The
 * first test takes random steps that hold and release overlapping queries or change documents, and
 * compares `got` with a union computed afresh from `stored`. The second bounds the processor time
 * for many queries over the same documents.
 */
import { setImmediate } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Dice } from '../dice';
import { publish } from '../store/changes.server';
import { arrange, type Doc, type FindOptions, matcher, type Selector } from '../store/documents';
import { type Observed, observedQuery } from '../store/live.server';
import { fromText } from '../values';
import type { DocumentMessage } from './messages';
import { View } from './view.server';

interface Ball extends Doc {
  size: number;
  color?: string;
}

/** The documents as one client gets them. */
function useView(stored: Map<string, Ball>) {
  const got = new Map<string, object>();
  const view = new View({
    send: (text) => {
      const message = fromText(text) as DocumentMessage;
      const { msg, id } = message;
      // Only an unknown document may be added, and only a known one changed or removed, so a
      // repeated `added` fails here at once.
      expect(got.has(id)).toBe(msg !== 'added');
      if (msg === 'removed') return void got.delete(id);
      const fields = { ...got.get(id), ...message.fields };
      // Cleared names must go after the merge, or the earlier value of a field would stay in
      // `fields`.
      for (const name of (msg === 'changed' && message.cleared) || []) Reflect.deleteProperty(fields, name);
      got.set(id, fields);
    },
  });
  const ask = (selector: Selector<Ball>, options: FindOptions<Doc> = {}) => {
    const find = async () => arrange([...stored.values()].filter(matcher(selector)), options);
    return observedQuery({ collection: { name: 'balls', find }, selector: selector as Selector<Doc>, options });
  };
  return { got, view, ask };
}

// With 0 the mocked clock stands still, so `show` sends its documents without a pause. With 10,
// each look at the clock comes 10 ms after the last.
test.each([
  ['together', 0],
  ['one after the other, while they change', 10],
])('whatever subscriptions overlap, a client has what they hold, with documents sent %s', async (_, milliseconds) => {
  // Each document takes so long.
  const now = vi.spyOn(performance, 'now').mockImplementation(() => milliseconds * now.mock.calls.length);
  onTestFinished(() => now.mockRestore());
  const dice = new Dice(1);
  const stored = new Map<string, Ball>();
  const { got, view, ask } = useView(stored);
  let shown: Promise<unknown> = Promise.resolve();
  const held: { query: Observed; least: number; fields: Record<string, 1> }[] = [];
  const expected = () => {
    const all = [...stored.values()].flatMap(({ _id, ...ball }) => {
      // With `size` held from 1 and `color` from 2, a red ball of size 1 gives `{ size: 1 }`, and
      // one of size 2 gives both fields.
      const names = held.flatMap(({ least, fields }) => (ball.size >= least ? Object.keys(fields) : []));
      // A ball without a color that only a `color` query holds is still expected, as `{}`.
      return names.length > 0
        ? [[_id, Object.fromEntries(Object.entries(ball).filter(([name]) => names.includes(name)))]]
        : [];
    });
    return Object.fromEntries(all);
  };
  for (let step = 0; step < 3000; step++) {
    const choice = dice.next();
    // When 8 are held, a choice below 0.15 falls through to the release, which then has a chance
    // of 0.3.
    if (choice < 0.15 && held.length < 8) {
      const least = dice.pick([0, 1, 2, 3]);
      const fields = dice.pick<Record<string, 1>>([{ size: 1 }, { color: 1 }, { size: 1, color: 1 }]);
      const query = ask({ size: { $gte: least } }, { fields });
      held.push({ query, least, fields });
      shown = Promise.all([shown, view.hold(query)]);
    } else if (choice < 0.3) {
      for (const { query } of held.splice(Math.floor(dice.next() * held.length), 1)) view.release(query);
    } else {
      const id = dice.pick(['a', 'b', 'c', 'd', 'e', 'f']);
      const before = stored.get(id);
      const after = {
        _id: id,
        size: dice.pick([0, 1, 2, 3]),
        ...(dice.next() < 0.5 && { color: dice.pick(['red', 'blue']) }),
      };
      const isGone = before && dice.next() < 0.2;
      if (isGone) stored.delete(id);
      else stored.set(id, after);
      // An insertion has only `after`, a removal only `before`, a change both.
      publish([{ collection: 'balls', id, ...(before && { before }), ...(!isGone && { after }) }]);
    }
    // Half of the steps go on without a pause, so changes also meet queries whose documents are
    // still being sent.
    if (dice.next() < 0.5) await setImmediate();
    if (dice.next() > 0.2) continue;
    // Until every `hold` is fulfilled, `got` may rightly lack documents.
    await shown;
    expect(Object.fromEntries(got)).toEqual(expected());
  }
});

test('thousands of documents that a hundred subscriptions hold are gone through quickly', async () => {
  const stored = Array.from({ length: 5000 }, (_, size): [string, Ball] => [`${size}`, { _id: `${size}`, size }]);
  const { got, view, ask } = useView(new Map(stored));
  // Sizes begin at 0, so each selector, from above -1 to above -100, matches all 5000 documents.
  const queries = Array.from({ length: 100 }, (_, nth) => ask({ size: { $gt: -1 - nth } }));
  // Processor time in microseconds, so waiting doesn't count; the limit below is ten seconds.
  const start = process.cpuUsage();
  for (const query of queries) await view.hold(query);
  expect(got.size).toBe(5000);
  for (const query of queries) view.release(query);
  expect(got.size).toBe(0);
  // It took forty times as long when each subscription was compared with all others.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(10_000);
});
