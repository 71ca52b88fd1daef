import { afterEach, expect, test, vi } from 'vitest';
import { log } from './log.server';

afterEach(() => vi.useRealTimers());

test('who makes the server complain all day doesn’t fill its disk, and what was left out is counted', () => {
  vi.useFakeTimers();
  let written = '';
  vi.spyOn(process.stderr, 'write').mockImplementation((text) => {
    written += text;
    return true;
  });
  for (let line = 0; line < 5000; line++) log.error('x'.repeat(1000));
  expect(written.length).toBeLessThan(1_100_000);
  const leftOut = 5000 - (written.split('\n').length - 1);

  vi.advanceTimersByTime(60_000);
  written = '';
  log.error('The next trouble');
  expect(written).toMatch(new RegExp(`${leftOut} messages were left out.*\n.*The next trouble\n$`));
});
