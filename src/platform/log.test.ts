/*
 * Checks the limits of the log by catching what it writes to the process's streams: how much it
 * writes, what it cuts or hides, and that news and errors have separate room. The room is shared
 * by all tests here, as it belongs to the module.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { log } from './log.server';

afterEach(() => vi.useRealTimers());

test('the log doesn’t fill the disk when somebody causes messages all day, and counts what it leaves out', () => {
  vi.useFakeTimers();
  let written = '';
  vi.spyOn(process.stderr, 'write').mockImplementation((text) => {
    written += text;
    return true;
  });
  // Each line has 1026 characters with its time and newline, which takes 513 ms to pay for. 975
  // lines fit before the debt passes 500 seconds, about a million characters.
  for (let line = 0; line < 5000; line++) log.error('x'.repeat(1000));
  expect(written.length).toBeLessThan(1_100_000);
  // The text ends with a newline, so the split gives one empty piece more than there are lines.
  const leftOut = 5000 - (written.split('\n').length - 1);

  // A minute pays for 120,000 characters, enough for the next message to be written, led by the
  // count.
  vi.advanceTimersByTime(60_000);
  written = '';
  log.error('The next trouble');
  expect(written).toMatch(new RegExp(`${leftOut} messages were left out.*\n.*The next trouble\n$`));
});

test('a line of the log quotes little and names no address, and errors are written however much else is', () => {
  const lines: string[] = [];
  // Both streams fill one list, so the indexes below follow the order of the calls.
  for (const stream of [process.stdout, process.stderr]) {
    // Without its time.
    vi.spyOn(stream, 'write').mockImplementation((text) => lines.push(String(text).replace(/^\S+ /, '')) > 0);
  }
  // Where the code lies is in a stack, too, and may have any name.
  const failure = (message: string) => Object.assign(new Error(), { stack: `Error: ${message}\n    at mail` });
  log.info(`Asked for ${'x'.repeat(1_000_000)}`);
  log.info('Mail for "ann.smith+club@zoo.example.org" failed');
  log.error('No mail', failure('550 <ann@zoo.example.org>: unknown'));
  log.info('{"phoneNumber":"2025550123","url":"/verify/(202) 555-0123?again=1","at":{"$date":1797470293571}}');
  log.error('No text', failure('+12025550123 is unknown'));
  expect(lines[0]?.length).toBeLessThan(1100);
  expect(lines.slice(1).join()).not.toMatch(/ann|zoo/);
  expect(lines[1]).toContain('Mail for "…@…" failed');
  expect(lines.slice(3).join()).not.toMatch(/555/);
  // Thirteen digits are a time, not a phone number, and have to stay readable.
  expect(lines[3]).toContain('1797470293571');

  // Uses up the room for news, so 'More news' is dropped while the error still gets through.
  for (let count = 0; count < 2000; count++) log.info('x'.repeat(1000));
  lines.length = 0;
  log.info('More news');
  log.error('Real trouble');
  expect(lines.join()).toMatch(/^Real trouble\n$/);
});
