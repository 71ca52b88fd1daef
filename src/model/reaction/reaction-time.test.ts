/*
 * Tests how reaction tests are issued, played, listed and exported. The first test goes over the
 * wire with two coaches and a phone without sign-in, so the access rules are checked along with
 * the methods. The second puts records of chosen ages straight into the store, as `add` dates each
 * one with the present.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { useOutbox } from '../../../test/outbox';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { settings } from '../../platform/settings.server';
import type { ReactionTimeDoc } from './reaction';
import { ReactionTime, reactionTimeMethods, reactionTimePublications } from './reaction-time.server';
import { reactionTimes } from './records.server';

const served = useEndpoint({ methods: [becoming, reactionTimeMethods], publications: [reactionTimePublications] });
useStore();
useClubs();
useOutbox();

const hour = 60 * 60 * 1000;
/**
 * A record made `hours` ago, open unless `more` says otherwise.
 */
const old = (_id: string, hours: number, more: Partial<ReactionTimeDoc> = {}): ReactionTimeDoc => ({
  _id,
  playerId: 'leo',
  coachId: 'ann',
  created: new Date(Date.now() - hours * hour),
  completeByDate: new Date(),
  completed: false,
  recordedDate: null,
  averageMs: 0,
  ...more,
});

test('a coach issues a reaction test, and the phone plays it and sees the result', async () => {
  const [ann, bob] = [await clientOf(served.url(), 'ann'), await clientOf(served.url(), 'bob')];
  const phone = await WireClient.connect(served.url());
  // Subscribed before the test is issued, so the phone hears of it live and not as part of the
  // first batch.
  await phone.subscribe('s', 'getPlayerReactionTimes', { playerId: 'leo' });

  const completeByDate = new Date(Date.now() + hour);
  const { result: id } = await ann.call('addPlayerReactionTime', { playerId: 'leo', coachId: 'ann', completeByDate });
  await phone.next((message) => message.msg === 'added' && message.id === id);
  await phone.call('markPlayerReactionTimeAsComplete', { id, averageMs: 287 });
  expect(phone.documents().at(-1)).toMatchObject({ msg: 'changed', fields: { completed: true, averageMs: 287 } });
  expect(await phone.call('getReactionTimesForUser', { playerId: 'leo' })).toMatchObject({
    result: [{ _id: id, completeByDate, recordedDate: expect.any(Date) }],
  });

  // Three calls that must change nothing: Bob may neither issue nor remove Leo's tests, and the
  // phone may complete a test but not remove it.
  await bob.call('addPlayerReactionTime', { playerId: 'leo', coachId: 'bob', completeByDate });
  await bob.call('removePlayerReactionTime', { id });
  await phone.call('removePlayerReactionTime', { id });
  expect(await reactionTimes.count()).toBe(1);
  await ann.call('removePlayerReactionTime', { id });
  expect(await reactionTimes.count()).toBe(0);
});

test('a player’s reaction tests are listed: the newest eleven of three weeks, and the open ones of three hours', async () => {
  // Sixteen records: one of 22 days, twelve of 1 to 12 days, and three of the last hours.
  // 'expired' and 'open' lie just on either side of the three-hour limit.
  await reactionTimes.insertMany([
    old('forgotten', 22 * 24),
    ...Array.from({ length: 12 }, (_, index) => old(`day${index}`, 24 * (index + 1))),
    old('expired', 3.1),
    old('open', 2.9),
    old('done', 1, { completed: true, averageMs: 300 }),
  ]);
  const ids = (found: ReactionTimeDoc[]) => found.map(({ _id }) => _id);
  const recent = ids(await ReactionTime.getReactionTimesForUser({ playerId: 'leo' }));
  // Three of the last hours and day0 to day7 make eleven, so the limit cuts off day8 to day11.
  // 'forgotten' is past the 21 days.
  expect(recent).toEqual(['done', 'open', 'expired', ...Array.from({ length: 8 }, (_, index) => `day${index}`)]);
  // 'done' is recent enough but completed, and 'expired' is 3.1 hours old.
  expect(ids(await ReactionTime.getIncompleteReactionTimesForUser({ playerId: 'leo' }))).toEqual(['open']);

  await ReactionTime.exportAllReactionTimes();
  const lines = (await readFile(join(settings().exportDir, 'allReactionTimes.csv'), 'utf8')).split('\n');
  // A heading and all 16 records: the export has neither the limit nor the three weeks.
  expect(lines).toHaveLength(17);
  expect(lines[0]).toBe('"recordedDate","created","playerId","averageMs","completed","coachId"');
  // The export goes from oldest to newest, so 'done' is last. Its null `recordedDate` is an empty
  // cell.
  expect(lines.at(-1)).toMatch(/^,"[^"]+","leo",300,true,"ann"$/);
});
