import { expect, test } from 'vitest';
import { dateText, dayText } from './dates';

test.each([
  ['America/New_York', '2026-03-10T00:00Z'],
  ['America/New_York', '2026-03-10T04:00Z'],
  ['Europe/Berlin', '2026-03-10T04:00Z'],
])('in %s the day that begins at %s has its own date', (zone, midnight) => {
  const styles = ['day', 'shortDay', 'namedDay', 'weekday'] as const;
  const texts = styles.map((style) => dayText(new Date(midnight), style, zone));
  expect(texts).toEqual(['03/10', '3/10', 'Mar 10', 'Tue']);
});

test('the clock has twelve hours, noon and midnight are 12', () => {
  const clock = ['00:05:09', '12:00:00', '16:30:05'].map((time) =>
    dateText(new Date(`2026-03-10T${time}Z`), 'clock', 'UTC'),
  );
  expect(clock).toEqual(['12:05:09 AM', '12:00:00 PM', '04:30:05 PM']);
});
