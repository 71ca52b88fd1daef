/*
 * Checks the sampler by itself, then the live screen in a browser while readings are sent for two
 * players. The browser test walks from one player to the other without loading the page again, so
 * that state kept by the modules would show if it leaked.
 */
import { expect, test } from 'vitest';
import { phone, useBrowsers } from '../../../test/browser';
import { useClubs } from '../../../test/clubs';
import { readingFeed } from '../../model/sensors/live-feeds.server';
import { createSampler } from './data-sampler';

const browsers = useBrowsers();
useClubs();

test('a sampler keeps the newest samples, and what is no number as 0', () => {
  // Five readings go into room for four. The 7 drops out, the next three become 0, and 2.75 is the
  // newest.
  const readings = [7, Number.NaN, null, undefined, 2.75];
  const sampler = createSampler({ source: () => readings.shift(), maxSamples: 4 });
  expect(sampler.lastSample).toBe(0);
  for (let count = 0; count < 5; count++) sampler.sample();
  expect(sampler.data.map(({ y }) => y)).toEqual([0, 0, 0, 2.75]);
  // Object.assign reaches the setters at run time without the type checker objecting to the
  // assignment.
  expect(() => Object.assign(sampler, { data: [] })).toThrow('You should not be setting the data property directly.');
  expect(() => Object.assign(sampler, { lastSample: 0 })).toThrow('You should not be setting the lastSample property.');
  sampler.destroy();
  expect([sampler.lastSample, sampler.data]).toEqual([0, []]);
});

test('a player’s live data follow that player’s sensor, and no other’s', async () => {
  const page = await browsers.open({ path: '/main/player/leo/live-data', userId: 'ann', size: phone });
  const say = (playerId: string, char: string, ...sensorData: number[]) =>
    readingFeed.send({ data: { data: { char, sensorData, moduleTime: new Date() } } }, { playerId });
  // Sent over and over, so it does not matter when the page begins to listen.
  const timer = setInterval(() => {
    say('leo', '00000303000200010000000000000000', 0, 0, 0, 12);
    say('lea', '00000303000200010000000000000000', 0, 0, 0, 99);
  }, 100);
  const card = (name: string) => page.locator('.live-card', { has: page.getByRole('heading', { name, exact: true }) });
  const shows = (name: string, figure: string) => card(name).getByText(figure, { exact: true }).waitFor();
  try {
    await shows('Speed', '12');
    // Sent once and outside the timer, because the jump count is expected to be exactly 1.
    say('leo', '22222222222222222222222222222222', 21);
    await shows('Jump Count', '1');
    await shows('Last Jump Height', '21');
    await shows('Max Jump Height', '21');

    // Another player begins with nothing of this one.
    await page.evaluate(() => {
      // pushState fires no popstate of its own, so the event is dispatched by hand to make the
      // router look at the new path.
      history.pushState(null, '', '/main/player/lea/live-data');
      dispatchEvent(new PopStateEvent('popstate'));
    });
    await shows('Speed', '99');
    await shows('Jump Count', '0');
    await shows('Max Jump Height', '0');
  } finally {
    clearInterval(timer);
  }
  // With the timer cleared no reading arrives, and the speed is expected to fall back to 0.
  await shows('Speed', '0');
});
