/*
 * Checks the helpers for days, zones and durations against instants written in UTC. Those in
 * `ZoneTimes` work from their arguments alone, while `TimeUtils` looks zones up in stored records
 * and also yields SQL expressions, which are run in the database to see what they group. The
 * expected values count on a machine clock in UTC, because the helpers fall back on it where no
 * zone is named. Many instants lie near midnight or a clock change, where a wrong offset would
 * give another day.
 */
import '../../platform/utc.server';
import { beforeAll, expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { useStore } from '../../../test/store';
import { query } from '../../platform/store/database.server';
import { toText } from '../../platform/values';
import { MongoUtils } from '../expressions.server';
import { users } from './records.server';
import { ZoneTimes } from './time-utils';
import { TimeUtils } from './time-utils.server';

useStore();
useClubs();

const newYork = 'America/New_York';
/**
 * The `Z` pins the text to UTC, so the text itself must carry no offset.
 */
const at = (text: string) => new Date(`${text}Z`);

// The expectations for `lions` rest on this zone. The profile of `bob` stays without one, which
// the table of zones below relies on.
beforeAll(async () => {
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': newYork } });
});

// In the last row the offset goes from -5 to -4 hours within the day, so it lasts 23 hours: 05:00
// to 03:59:59.999 UTC.
test.each([
  ['an American evening', '2020-03-10T03:00', newYork, '2020-03-09T04:00', '2020-03-10T03:59:59.999'],
  ['a midnight east of UTC', '2020-03-09T15:00', 'Asia/Tokyo', '2020-03-09T15:00', '2020-03-10T14:59:59.999'],
  ['the day on which clocks go forward', '2020-03-08T18:00', newYork, '2020-03-08T05:00', '2020-03-09T03:59:59.999'],
])('the day of an instant begins and ends by its zone: %s', async (_, instant, timezone, start, end) => {
  const bounds = await TimeUtils.getStartEndOfDayForTimezone({ timezone, dateObj: at(instant) });
  expect(bounds).toMatchObject({ startOfDayDateObj: at(start), endOfDayDateObj: at(end) });
});

test('a range of days ends with the day of its date, in the zone of the head coach', async () => {
  const range = { startDateObj: at('2020-03-10T03:00'), numDaysBack: 6, teamId: 'lions' };
  // 03:00 UTC on the 10th is still the 9th in New York. Six days back from there is the 3rd,
  // before the clock change, hence 05:00 at the start but 03:59 at the end.
  const week = { $gte: at('2020-03-03T05:00'), $lte: at('2020-03-10T03:59:59.999') };
  expect((await TimeUtils.getStartEndOfRangeForTimezone(range)).mongoFilter).toEqual(week);
  const before = await TimeUtils.getStartEndOfRangeForTimezone({ ...range, rangeBackwardOffset: 7 });
  // Shifted by 7 days, the range ends one millisecond before the first one starts, so neighbouring
  // weeks neither overlap nor leave a gap.
  expect(before.mongoFilter).toEqual({ $gte: at('2020-02-25T05:00'), $lte: at('2020-03-03T04:59:59.999') });
  // The start carries its zone along: in UTC it would read 05:00.
  expect(before.startOfRange.toFormat('d HH:mm')).toBe('25 00:00');
});

// A team decides before a coach does: `bob` alone has no zone, but together with `lions` the
// team's counts. An unknown team gives `undefined`, a known one without a zone `null`.
test.each([
  [{ teamId: 'lions' }, newYork],
  [{ coachId: 'bob', teamId: 'lions' }, newYork],
  [{ coachId: 'bob' }, null],
  [{ teamId: 'dogs' }, null],
  [{ teamId: 'gone' }, undefined],
  [{}, null],
])('the time zone for %j is %s', async (whose, zone) => {
  expect(await TimeUtils.getTimezone(whose)).toBe(zone);
  // Without a zone the result is `false` rather than an error, so callers have to test it before
  // they read the bounds.
  if (!zone) expect(await TimeUtils.getStartEndOfDayForTimezone(whose)).toBe(false);
});

test('the midnight in a zone is that of the date on this machine’s clock or, if asked for, on the zone’s', async () => {
  const dateObj = at('2020-03-10T03:00');
  // The UTC date is the 10th, whose midnight in New York is 04:00 UTC. The zone's own date is
  // still the 9th, which gives the result a day earlier below.
  expect(await TimeUtils.getLocalDateObj({ teamId: 'lions', dateObj })).toEqual(at('2020-03-10T04:00'));
  expect(ZoneTimes.getLocalDateObj({ timezone: newYork, dateObj, ignoreTime: false })).toEqual(at('2020-03-09T04:00'));
});

// A day alone means its midnight. A text with an offset of its own keeps it, whatever the zone:
// 10:30+02:00 is 08:30 UTC.
test.each([
  ['2019-05-01 10:30', newYork, '2019-05-01T14:30'],
  ['2019-05-01T10:30:15.250', newYork, '2019-05-01T14:30:15.250'],
  ['2019-05-01', 'Asia/Tokyo', '2019-04-30T15:00'],
  ['2019-05-01T10:30+02:00', newYork, '2019-05-01T08:30'],
  ['2019-05-01 10:30', undefined, '2019-05-01T10:30'],
])('the text %s, read in the zone %s, is the instant %s', (date, timezone, instant) => {
  expect(ZoneTimes.toUTC({ date, timezone })).toEqual(at(instant));
});

test('a time picked on a device in another zone is stored in the team’s, and shown again as it was picked', () => {
  const timezone = newYork;
  const stored = at('2020-07-01T22:45');
  const day = at('2020-07-01T08:00:30');
  const held = ZoneTimes.getLocalTimeForServerDate({ time: stored, date: day, timezone });
  // 22:45 UTC is 18:45 in New York in summer. Only hour and minute are replaced, so the 30 seconds
  // of `day` remain.
  expect(held).toEqual(at('2020-07-01T18:45:30'));
  expect(ZoneTimes.getCorrectTimeForDate({ time: held, date: day, timezone })).toEqual(stored);
  // The offset is that of the target date, not of the picked time: 18:45 in January is 23:45 UTC,
  // an hour later than in July.
  expect(ZoneTimes.getCorrectTimeForDate({ time: held, date: at('2020-01-15T00:00'), timezone })).toEqual(
    at('2020-01-15T23:45'),
  );
});

test('times are written for files and screens in the given zone', () => {
  const dateObj = at('2020-03-09T04:05:06.007');
  expect(ZoneTimes.timeStampForCSVExport({ dateObj })).toBe('03/09/2020 04:05:06.007');
  expect(ZoneTimes.timeStampForCSVExportWithTz({ tz: newYork, dateObj })).toBe('2020-03-09 12:05:06.007 AM');
  // Any `type` but the default `dateStr` yields nothing.
  expect(ZoneTimes.timeStampForCSVExportWithTz({ tz: newYork, dateObj, type: 'other' })).toBeUndefined();
  expect(ZoneTimes.getDateStringForTimezone({ timezone: 'Asia/Tokyo', dateObj: at('2020-03-09T15:00') })).toBe(
    '03/10/2020',
  );
  const time = { timezone: newYork, dateObj: at('2020-03-09T17:05') };
  expect(ZoneTimes.getDateStringForTimezone({ ...time, dateFormatStr: 'hh:mm a' })).toBe('01:05 pm');
  expect(ZoneTimes.getDateStringForTimezone({ ...time, dateFormatStr: 'h:mm a' })).toBe('1:05 pm');
});

// 90,061 seconds are 86,400 + 3600 + 60 + 1, one of each unit. The leading part stays unpadded
// unless `padZeros` is set, and a negative duration is held at zero.
test.each([
  [{ seconds: 0 }, '0:00'],
  [{ seconds: 65 }, '1:05'],
  [{ seconds: 3600 }, '1:00:00'],
  [{ seconds: 3661 }, '1:01:01'],
  [{ seconds: 90_061 }, '1:01:01:01'],
  [{ seconds: 65, padZeros: true }, '00:01:05'],
  [{ seconds: 65, hideSeconds: true }, '1'],
  [{ seconds: -3 }, '0:00'],
])('the duration %j is written as %s', (of, text) => expect(ZoneTimes.displaySecondsAsClock(of)).toBe(text));

test('the dates of a record can be moved together, and its other fields stay', () => {
  const obj = { startedAt: at('2020-01-01T00:00'), completedAt: null, name: 'Drill' };
  const fields = ['startedAt', 'completedAt', 'date'];
  const moved = ZoneTimes.adjustTimesForFieldsOfObject({ deltaTime: 1000, fields, obj });
  // The null date is passed over, and `date`, which the record lacks, isn't added.
  expect(moved).toEqual({ startedAt: at('2020-01-01T00:00:01'), completedAt: null, name: 'Drill' });
  expect(obj.startedAt).toEqual(at('2020-01-01T00:00'));
  const wrong = { fields: 42 as unknown as string, obj };
  // A shift of zero returns before the field names are checked, so the same wrong argument throws
  // only when there is something to move.
  expect(ZoneTimes.adjustTimesForFieldsOfObject({ deltaTime: 0, ...wrong })).toEqual(obj);
  expect(() => ZoneTimes.adjustTimesForFieldsOfObject({ deltaTime: 1, ...wrong })).toThrow('array of strings');
});

/** What the database makes of the expressions for one stored time. */
async function grouped(keys: object, reportTime: string) {
  // The expressions are SQL text that goes into the statement as it is; each key becomes the name
  // of a result column.
  const columns = Object.entries(keys).map(([name, expression]) => `${expression} as "${name}"`);
  const [row] = await query(`select ${columns} from (values ($1::timestamptz)) as packets ("reportTime")`, [
    at(reportTime),
  ]);
  return row;
}

test('the database groups stored times by the days, buckets and weeks of a zone', async () => {
  const mongoColumn = 'reportTime';
  const winter = { mongoColumn, teamId: 'lions', forDate: at('2020-01-01T12:00') };
  // 04:59 UTC is 23:59 of the day before in New York, so year, month and day all differ from
  // UTC's.
  expect(await grouped(await TimeUtils.getMongoDayOfYearGroupObj(winter), '2020-01-01T04:59')).toEqual({
    year: 2019,
    month: 12,
    day: 31,
  });
  const fives = await TimeUtils.getMongoDayOfYearGroupObj({ ...winter, minuteInterval: 5 });
  // The local time is 12:38, and the interval is the minute at which its bucket begins, 35.
  expect(await grouped(fives, '2020-01-01T17:38')).toEqual({ year: 2020, month: 1, day: 1, hour: 12, interval: 35 });

  const india = { mongoColumn, tz: 'Asia/Kolkata' };
  const twenties = await TimeUtils.getMongoDayOfYearGroupObj({ ...india, minuteInterval: 20 });
  // 20:35 UTC is 02:05 on the 2nd in India. An interval of -10 puts the bucket's start ten minutes
  // before hour 2, at 01:50, which is 20:20 UTC.
  expect(await grouped(twenties, '2020-01-01T20:35')).toMatchObject({ day: 2, hour: 2, interval: -10 });
  // 20:00 UTC on 31 January is already 1 February there, the 32nd day of the year.
  expect(await grouped({ day: await TimeUtils.getMongoDayOfYearAdjusted(india) }, '2020-01-31T20:00')).toEqual({
    day: 32,
  });
  // Weeks begin on Sundays, and the days before a year's first Sunday are week 0. Saturday, 4
  // January 2020 is in week 0, the next day in week 1.
  const weeks = await TimeUtils.getMongoWeekOfYearGroupObj(india);
  const weekOf = async (day: string) => (await grouped(weeks, `${day}T12:00`)) as { week: number };
  expect(await weekOf('2020-01-04')).toEqual({ year: 2020, week: 0 });
  expect(await weekOf('2020-01-05')).toEqual({ year: 2020, week: 1 });
  expect(await weekOf('2022-12-31')).toEqual({ year: 2022, week: 52 });
  expect(await weekOf('2023-01-01')).toEqual({ year: 2023, week: 1 });
});

// No `forDate` is given, so each date needs its own offset. 04:30 UTC on 2 November is 23:30 on
// the 1st in winter time; with the summer offset it would fall on the 2nd.
test.each([
  ['the day before clocks go back', '2026-11-01T03:30', { year: 2026, month: 10, day: 31 }],
  ['the last half hour of the day on which clocks go back', '2026-11-02T04:30', { year: 2026, month: 11, day: 1 }],
  ['the first half hour after the day on which clocks go back', '2026-11-02T05:30', { year: 2026, month: 11, day: 2 }],
  ['a summer evening', '2026-07-02T03:30', { year: 2026, month: 7, day: 1 }],
])('dates in documents are grouped by their local day: %s', async (_, date, day) => {
  const keys = await TimeUtils.getMongoDayOfYearGroupObj({ tz: newYork, mongoColumn: 'date', inDocuments: true });
  const columns = Object.entries(keys).map(([name, expression]) => `${expression} as "${name}"`);
  const doc = toText({ date: at(date) });
  expect(await query(`select ${columns} from (values ($1::jsonb)) as sessions (doc)`, [doc])).toEqual([day]);
});

// The day on which clocks go back has 25 hours, so its step leads from 48 to 73. In spring 23
// hours lead from 24 to 47.
test.each([
  ['clocks go back', '2026-10-30', '2026-11-03', [0, 24, 48, 73, 97]],
  ['clocks go forward', '2026-03-07', '2026-03-10', [0, 24, 47, 71]],
])('steps of a day keep to the midnights of a zone when %s', (_, first, last, hours) => {
  const [start, end] = [first, last].map((day) => ZoneTimes.toUTC({ date: day, timezone: newYork })) as [Date, Date];
  const dates = ZoneTimes.getDates(start, end, newYork);
  expect(dates.map((date) => (date.getTime() - start.getTime()) / 3_600_000)).toEqual(hours);
  expect(dates.at(-1)).toEqual(end);
});

test('a day ago means the same time of day, also when the clocks have changed since', () => {
  const monday = at('2026-03-09T03:30');
  // The instant is 23:30 on the 8th, in summer time. The same time on the 7th is in winter time,
  // so only 23 hours lie between them.
  expect(ZoneTimes.addDays(monday, -1, newYork)).toEqual(at('2026-03-08T04:30'));
  expect(ZoneTimes.addDays(monday, -1, 'UTC')).toEqual(at('2026-03-08T03:30'));
});

test('averages in SQL leave out readings of zero, and sums leave out what lies outside a range', async () => {
  const [figures] = await query(
    `select avg(${MongoUtils.averageIfNotZero('speed')})::float as speed,
            sum(${MongoUtils.sumIfInRange('day', 'load', '$1', '$2')})::int as load
     from (values (0, 1, 10), (4, 2, 20), (8, 3, 30), (-4, 4, 40), (6, 3, -5)) as packets (speed, day, load)`,
    [2, 3],
  );
  // Negative readings are left out as well: speed is (4 + 8 + 6) / 3, and load is 20 + 30 without
  // the -5, though its day is in range.
  expect(figures).toEqual({ speed: 6, load: 50 });
});
