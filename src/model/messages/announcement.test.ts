/*
 * Runs announcements end to end: coaches and phones call and subscribe over the wire, jobs run for
 * real, and the checks read both the messages received and the stored records. The cases cover who
 * is reached, immediate delivery with confirmation, delivery at a later time, recipients lost in
 * between, and which announcements a phone loads. Players and coaches are shared by the tests, so
 * a test that changes them in a way that matters to others puts them back.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useClubs, withCoaches } from '../../../test/clubs';
import { useOutbox } from '../../../test/outbox';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { startJobs, stopJobs } from '../../platform/jobs/jobs.server';
import { daysAfter } from '../../platform/time/spans';
import { players, users } from '../people/records.server';
import { savePhone } from '../roster/phones.server';
import { Announcement, announcementMethods, announcementPublications } from './announcement.server';
import type { AnnouncementDoc } from './messages';
import { announcements } from './records.server';

const served = useEndpoint({ methods: [becoming, announcementMethods], publications: [announcementPublications] });
useStore();
useClubs();
const sent = useOutbox();
// Notices and later announcements both go through the job queue, so without running jobs neither
// would arrive.
beforeAll(startJobs);
afterAll(stopJobs);
// The recipients helper reads all stored announcements, so leftovers of another test would show up
// in its result.
beforeEach(async () => {
  await announcements.remove({});
});

const now = { message: 'Bring water', schedule: 'send_now', teamId: 'lions' };
const recipients = async () => (await announcements.find()).map(({ playerArray }) => playerArray);

// The expected value has one list of recipients for each stored announcement. An empty outer list
// therefore means that nothing was stored, not that an announcement reached nobody. In the group
// row the extra playerArray must be ignored, and in the row with two groups one that ann can't use
// stops the other too.
test.each(
  withCoaches([
    ['ann', 'all players', [['lea', 'leo']], { audience: 'all_players' }],
    ['ann', 'players of two clubs', [['leo', 'kit']], { audience: 'some_players', playerArray: ['rex', 'leo', 'kit'] }],
    ['ann', 'a group', [['lea']], { audience: 'player_groups', groupArray: ['cubs'], playerArray: ['leo'] }],
    ['ann', 'groups of two clubs', [], { audience: 'player_groups', groupArray: ['cubs', 'pack'] }],
    ['some', 'two players', [['leo']], { audience: 'some_players', playerArray: ['lea', 'leo'] }],
    ['grouped', 'all players', [['lea']], { audience: 'all_players' }],
    ['none', 'all players', [], { audience: 'all_players' }],
    ['bob', 'all players', [], { audience: 'all_players' }],
    ['bob', 'all players, in the name of their coach,', [], { audience: 'all_players', coachId: 'ann' }],
  ]),
)('an announcement of %s (%s) for %s reaches %j', async (_, coach, _whom, reached, audience) => {
  const client = await clientOf(served.url(), coach);
  await client.call('addAnnouncement', { ...now, ...audience });
  expect(await recipients()).toEqual(reached);
});

test('an announcement reaches phones at once: as a notice, and in the list, where the player confirms it', async () => {
  await savePhone({ _id: 'leo', token: 'leos', service: 'APN' });
  await savePhone({ _id: 'lea', token: 'leas', service: 'GCM' });
  // Lea stays a recipient but must get no notice, so exactly one push is expected below.
  await players.updateOne({ _id: 'lea' }, { $set: { announcementsEnabled: false } });
  const [ann, phone] = [await clientOf(served.url(), 'ann'), await WireClient.connect(served.url())];
  await ann.subscribe('s', 'getMyAnnouncements', 'lions');
  await phone.subscribe('all', 'getAnnouncementsForPlayer', 'leo');
  await phone.subscribe('recent', 'getRecentUnreadAnnouncementsForPlayer', 'leo');

  // A date given with send_now must be ignored, which the comparison of sendDate with created
  // shows.
  const sendDate = new Date('2030-01-01');
  await ann.call('addAnnouncement', { ...now, audience: 'all_players', message: '🏃'.repeat(300), sendDate });
  await phone.next((message) => message.msg === 'added');
  const [arrived] = phone.documents();
  // The stored list holds lea and leo; the phone must see only its own player.
  expect(arrived).toMatchObject({ fields: { status: 'sent', playerArray: ['leo'], playersConfirmed: [] } });
  const [stored] = await announcements.find();
  expect(stored?.sendDate).toEqual(stored?.created);

  const announcementId = stored?._id ?? '';
  const payload = { announcementId, action: 'newAnnouncement' };
  const notice = { kind: 'push', to: 'leos', service: 'APN', subject: 'New Announcement', badge: 1, payload };
  // The push leaves through a job after the call has returned, so the check is repeated until it
  // is there.
  await vi.waitFor(async () => expect(await sent()).toEqual([{ ...notice, body: `${'🏃'.repeat(200)}…` }]));

  ann.documents();
  // Rex isn't a recipient, so this changes nothing. Lea's confirmation is stored, but leo's phone
  // sees only his own id in playersConfirmed and hears nothing of it.
  await phone.call('markAsReadForPlayer', { playerId: 'rex', announcementId });
  await phone.call('markAsReadForPlayer', { playerId: 'lea', announcementId });
  expect(phone.documents()).toEqual([]);
  await phone.call('markAsReadForPlayer', { playerId: 'leo', announcementId });
  // The announcement changes rather than disappears: with fewer than 30 sent, the phone's list
  // keeps confirmed ones.
  expect(phone.documents()).toMatchObject([{ msg: 'changed', fields: { playersConfirmed: ['leo'] } }]);
  // Confirming a second time, now through the coach, must not list leo twice.
  await ann.call('markAsReadForPlayer', { playerId: 'leo', announcementId });
  expect(ann.documents().at(-1)).toMatchObject({ fields: { playersConfirmed: ['lea', 'leo'] } });
  expect(await Announcement.getPlayerUnreadAnnouncements('leo')).toEqual([]);
});

test('an announcement for later waits for its time, also over a restart, and is new when it comes', async () => {
  const [ann, phone] = [await clientOf(served.url(), 'ann'), await WireClient.connect(served.url())];
  await phone.subscribe('s', 'getAnnouncementsForPlayer', 'leo');
  const later = { ...now, schedule: 'send_later', audience: 'all_players' };
  const sendDate = daysAfter(Date.now(), 3);
  await ann.call('addAnnouncement', { ...later, sendDate });
  expect(await Announcement.getMyUnsentAnnouncements('ann')).toMatchObject([{ status: 'new', sendDate }]);
  // Stopping and starting the jobs stands for a restart: the waiting announcement must survive it.
  await stopJobs();
  startJobs();
  // Without a time it goes at once, and by then the other one would have gone too.
  await ann.call('addAnnouncement', { ...later, message: 'No time chosen' });
  await phone.next((message) => message.msg === 'added');
  expect(phone.documents()).toMatchObject([{ fields: { message: 'No time chosen' } }]);

  // Only Date is faked, so real timers go on driving the jobs and connections while the clock
  // jumps three days to the due time.
  vi.useFakeTimers({ toFake: ['Date'], now: sendDate });
  await phone.next((message) => message.msg === 'added');
  expect(phone.documents()).toMatchObject([{ fields: { message: 'Bring water' } }]);
  // Subscribing and reading must happen before the real clock returns, as the one-day limit is
  // counted from the present. The announcement without a time is three days old by then and must
  // be missing.
  const opened = await WireClient.connect(served.url());
  await opened.subscribe('recent', 'getRecentUnreadAnnouncementsForPlayer', 'leo');
  const inAlert = await Announcement.getRecentUnreadPlayerAnnouncements('leo');
  vi.useRealTimers();
  expect(opened.documents()).toMatchObject([{ fields: { message: 'Bring water' } }]);
  expect(inAlert).toMatchObject([{ message: 'Bring water' }]);
  expect(await Announcement.getMyUnsentAnnouncements('ann')).toEqual([]);
});

test('an announcement for later reaches only players whom its coach still sees by then', async () => {
  const later = { ...now, schedule: 'send_later', audience: 'some_players' };
  const user = await users.get('some');
  // With jobs stopped, both announcements stay unsent although they are due at once, which leaves
  // time to change the players and coaches.
  await stopJobs();
  for (const coach of ['ann', 'some']) {
    const client = await clientOf(served.url(), coach);
    await client.call('addAnnouncement', { ...later, playerArray: ['leo', 'kit'] });
  }
  expect(await recipients()).toEqual([
    ['leo', 'kit'],
    ['leo', 'kit'],
  ]);
  await players.updateOne({ _id: 'kit' }, { $set: { coach: 'bob', teams: ['dogs'] } });
  await users.remove({ _id: 'some' });
  startJobs();
  await vi.waitFor(async () => expect(await announcements.count({ status: 'sent' })).toBe(2));
  // Kit now belongs to bob, so ann's announcement keeps only leo. The other coach is gone, so that
  // one keeps nobody, yet both count as sent.
  expect(await recipients()).toEqual([['leo'], []]);
  // The beforeEach above clears only announcements, so the coach and kit are restored here by
  // hand.
  if (user) await users.insert(user);
  await players.updateOne({ _id: 'kit' }, { $set: { coach: 'ann', teams: ['kites'] } });
});

test('a phone loads the unread announcements and the 30 that went out last, as all lists have them', async () => {
  const sentOn = (day: number, playersConfirmed: string[]): AnnouncementDoc => {
    const date = new Date(2026, 0, day);
    // They were planned in another order.
    const planned = new Date(2025, 0, 100 - day);
    const dates = { sendDate: date, created: planned, updated: planned };
    const toLea = { audience: 'all_players', coach: 'ann', status: 'sent' } as const;
    return {
      ...now,
      ...toLea,
      ...dates,
      _id: `day ${day}`,
      schedule: 'send_now',
      playersConfirmed,
      playerArray: ['lea'],
    };
  };
  // Day 3 is confirmed only by leo, who isn't a recipient, and so is the only one still unread by
  // lea.
  await announcements.insertMany(Array.from({ length: 40 }, (_, day) => sentOn(day, day === 3 ? ['leo'] : ['lea'])));
  const phone = await WireClient.connect(served.url());
  await phone.subscribe('s', 'getAnnouncementsForPlayer', 'lea');
  const days = phone.documents().flatMap((message) => ('id' in message ? Number(message.id?.slice(4)) : []));
  // Of days 0 to 39 the 30 newest are 10 to 39; day 3 is added as unread. The comparison is
  // numeric because a plain sort would put 10 before 3.
  expect(days.sort((a, b) => a - b)).toEqual([3, ...Array.from({ length: 30 }, (_, index) => index + 10)]);
  const lists = [Announcement.getPlayerAnnouncements('lea'), Announcement.getMySentAnnouncements('ann')];
  for (const [newest, next] of await Promise.all(lists)) expect([newest?._id, next?._id]).toEqual(['day 39', 'day 38']);
});
