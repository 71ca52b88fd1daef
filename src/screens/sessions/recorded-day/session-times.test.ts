/*
 * Checks how times of the day, bars of the graph and drills translate into each other, and how a
 * form keeps track of changed drills. The cases share one day in New York and four bars with a
 * pause between the second and the third. Most expectations turn on a boundary: seconds that are
 * cut off, a bar that ends a second too late, midnight, or a change of the clocks.
 */
import { expect, test } from 'vitest';
import { changedTags, emptyForm, type FormTag, withDay, withNewTag, withoutTags, withTag } from './day-form';
import {
  barsOfTag,
  getBrushExtentForTime,
  getDayFromQuery,
  type IntervalPoint,
  labelOfBar,
  outsideSession,
  timeInSession,
  timesOfBars,
} from './session-times';

/**
 * New York is five hours behind UTC on this day, so the fixed offset in "at" agrees with the zone.
 * Another day would need its own offset.
 */
const zone = 'America/New_York';
const day = '2026-03-05';
const at = (time: string) => new Date(`${day}T${time}-05:00`);

/** Bars of five minutes with a pause before noon. What was measured first in one of them came late. */
const bars: IntervalPoint[] = ['10:50:00', '10:57:20', '12:30:01', '12:35:00'].map((time) => ({
  startIntervalTime: at(time),
  endIntervalTime: new Date(at(time).getTime() + 100_000),
}));

// The pairs are places of bars, both ends included. For [1, 2] the times are 10:57 and 12:30; the
// bars that began at 10:57:20 and 12:30:01 are found again because whole minutes are compared.
test('bars marked on the graph of a day become times, and these times mark the same bars again', () => {
  for (const [first, last] of [
    [0, 3],
    [0, 1],
    [1, 2],
    [2, 2],
  ] as const) {
    // The end of a slice is excluded, hence the one more.
    const times = timesOfBars(bars.slice(first, last + 1), zone);
    expect(getBrushExtentForTime(times, bars, day, zone)).toEqual([first, last]);
  }
  // The end is 12:30, when the last bar begins, although that bar runs until 12:31:41.
  expect(timesOfBars(bars.slice(1, 3), zone)).toEqual({ startTime: '10:57', endTime: '12:30' });
  expect(timesOfBars([], zone)).toEqual({ startTime: undefined, endTime: undefined });
});

// From 11:00 to 12:00 the first bar not before the start is 2 and the last not after the end is 1,
// so the two cross and nothing is marked. With just one of the times, a single bar is marked: the
// next one after a start, the one before an end.
test.each([
  // In the pause the selection doesn't reach over to the next bar.
  [{ startTime: '10:50', endTime: '11:30' }, [0, 1]],
  [{ startTime: '11:30', endTime: '23:00' }, [2, 3]],
  [{ startTime: '11:00', endTime: '12:00' }, undefined],
  [{ startTime: '12:35', endTime: '10:50' }, undefined],
  // Midnight ends the day.
  [{ startTime: '12:30', endTime: '00:00' }, [2, 3]],
  [{ startTime: '11:30' }, [2, 2]],
  [{ endTime: '11:30' }, [1, 1]],
])('typed times %j mark the bars %j', (times, expected) => {
  expect(getBrushExtentForTime(times, bars, day, zone)).toEqual(expected);
});

test('the bars of a day are labelled in the same time zone as the times above them', () => {
  // 16:07:20 is rounded down to the start of its five minutes, 16:05.
  expect(labelOfBar(at('16:07:20'), 5, zone)).toBe('4:05p');
  // Noon in New York is nine in Los Angeles, and the morning gets no letter.
  expect(labelOfBar(at('12:07:20'), 1, 'America/Los_Angeles')).toBe('9:07');
});

// Bar 2 ends at 12:31:41, one second after the first drill, and so stays out. The second drill
// starts a second after bar 0 does and is over before bar 1 begins. A drill without an end covers
// nothing.
test('a drill covers the bars that lie wholly within it', () => {
  expect(barsOfTag({ startedAt: at('10:50:00'), completedAt: at('12:31:40') }, bars)).toEqual([0, 1]);
  expect(barsOfTag({ startedAt: at('10:50:01'), completedAt: at('10:52:00') }, bars)).toBeUndefined();
  expect(barsOfTag({ startedAt: at('10:50:00') }, bars)).toBeUndefined();
});

