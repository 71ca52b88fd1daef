/*
 * Holds places open by hand and checks who gets in next, once when the allowance grows while
 * others wait, once when a wait has run out.
 */
import { expect, test } from 'vitest';
import { SharedPlaces } from './shared-places.server';

test('when an owner may have more places, those who wait for them come before a new one', async () => {
  let each = 1;
  const places = new SharedPlaces('calls', { each: () => each, waiting: 10 });
  let end = () => {};
  const first = places.run('ann', () => new Promise<void>((resolve) => (end = resolve)));
  const come: string[] = [];
  const run = (name: string) => places.run('ann', async () => void come.push(name));
  const waiting = [run('second'), run('third')];
  // No call announces the change: `places` can learn of it only by asking `each` again.
  each = 2;
  await Promise.all([...waiting, run('fourth')]);
  expect(come).toEqual(['second', 'third', 'fourth']);
  end();
  await first;
});

test('who waits no longer than a moment goes on without a place, and leaves none taken', async () => {
  const places = new SharedPlaces('calls', { each: 1, waiting: 10 });
  const leaveFirst = await places.enter('ann');
  const { begun, leave } = places.enterWithin(10, 'ann');
  await begun;
  leave();
  const next = places.run('ann', async () => 'next');
  // Until here the only place is taken, so `next` runs only if this frees it.
  leaveFirst();
  expect(await next).toBe('next');
});
