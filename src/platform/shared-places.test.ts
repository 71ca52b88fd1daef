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
  each = 2;
  await Promise.all([...waiting, run('fourth')]);
  expect(come).toEqual(['second', 'third', 'fourth']);
  end();
  await first;
});
