/*
 * Runs the methods and publications for coaches and organisations against a test store, mostly
 * through clients on a real endpoint, so that the checks on who may call are tested along with the
 * work itself. Some tests call `Coach` and `Org` directly, where no client method leads to the
 * code. Refused calls are mostly recognised by what the store, the outbox or the client holds
 * afterwards.
 */
import { expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { useOutbox } from '../../../test/outbox';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { readSettings, useSettings } from '../../platform/settings.server';
import { orgs, users } from '../people/records.server';
import { Coach, coachMethods } from './coach.server';
import { Org, orgMethods, orgPublications } from './org.server';
import { userPublications } from './user.server';

const served = useEndpoint({
  methods: [becoming, coachMethods, orgMethods],
  publications: [userPublications, orgPublications],
});
useStore();
const takeOutbox = useOutbox();
useClubs();

test('a signed-in coach gets a link for a new password', async () => {
  const emails = [{ address: 'bob@club.example', verified: true }];
  await users.updateOne({ _id: 'bob' }, { $set: { emails } });
  // This connection belongs to nobody, so `signedIn` refuses the call and no mail may go out.
  await (await WireClient.connect(served.url())).call('sendResetPasswordEmail');
  expect(await takeOutbox()).toEqual([]);
  await (await clientOf(served.url(), 'bob')).call('sendResetPasswordEmail');
  expect(await takeOutbox()).toMatchObject([
    { to: 'bob@club.example', body: expect.stringContaining('/reset-password/') },
  ]);
});

test('a user sees its own record, without its login secrets', async () => {
  const client = await clientOf(served.url(), 'all');
  await users.updateOne({ _id: 'all' }, { $set: { username: 'all', 'services.password': 'secret' } });
  await client.subscribe('s', 'userData');
  // The expected fields leave out `services` and `created`, and `toEqual` fails if the publication
  // sends either of them.
  const { created: _, ...shown } = (await users.get('all', { fields: { _id: 0, services: 0 } })) ?? {};
  expect(client.documents()).toEqual([{ msg: 'added', collection: 'users', id: 'all', fields: shown }]);
  await users.updateOne({ _id: 'all' }, { $set: { isKioskModeProtected: true } });
  // The change reaches the client some time after the update is done, so the test has to wait for
  // its message before it looks.
  await client.next((message) => message.msg === 'changed');
  expect(client.documents()).toMatchObject([{ msg: 'changed', fields: { isKioskModeProtected: true } }]);
});

test('a coach joins an organisation that it has added, and no other', async () => {
  const bob = await clientOf(served.url(), 'bob');
  await bob.subscribe('s', 'getMyOrg');
  // Bob hasn't added this organisation, so the whole call is refused and his name and phone aren't
  // stored either.
  await bob.call('updateProfile', { firstName: 'Bob', phone: '123', orgId: 'zoo' });
  expect((await users.get('bob'))?.profile).toBeUndefined();

  const { result: orgId } = await bob.call('addOrg', { name: 'Kennel', shortName: '' });
  // The email is accepted as an argument, but `updateProfile` doesn't pass it on, which is why the
  // profile expected below has none.
  await bob.call('updateProfile', {
    firstName: 'Bob',
    lastName: 'Barker',
    phone: '123',
    email: 'b@club.example',
    orgId,
  });
  // Only the phone is given; names and organisation have to survive.
  await bob.call('updateProfile', { phone: '456' });
  expect((await users.get('bob'))?.profile).toEqual({ firstName: 'Bob', lastName: 'Barker', phone: '456', orgId });
  // The subscription was opened before the organisation existed, so it has to follow the user's
  // profile to the new one.
  expect(bob.documents()).toMatchObject([{ msg: 'added', id: orgId, fields: { name: 'Kennel' } }]);
  // The empty short name that was sent is left out of the record and not stored as empty text.
  expect(await orgs.get(String(orgId))).not.toHaveProperty('shortName');
  expect((await bob.call('getMyOrg', 'bob')).result).toMatchObject([{ name: 'Kennel' }]);
  // Ann's organisation isn't shown to Bob: the method answers a user who asks for somebody else
  // with nothing.
  expect((await bob.call('getMyOrg', 'ann')).result).toBeUndefined();
  expect((await bob.call('addOrg', {})).error).toMatchObject({ error: 400, reason: 'addOrg requires: name' });
});

test('only administrators see the names of all organisations', async () => {
  // Ann is signed in but has no administrator's role, and gets null for an answer.
  expect((await (await clientOf(served.url(), 'ann')).call('getOrgNames')).result).toBeNull();
  await users.insert({ _id: 'root', created: new Date(), role: 'brovik-admin' });
  const { result } = await (await clientOf(served.url(), 'root')).call('getOrgNames');
  expect(result).toContainEqual({ _id: 'zoo', name: 'Zoo' });
});

test('somebody who is not signed in can store no profile and no organisation', async () => {
  const client = await WireClient.connect(served.url());
  // Taken before the calls, as their answers aren't looked at: whatever they do, both collections
  // have to be the same afterwards.
  const stored = [await users.find(), await orgs.find()];
  await client.call('addProfile', { firstName: 'Nobody' });
  await client.call('updateProfile', { firstName: 'Nobody' });
  await client.call('addOrg', { name: 'Nowhere' });
  await client.subscribe('s', 'userData');
  expect([await users.find(), await orgs.find()]).toEqual(stored);
  expect(client.documents()).toEqual([]);
});

// Ann has an address of her own in each case, but it counts only if external mail is switched on.
// With neither setting the answer is undefined; falling back on the stored address is left to
// `mailAddressOf`.
test.each([
  [{ SEND_EXTERNAL_EMAIL: 'true', DEV_EMAIL: 'dev@maker.example' }, 'ann@club.example'],
  [{ DEV_EMAIL: 'dev@maker.example' }, 'dev@maker.example'],
  [{}, undefined],
])('with the settings %j a coach’s mail goes to %s', async (environment, address) => {
  useSettings(readSettings(environment));
  const emails = [{ address: 'ann@club.example', verified: true }];
  await users.updateOne({ _id: 'ann' }, { $set: { emails } });
  expect(await Coach.getEmailForCoach('ann')).toBe(address);
});

test('the time zone of a coach is undefined where none is set, and null where there is no such coach', async () => {
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': 'Asia/Tokyo' } });
  await users.insert({ _id: 'zoneless', created: new Date(), profile: {} });
  // A zone that isn't known is treated like none at all, so a caller never gets a name that it
  // can't calculate with.
  await users.insert({ _id: 'lost', created: new Date(), profile: { timezone: 'Etc/Unknown' } });
  expect(await Promise.all(['ann', 'zoneless', 'lost', 'nobody'].map(Coach.getTimezoneForCoach))).toEqual([
    'Asia/Tokyo',
    undefined,
    undefined,
    null,
  ]);
  // An empty id is a mistake of the caller and is rejected, unlike an id that nobody has.
  await expect(Coach.getTimezoneForCoach('')).rejects.toMatchObject({
    error: 'Coach.getTimezoneForCoach requires coachId parameter',
  });
});

// Ann's organisation is the zoo: as long as its record says nothing the answer is false, and
// setting the field there turns hers to true.
test("an organisation's reports go out as links where it says so", async () => {
  expect([await Org.enforceReportLinksOnly('ann'), await Org.enforceReportLinksOnly('some')]).toEqual([
    false,
    undefined,
  ]);
  await orgs.updateOne({ _id: 'zoo' }, { $set: { enforceReportLinksOnly: true } });
  expect(await Org.enforceReportLinksOnly('ann')).toBe(true);
});
