/*
 * Sends weigh-ins over a real connection to a served endpoint, then compares both the answers and
 * the stored records. Calls from a bare connection stand for a phone, which is let in by the
 * player's id, while `ann` and `bob` are signed in and pass or fail as coaches. Expected values
 * follow from how one weigh-in fills several fields and from the order in which calls arrive, so
 * the steps within a test can't be swapped.
 */
import { beforeEach, expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { playerWeights } from './records.server';
import { weightMethods, weightPublications } from './weights.server';

const served = useEndpoint({ methods: [becoming, weightMethods], publications: [weightPublications] });
useStore();
useClubs();
// The tests compare the whole collection, so a record left over from one would show up in the
// next.
beforeEach(async () => {
  await playerWeights.remove({});
});

const hour = 60 * 60 * 1000;
/**
 * Negative hours give a time to come: `hoursAgo(-5)` is five hours ahead.
 */
const hoursAgo = (hours: number) => new Date(Date.now() - hours * hour);
/**
 * Goes straight into the store, past the methods, so a test can choose the date freely. The
 * difference equals `preWeight` because a missing weight after practice counts as 0 in
 * `differenceOf`.
 */
const record = (uuid: string, date: Date, preWeight: number | null, dailyWeight: number | null = preWeight) => ({
  uuid,
  playerId: 'leo',
  date,
  preWeight,
  dailyWeight,
  postWeight: null,
  difference: preWeight,
});
/**
 * Drops the generated id and the date, which change with each run, so that `toEqual` can compare
 * the rest exactly.
 */
const stored = async () => (await playerWeights.find()).map(({ _id, playerId, date, ...rest }) => rest);

test('weights before and after practice make one record, whose difference follows every correction', async () => {
  const phone = await WireClient.connect(served.url());
  const weigh = (method: string, uuid: string, weightType: string, weight: number) =>
    phone.call(method, { uuid, playerId: 'leo', weightType, weight });

  // One weigh-in fills three fields: the weight before practice, the day's weight, and the
  // difference, 180.3 - 0.
  const { result } = await weigh('addPlayerWeight', 'a', 'preWeight', 180.3);
  expect(result).toMatchObject({ preWeight: 180.3, dailyWeight: 180.3, postWeight: null, difference: 180.3 });
  // The same `uuid` finds its record, and `$setOnInsert` then writes nothing, so even the first
  // date stays.
  expect((await weigh('addPlayerWeight', 'a', 'preWeight', 180.3)).result).toEqual(result);

  // No record is called `b`. The weight goes to the newest record of the past day that has a
  // `preWeight`, and `null` tells the phone that it was stored without a new record.
  expect(await weigh('addPlayerWeight', 'b', 'postWeight', 177)).toHaveProperty('result', null);
  await weigh('addPlayerWeight', 'b', 'postWeight', 176.1);
  // The second weight replaced the first: 180.3 - 176.1 gives 4.2. The exact comparison relies on
  // the rounding in `differenceOf`.
  expect(await stored()).toEqual([
    { uuid: 'a', preWeight: 180.3, dailyWeight: 176.1, postWeight: 176.1, difference: 4.2 },
  ]);
  // A correction counts as the latest weight too, so `dailyWeight` goes from 176.1 to 181, and the
  // difference becomes 181 - 176.1 = 4.9.
  await weigh('editPlayerWeight', 'a', 'preWeight', 181);
  expect(await stored()).toEqual([{ uuid: 'a', preWeight: 181, dailyWeight: 181, postWeight: 176.1, difference: 4.9 }]);
  // The arguments only allow positive weights, so 0 is refused before anything is stored.
  expect(await weigh('addPlayerWeight', 'c', 'daily', 0)).toMatchObject({ error: { error: 400 } });
});

test('a weight after practice belongs to the newest record of the last day', async () => {
  const phone = await WireClient.connect(served.url());
  const add = () =>
    phone.call('addPlayerWeight', { uuid: 'x', playerId: 'leo', weightType: 'postWeight', weight: 170 });
  // One hour too old: the search for a record to complete reaches back one day from the weigh-in.
  await playerWeights.insert(record('old', hoursAgo(25), 180));
  // `undefined` leaves the field out of the message, unlike the `null` of a weight that found its
  // record.
  expect(await add()).not.toHaveProperty('result');
  expect(await stored()).toMatchObject([{ postWeight: null }]);
  // `daily` is the newest but has no `preWeight`, so it can't be completed. `today` and `earlier`
  // both qualify, and the newer one must win: 175 - 170 = 5.
  await playerWeights.insertMany([
    record('today', hoursAgo(1), 175),
    record('earlier', hoursAgo(20), 178),
    record('daily', hoursAgo(0), null, 174),
  ]);
  await add();
  expect(await stored()).toMatchObject([
    { uuid: 'old', postWeight: null },
    { uuid: 'today', postWeight: 170, difference: 5 },
    { uuid: 'earlier', postWeight: null },
    { uuid: 'daily', postWeight: null },
  ]);
  // Nulls are left out and don't count as 0: three of the four records have a weight before
  // practice, and only one has a weight after it.
  expect(await phone.call('getWeeklyWeightAverage', { playerId: 'leo' })).toMatchObject({
    result: { preAverageWeight: (180 + 175 + 178) / 3, postAverageWeight: 170 },
  });
  expect(await phone.call('getWeeklyWeightAverage', { playerId: 'lea' })).not.toHaveProperty('result');
});

test("the coach's weigh-in sets the day's weight, keeps the others, and counts for the coach's own day", async () => {
  const ann = await clientOf(served.url(), 'ann');
  // This day ended six hours ago, so the present lies outside it. The new record is then dated one
  // millisecond before `end`, which is itself excluded.
  const [start, end] = [hoursAgo(30), hoursAgo(6)];
  const weigh = (dailyWeight: number | null) =>
    ann.call('updatePlayerDailyWeight', { uuid: 'new', playerId: 'leo', dailyWeight, start, end });

  await weigh(180);
  // Finds the record of the first call, because its date was kept inside the day. Clearing the
  // weight empties the field and keeps the record.
  await weigh(null);
  expect(await playerWeights.find()).toMatchObject([
    { uuid: 'new', dailyWeight: null, date: new Date(end.getTime() - 1) },
  ]);
  await playerWeights.remove({});

  // The record is found by player and day, so the `uuid` that the coach sends is dropped. The
  // difference stays 181, since it doesn't depend on the day's weight.
  await playerWeights.insert(record('practice', hoursAgo(8), 181));
  await weigh(179);
  expect(await stored()).toEqual([
    { uuid: 'practice', preWeight: 181, dailyWeight: 179, postWeight: null, difference: 181 },
  ]);
  const found = await ann.call('getPlayerWeightsSinceToday', { playerId: 'leo', startDate: start, end });
  expect(found).toMatchObject({ result: { uuid: 'practice' } });
  // With two records in one day, the earlier one answers, with 179 and not 182. `lea` has none and
  // gets no entry.
  await playerWeights.insert(record('later', hoursAgo(7), 182));
  expect(
    await ann.call('getDailyWeightsSinceToday', { playerIds: ['lea', 'leo'], startDate: start, end }),
  ).toMatchObject({ result: [{ playerId: 'leo', dailyWeight: 179 }] });
});

test('a weight that arrives late counts for when it was taken, though never for a time to come', async () => {
  const phone = await WireClient.connect(served.url());
  const add = (uuid: string, weightType: string, weight: number, date: Date) =>
    phone.call('addPlayerWeight', { uuid, playerId: 'leo', weightType, weight, date });
  await add('yesterday', 'preWeight', 180, hoursAgo(40));
  // Looks back from when it was taken, 38 hours ago, and so finds the record of 40 hours ago.
  await add('after', 'postWeight', 177, hoursAgo(38));
  await add('ahead', 'daily', 181, hoursAgo(-5));
  // The phone finds a network when the next practice has begun.
  await add('today', 'preWeight', 182, hoursAgo(17));
  // The search ends at the time of the weigh-in, so `today`, taken 17 hours ago, is out of reach
  // although it is newer. The older record is corrected instead: 180 - 176 = 4.
  await add('after', 'postWeight', 176, hoursAgo(38));
  const [yesterday, ahead, today] = await playerWeights.find();
  expect(yesterday).toMatchObject({ postWeight: 176, difference: 4 });
  expect(today).toMatchObject({ postWeight: null, difference: 182 });
  // The record holds the time that the phone sent, not that of its arrival.
  expect(Number(yesterday?.date)).toBeLessThan(Number(hoursAgo(39)));
  expect(Number(ahead?.date)).toBeLessThanOrEqual(Date.now());
});

test("a phone follows its player's weights, of the last month or of a range", async () => {
  const phone = await WireClient.connect(served.url());
  const date = new Date('2026-03-06T14:30:00Z');
  await playerWeights.insertMany([record('new', hoursAgo(1), 180), record('old', date, 170)]);
  // Both texts name the same instant, 09:30 at five hours behind UTC being 14:30 UTC. The record
  // is found only because the range includes both ends.
  const range = { playerId: 'leo', startDate: 'Fri Mar 06 2026 09:30:00 GMT-0500', endDate: date.toString() };
  // Successive calls give only what arrived in between, as the expectations below show.
  const uuids = () => phone.documents().map((message) => message.msg === 'added' && message.fields?.uuid);

  await phone.subscribe('month', 'getPlayerWeights', { playerId: 'leo' });
  expect(uuids()).toEqual(['new']);
  await phone.subscribe('range', 'findByDateRange', range);
  expect(uuids()).toEqual(['old']);
  expect(await phone.call('findByDateRange', range)).toMatchObject({ result: [{ uuid: 'old' }] });
  // `soon` turns into an invalid date, which the check after the conversion refuses.
  expect(await phone.call('findByDateRange', { ...range, endDate: 'soon' })).toMatchObject({ error: { error: 400 } });
  await phone.call('addPlayerWeight', { uuid: 'next', playerId: 'leo', weightType: 'daily', weight: 179 });
  // The new record is dated now, so it reaches the subscription of the month and not that of the
  // range.
  expect(uuids()).toEqual(['next']);
});

test('no coach reads or changes the weights of another club', async () => {
  const bob = await clientOf(served.url(), 'bob');
  await playerWeights.insert(record('a', hoursAgo(1), 180));
  const before = await playerWeights.find();
  const weighIn = { uuid: 'a', playerId: 'leo', weightType: 'daily', weight: 1 };
  // `dummyDatesNWeights` asks for an administrator, so no coach gets through, whoever the player
  // is.
  const answers = [
    await bob.call('addPlayerWeight', { ...weighIn, uuid: 'b' }),
    await bob.call('editPlayerWeight', weighIn),
    await bob.call('removePlayerWeight', { uuid: 'a' }),
    await bob.call('updatePlayerDailyWeight', { uuid: 'b', playerId: 'leo', dailyWeight: 1 }),
    await bob.call('getWeeklyWeightAverage', { playerId: 'leo' }),
    await bob.call('getDailyWeightsSinceToday', { playerIds: ['rex', 'leo'], startDate: hoursAgo(30) }),
    await bob.call('dummyDatesNWeights', 'rex'),
  ];
  // A refusal carries neither a result nor an error and looks like a method with nothing to
  // answer. That is why the store is compared as well.
  for (const answer of answers) expect(Object.keys(answer)).toEqual(['msg', 'id']);
  await bob.subscribe('s', 'getPlayerWeights', { playerId: 'leo' });
  expect(bob.documents()).toEqual([]);
  expect(await playerWeights.find()).toEqual(before);

  // The same call works for `ann`, so it was the caller that was refused and not the arguments.
  const ann = await clientOf(served.url(), 'ann');
  await ann.call('removePlayerWeight', { uuid: 'a' });
  expect(await playerWeights.find()).toEqual([]);
});
