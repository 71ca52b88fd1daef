/*
 * Checks the rules behind the demonstration's figures: colours at their limits, bar heights and
 * the window of accelerations.
 */
import { expect, test, vi } from 'vitest';
import { liveSource } from '../../../ui/charts/live/live-source';
import { AccelerationCourse } from './acceleration-course';
import { heartClassAt } from './heart-class';
import { barHeight, strengthOf } from './player-demo';

// The order of the rates matters, as the function remembers its last answer. The first 135 has
// none before it and gives undefined; later ones repeat the colour before them.
test('a heart rate on the limit between two colours keeps the one that it had', async () => {
  const rates = [135, 134, 135, 140, 135, 154, 160, 155, 156, 0, undefined];
  const [green, yellow, red] = ['heartGreen', 'heartYellow', 'heartRed'];
  const shown = [undefined, green, green, yellow, yellow, yellow, red, red, red, green, green];
  expect(rates.map(heartClassAt)).toEqual(shown);
});

test('the bar of an arm’s strength never grows beyond its full height', () => {
  // 1000 is half of the strongest, so half of 250 px; 4000 would be 500 px and is cut.
  const heights = [undefined, 1000, 2000, 4000, 65_000].map((word) => barHeight(strengthOf(word)));
  expect(heights).toEqual([0, 125, 250, 250, 0]);
});

test('the course of acceleration has the last thirty readings, however often it is started', () => {
  vi.useFakeTimers();
  const read = vi.spyOn(liveSource.readings, 'getAcceleration');
  const course = new AccelerationCourse();
  course.start();
  course.start();
  // Undefined adds nothing and NaN adds a 0 at place 0. The numbers 0 to 29 then take places 1 to
  // 30, which pushes that 0 out of the window.
  for (const acceleration of [undefined, Number.NaN, ...Array(30).keys()]) {
    read.mockReturnValue(acceleration);
    vi.advanceTimersByTime(500);
  }
  expect(course.samples.points).toEqual(Array.from({ length: 30 }, (_, value) => ({ at: value + 1, value })));
  vi.useRealTimers();
});