// Whole minutes are compared: 10:20:59 counts as 10:20, ten minutes before 10:30, and 12:00:40
// still belongs to the minute in which the session ends.
test.each([
  ['10:00:00', '10:20:59', 'Press finished 10 minutes before selected session time period.'],
  ['12:01:00', '12:10:00', 'Press began 1 minute after selected session time period.'],
  ['10:10:00', '10:30:00', undefined],
  ['12:00:40', '12:10:00', undefined],
])('a drill from %s to %s in a session from 10:30 to 12:00: %s', (startedAt, completedAt, expected) => {
  const drill = { name: 'Press', startedAt: at(startedAt), completedAt: at(completedAt) };
  expect(outsideSession(drill, { from: at('10:30:00'), to: at('12:00:00') })).toBe(expected);
});

// 00:10 is earlier on the clock than the start at 23:00 and the session ends on the next day, so
// it moves to that day; 23:10 stays.
test.each([
  ['23:10', '2026-03-05T23:10:00-05:00'],
  ['00:10', '2026-03-06T00:10:00-05:00'],
])('in a session over midnight a drill at %s is at %s', (time, expected) => {
  const session = { from: at('23:00:00'), to: new Date('2026-03-06T00:40:00-05:00') };
  expect(timeInSession(time, session, zone)).toEqual(new Date(expected));
});

test('the day in the address of a new session can be written in two ways, and its times are on the coach’s clock', () => {
  const asked = (query: string) => getDayFromQuery(new URLSearchParams(query), zone);
  const startTime = String(at('16:30:00').getTime() / 1000);
  expect(asked(`dateStr=03-05-2026&startTime=${startTime}`)).toEqual({ day, startTime: '16:30', endTime: undefined });
  expect(asked('dateStr=3/5/2026').day).toBe(day);
  // This fits the pattern but is no date, so today is taken. Just its form can be checked, as the
  // day depends on when the test runs.
  expect(asked('dateStr=13-45-2026').day).toMatch(/^\d{4}-\d\d-\d\d$/);
});

/**
 * Both drills have the same _id, so the tests below tell them apart by place. The second has no
 * times.
 */
const stored: FormTag[] = [
  { _id: 'a', name: 'Press', startedAt: at('10:50:12'), completedAt: at('11:00:00') },
  { _id: 'a', name: 'Press', tagId: 'second' },
];

// The clocks go forward on 8 March 2026, between the two days. 10:50:12 stays 10:50:12 while the
// offset goes from -05:00 to -04:00, so adding four times 24 hours would be an hour off.
test('drills of a session that is set to another day keep their times, also when the clocks have changed since', () => {
  const form = { ...emptyForm({ day, startTime: '10:00', endTime: '12:00' }), tags: stored };
  const moved = withDay(form, '2026-03-09', zone, undefined);
  expect(moved.tags[0]).toMatchObject({
    startedAt: new Date('2026-03-09T10:50:12-04:00'),
    completedAt: new Date('2026-03-09T11:00:00-04:00'),
    hasUpdates: true,
  });
  expect(moved).toMatchObject({ startTime: '10:00', endTime: '12:00', hasSelection: false });
  // A span given as the last argument replaces the form's times, even by undefined ones; undefined
  // in its place, as above, keeps them.
  const cleared = withDay(form, '2026-03-09', zone, { startTime: undefined, endTime: undefined });
  expect(cleared.startTime).toBeUndefined();
});

test('only changed drills of a recorded session are sent to the server', () => {
  const form = { ...emptyForm({ day }), tags: stored };
  expect(changedTags(form.tags)).toEqual([]);
  // The two new drills are numbered on from the two stored ones, hence Tag 3 and Tag 4.
  const edited = withTag(withNewTag(withNewTag(form)), 0, { name: 'High press', hasUpdates: true });
  expect(edited.tags.map(({ name }) => name)).toEqual(['High press', 'Press', 'Tag 3', 'Tag 4']);
  // Place 3 is a new drill and place 1 a stored one. The new one drops out of the list below,
  // while the stored one is sent with its flag.
  const removed = withTag(withTag(edited, 3, { flaggedForDeletion: true }), 1, { flaggedForDeletion: true });
  expect(changedTags(removed.tags)).toEqual([
    expect.objectContaining({ name: 'High press', hasUpdates: true }),
    { _id: 'a', name: 'Press', tagId: 'second', flaggedForDeletion: true },
    expect.objectContaining({ name: 'Tag 3', isNewTag: true }),
  ]);
  expect(changedTags(withoutTags(edited).tags)).toHaveLength(2);
});
