/*
 * Calls the methods and the publication for assistant coaches as clients do, over wire connections
 * to a served endpoint, and then checks the answers, the documents sent and the stored users. The
 * callers `add`, `update` and `remove` each connect as a given user and send one method call, so
 * the permission checks run as well as the work behind them. Mails aren't sent but collected in
 * `mails`, from which `accept` takes the newest enrolment token to sign in as the owner of an
 * address. The tests work on the same named users, so several of them undo their changes at the
 * end, and `beforeEach` resets the access of one user.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useClubs, withCoaches } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { Accounts, accountMethods } from '../../platform/accounts/accounts.server';
import { watchLogins } from '../../platform/accounts/logins.server';
import { sha256 } from '../../platform/accounts/sha256';
import { readSettings, useSettings } from '../../platform/settings.server';
import { users } from '../people/records.server';
import type { TeamAccessRecord } from '../people/roster';
import { teamPublications } from '../roster/team.server';
import { OtherCoaches, otherCoachesMethods, otherCoachesPublications } from './other-coaches.server';

/**
 * `vi.mock` is moved above the imports, and its factory uses `sendMail`. Both values must
 * therefore be hoisted too, or they wouldn't exist yet when the mail module is first loaded.
 */
const mails = vi.hoisted(() => [] as { to: string; text: string }[]);
const sendMail = vi.hoisted(() => vi.fn(async (mail: (typeof mails)[number]) => void mails.push(mail)));
// Only `sendMail` is replaced. The rest of the module stays real, because `addCoach` tests a
// failed invitation with `instanceof MayHaveArrived` and needs that class.
vi.mock('../../platform/outgoing/mail.server', async (load) => ({ ...(await load<object>()), sendMail }));

/**
 * `teamPublications` is served too, since some tests check through `getTeamsForCoach` which teams
 * an invited assistant gets to see.
 */
const served = useEndpoint({
  methods: [becoming, accountMethods, otherCoachesMethods],
  publications: [otherCoachesPublications, teamPublications],
});
useStore();
useClubs();

beforeAll(() => {
  useSettings(readSettings({}));
  watchLogins(served.endpoint().signOut);
});

/**
 * Defaults for both `add` and `update`. What a test passes is spread after them and wins, so a
 * case names only what matters to it.
 */
const usual = {
  firstName: 'Eve',
  lastName: 'Adams',
  teamId: 'lions',
  playerAccess: 'all_players',
  timezone: 'Asia/Tokyo',
};
/**
 * `mainCoach` and `addedBy` both name the caller, so those two checks of `may` pass for head
 * coaches and assistants alike. What is left to refuse a call is `coachOfTeam` and the checks in
 * `run`.
 */
const add = async (by: string, coach: object) =>
  (await clientOf(served.url(), by)).call('addCoach', { ...usual, mainCoach: by, addedBy: by, ...coach });
/**
 * The method requires an address, so one is made up from the assistant's id. It takes effect only
 * when the caller is the assistant's own head coach; for others `updateCoach` leaves the address
 * alone.
 */
const update = async (by: string, otherCoachId: string, coach: object) =>
  (await clientOf(served.url(), by)).call('updateCoach', {
    ...usual,
    emailAddress: `${otherCoachId}@club.example`,
    otherCoachId,
    updatingCoachId: by,
    ...coach,
  });
const remove = async (by: string, otherCoachId: string) =>
  (await clientOf(served.url(), by)).call('removeCoach', { otherCoachId });
const accessOf = async (userId: string) => (await users.get(userId))?.access;

test('an invited assistant signs in, sees the team, and stops seeing it the moment it is removed', async () => {
  const ann = await clientOf(served.url(), 'ann');
  await ann.subscribe('s', 'getOtherCoachesForTeam', 'lions');
  // `some_players` with an empty list opens nobody. `refuseNobody` throws before any account is
  // made, so the same address can be invited properly a few lines on.
  const nobody = { emailAddress: 'Eve@club.example', playerAccess: 'some_players', playerArray: [] };
  expect((await add('ann', nobody)).error).toMatchObject({ error: 'nobody-open' });
  // A name that a mail program could turn into a link. `inMail` replaces the dot with a space, so
  // "evil.example" arrives as "evil example".
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.firstName': 'Ann', 'profile.lastName': 'evil.example' } });
  await add('ann', { emailAddress: 'Eve@club.example' });
  expect(mails.at(-1)?.text).toContain(
    'Ann evil example invites you to Brovik, to see how the players of the team "Lions"',
  );
  const { _id: eveId } = (await Accounts.findByEmail('eve@club.example')) ?? { _id: '' };
  const listed = await ann.next((message) => message.msg === 'added' && message.id === eveId);
  expect(listed).toMatchObject({
    fields: {
      username: 'Eve@club.example',
      profile: { firstName: 'Eve', lastName: 'Adams', timezone: 'Asia/Tokyo' },
      role: 'other_coach',
      adminCoachId: 'ann',
      access: [{ teamId: 'lions', playerAccess: 'all_players', adminCoachId: 'ann' }],
    },
  });

  // `accept` compares the recipient exactly, so the address must be spelt as it was when added,
  // capital included.
  const eve = await accept('Eve@club.example');
  await eve.subscribe('s', 'getTeamsForCoach');
  const shown = eve.documents().flatMap((message) => ('id' in message ? `${message.msg} ${message.id}` : []));
  expect(shown.sort()).toEqual(['added ann', 'added lions']);

  // Ann is Eve's own head coach and nobody else has given her access, so the whole account goes,
  // not just the entry. Both open subscriptions must hear of it without asking again.
  await ann.call('removeCoach', { otherCoachId: eveId });
  await ann.next((message) => message.msg === 'removed' && message.id === eveId);
  await eve.next((message) => message.msg === 'removed' && message.id === 'lions');
  expect(await users.get(eveId)).toBeUndefined();
});

test('adding an assistant again adds only new access, the first access counts, and nobody adds themselves', async () => {
  const dan = await Accounts.create({ email: 'dan@club.example' });
  await users.updateOne({ _id: dan }, { $set: { role: 'other_coach', adminCoachId: 'ann', access: [] } });
  const some = { emailAddress: 'dan@club.example', playerAccess: 'some_players', playerArray: ['leo'] };
  // The second call adds an entry equal to the first, which `$addToSet` drops. The third differs
  // in `playerAccess` and is kept, which makes two entries for one team.
  for (const access of [some, some, { ...some, playerAccess: 'all_players' }]) await add('ann', access);
  // Dan has access to the team by now, so the call gets as far as `refuseMore`, which rejects it
  // because the address is his own. The added `groupArray` makes the entry differ from the stored
  // ones, so it would show up as a third if it were let through.
  await add(dan, { ...some, groupArray: ['cubs'] });
  expect((await accessOf(dan))?.map(({ playerAccess }) => playerAccess)).toEqual(['some_players', 'all_players']);
  expect(await OtherCoaches.getPlayerIdsToView(dan, 'lions')).toEqual(['leo']);
  await remove('ann', dan);
});

/** Signs in by the newest link that went to the address. */
async function accept(address: string): Promise<WireClient> {
  // Searches from the end, because an address can get several invitations and the tests mean the
  // latest.
  const token = mails.findLast(({ to }) => to === address)?.text.match(/enroll-account\/(\w+)/)?.[1];
  const client = await WireClient.connect(served.url());
  // The password is derived from the address. Tests can thus work out later which password was set
  // through which mailbox.
  const { error } = await client.call('resetPassword', token, { digest: sha256(address), algorithm: 'sha-256' });
  expect(error).toBeUndefined();
  return client;
}

test("no club can take over the account of another club's assistant", async () => {
  await add('ann', { emailAddress: 'ida@club.example' });
  const { _id: ida } = (await Accounts.findByEmail('ida@club.example')) ?? { _id: '' };
  const client = await accept('ida@club.example');

  // Ann gives the account an address that she reads: what its owner had of it ends, and hers is only what Ann opens.
  await update('ann', ida, { emailAddress: 'anns@club.example' });
  // This is the password that Ida set through her own address. It must stop working once the
  // account has moved to Ann's.
  const login = { user: { id: ida }, password: { digest: sha256('ida@club.example'), algorithm: 'sha-256' } };
  expect((await client.call('login', login)).error).toMatchObject({ error: 403 });
  await accept('anns@club.example');
  await update('ann', ida, { emailAddress: 'ida@club.example' });

  // Another club adds the same address. Ann's password, chosen meanwhile, is worth nothing.
  await add('bob', { emailAddress: 'ida@club.example', teamId: 'dogs' });
  // Now the password that was set through Ann's address. Bob's invitation made the account prove
  // its address again, which ended this one.
  login.password.digest = sha256('anns@club.example');
  expect((await client.call('login', login)).error).toMatchObject({ error: 403 });
  const shared = await users.get(ida);
  expect(shared?.access?.map(({ teamId }) => teamId)).toEqual(['lions', 'dogs']);
  // Since Bob's entry is there, `refuseShared` throws while the address is being changed, before
  // the access is written. The narrower `playerAccess` sent along must therefore be lost as well.
  const moved = await update('ann', ida, { emailAddress: 'anns@club.example', playerAccess: 'some_players' });
  expect(moved.error).toMatchObject({ error: 'shared-coach' });
  expect(await users.get(ida)).toEqual(shared);

  // Gives the profile an organisation so that its removal can be seen. When Ann lets go, Bob
  // becomes the head coach, and the old organisation must not stay behind.
  await users.updateOne({ _id: ida }, { $set: { 'profile.orgId': 'zoo' } });
  await remove('ann', ida);
  const bobs = await users.get(ida);
  expect(bobs).toMatchObject({ adminCoachId: 'bob', access: [{ teamId: 'dogs' }] });
  expect(bobs?.profile).not.toHaveProperty('orgId');
  await accept('ida@club.example');
  // Bob is now the own head coach and no other entries are left, so this time the account itself
  // is removed.
  await remove('bob', ida);
  expect(await users.get(ida)).toBeUndefined();
});

test('whoever signed up with somebody else’s address is signed out when a team invites that address', async () => {
  const squatter = await WireClient.connect(served.url());
  const password = { digest: sha256('mine'), algorithm: 'sha-256' };
  const { result } = await squatter.call('createUser', { email: 'joe@club.example', password });
  const { id: joe, token } = result as { id: string; token: string };
  // `addCoach` demands a new proof of the address only from accounts that are assistants, so the
  // fresh account is made one first.
  await users.updateOne({ _id: joe }, { $set: { role: 'other_coach', adminCoachId: 'ann', access: [] } });
  await add('bob', { emailAddress: 'joe@club.example', teamId: 'dogs' });
  const again = await WireClient.connect(served.url());
  expect((await again.call('login', { resume: token })).error).toMatchObject({ error: 403 });
  const owner = await accept('joe@club.example');
  // A team more doesn't sign out whoever has shown that the address is theirs.
  await add('ann', { emailAddress: 'joe@club.example' });
  // Uses the connection from before Ann's invitation: that it still gets teams shows that the
  // second invitation left the session alone.
  await owner.subscribe('s', 'getTeamsForCoach');
  const teamsShown = owner.documents().filter((message) => 'collection' in message && message.collection === 'teams');
  expect(teamsShown).toMatchObject([{ id: 'lions' }, { id: 'dogs' }]);
  await Accounts.remove(joe);
});

test('an assistant whose invitation could not be mailed is not added', async () => {
  // Fails just the next mail. A plain `Error` isn't `MayHaveArrived`, so `addCoach` removes the
  // account that it has just created.
  sendMail.mockRejectedValueOnce(new Error('The mail server is away'));
  expect((await add('ann', { emailAddress: 'fay@club.example' })).error).toMatchObject({ error: 500 });
  expect(await Accounts.findByEmail('fay@club.example')).toBeUndefined();
});

test('only its head coach changes an assistant’s name and address, and to no address in use', async () => {
  await add('ann', { emailAddress: 'gus@club.example' });
  await Accounts.create({ email: 'hal@club.example' });
  const { _id: gus } = (await Accounts.findByEmail('gus@club.example')) ?? { _id: '' };
  const before = await users.get(gus);

  // Differs from Hal's address only in case and still counts as taken. The access sent along must
  // not change either.
  const taken = await update('ann', gus, { emailAddress: 'HAL@club.example', playerAccess: 'some_players' });
  expect(taken.error).toMatchObject({ error: 403 });
  expect(await users.get(gus)).toEqual(before);

  const some = { playerAccess: 'some_players', playerArray: ['lea'] };
  // The user `all` coaches the team but isn't Gus's head coach: the access changes, while the name
  // and address sent along are ignored.
  await update('all', gus, { ...some, emailAddress: 'mine@club.example', firstName: 'Mine' });
  expect(await users.get(gus)).toEqual({ ...before, access: [{ ...before?.access?.[0], ...some }] });

  // A last name left undefined keeps the stored one, so "Adams" is still expected.
  await update('ann', gus, { ...some, emailAddress: 'august@club.example', firstName: 'August', lastName: undefined });
  expect(await users.get(gus)).toMatchObject({
    username: 'august@club.example',
    emails: [{ address: 'august@club.example' }],
    profile: { firstName: 'August', lastName: 'Adams', timezone: 'Asia/Tokyo' },
  });
  await remove('ann', gus);
});

const target = 'none';
/**
 * An entry without `playerAccess`. `updateCoach` still finds it and can replace it, yet its holder
 * is expected to see no assistants of the team.
 */
const before: TeamAccessRecord[] = [{ teamId: 'lions', adminCoachId: 'ann' }];

beforeEach(async () => {
  await users.updateOne({ _id: target }, { $set: { access: before } });
});

// `withCoaches` puts one more value ahead of each row, which the callback skips as `_`. Each row
// is tried twice, as a change for `target` and as an invitation to a new address, and both must
// decide alike.
test.each(
  withCoaches([
    ['all', 'all players', true, { playerAccess: 'all_players' }],
    ['all', 'a group', true, { playerAccess: 'player_groups', groupArray: ['cubs'] }],
    ['all', 'a player', true, { playerAccess: 'some_players', playerArray: ['leo'] }],
    // Kit belongs to the same head coach, but plays for another team.
    ['all', 'a player of another team', false, { playerAccess: 'some_players', playerArray: ['leo', 'kit'] }],
    ['some', 'all players', false, { playerAccess: 'all_players' }],
    ['some', 'a player whom it sees', true, { playerAccess: 'some_players', playerArray: ['leo'] }],
    ['some', 'a player whom it does not see', false, { playerAccess: 'some_players', playerArray: ['lea'] }],
    ['some', 'a group', false, { playerAccess: 'player_groups', groupArray: ['cubs'] }],
    ['grouped', 'its group', true, { playerAccess: 'player_groups', groupArray: ['cubs'] }],
    ['grouped', 'another club’s group', false, { playerAccess: 'player_groups', groupArray: ['cubs', 'pack'] }],
    ['grouped', 'a player of its group', true, { playerAccess: 'some_players', playerArray: ['lea'] }],
    ['grouped', 'all players', false, { playerAccess: 'all_players' }],
    ['ann', 'all players', true, { playerAccess: 'all_players' }],
    ['bob', 'all players', false, { playerAccess: 'all_players' }],
  ]),
)('%s (%s) may open %s to another assistant: %s', async (_, user, _what, allowed, access) => {
  const { result, error } = await update(user, target, access);
  expect(result).toBe(allowed ? 1 : undefined);
  // Whoever coaches the team hears why.
  const isAssistant = user !== 'bob';
  // Bob doesn't coach the team, so `may` turns him away before `refuseMore` runs, and he gets
  // neither a result nor an error.
  expect(error).toEqual(allowed || !isAssistant ? undefined : expect.objectContaining({ error: 'more-than-own' }));
  // `entryOf` fills in empty lists, and the entry keeps `ann` as `adminCoachId` even when an
  // assistant made the change.
  expect(await accessOf(target)).toEqual(
    allowed ? [{ ...before[0], playerArray: [], groupArray: [], ...access }] : before,
  );

  const emailAddress = `${user}-${JSON.stringify(access).replace(/\W/g, '')}@club.example`;
  await add(user, { emailAddress, ...access });
  expect((await Accounts.findByEmail(emailAddress)) !== undefined).toBe(allowed);
});

test('an assistant changes and removes neither itself nor others', async () => {
  const own = { playerAccess: 'some_players', playerArray: ['leo'] };
  const everybody = await users.find();
  // The three are stopped in different places. `all` and `some` may not change themselves, and as
  // assistants may not call `removeCoach`. Bob may call it, but he has given these users nothing
  // that could be taken away.
  for (const user of ['all', 'some', 'bob']) {
    await update(user, user, own);
    for (const other of ['all', 'grouped', 'ann']) await remove(user, other);
  }
  expect(await users.find()).toEqual(everybody);
});

test("a head coach sees another club's assistant on its own team, and takes back only what it gave", async () => {
  await users.updateOne({ _id: target }, { $set: { emails: [{ address: 'n@club.example', verified: true }] } });
  const entry: TeamAccessRecord = { teamId: 'dogs', playerAccess: 'all_players', adminCoachId: 'bob' };
  await users.updateOne({ _id: target }, { $push: { access: entry } });
  expect((await OtherCoaches.getOtherCoaches({ adminCoachId: 'bob', teamId: 'dogs' }))?.map(({ _id }) => _id)).toEqual([
    target,
  ]);
  // Bob isn't the own head coach of `target`, so only the entries with his id are pulled and the
  // account stays.
  await remove('bob', target);
  expect(await accessOf(target)).toEqual(before);
});

// Three kinds of answer: a list for an assistant with access, `null` for one without access to the
// team or with no team named, and `undefined` for whoever is no assistant, known or not.
test.each(
  withCoaches([
    ['all', 'lions', ['leo', 'lea']],
    ['all', undefined, null],
    ['some', 'lions', ['leo', 'kit']],
    ['grouped', 'lions', ['lea']],
    ['grouped', 'dogs', null],
    ['ann', 'lions', undefined],
    ['nobody', 'lions', undefined],
  ]),
)('%s (%s) is limited on the team %s to the players %j', async (_, user, teamId, seen) => {
  expect(await OtherCoaches.getPlayerIdsToView(user, teamId)).toEqual(seen);
});

test('an assistant learns how much of the team other assistants see, but not which players', async () => {
  const client = await clientOf(served.url(), 'grouped');
  await client.subscribe('s', 'getOtherCoachesForTeam', 'lions');
  const sent = client.documents().flatMap((doc) => (doc.msg === 'added' ? { id: doc.id, ...doc.fields } : []));
  const some = { teamId: 'lions', playerAccess: 'some_players', adminCoachId: 'ann' };
  // The entry is compared whole, so a `playerArray` sent along would fail here. The subscriber's
  // own entry, checked next, comes unabridged.
  expect(sent.find(({ id }) => id === 'some')).toHaveProperty('access', [some]);
  expect(sent.find(({ id }) => id === 'grouped')).toHaveProperty('access', await accessOf('grouped'));
});

test('of an assistant who works for two clubs, each club sees only the access that it gave', async () => {
  const own = await accessOf('some');
  const entry: TeamAccessRecord = {
    teamId: 'dogs',
    playerAccess: 'some_players',
    playerArray: ['rex'],
    adminCoachId: 'bob',
  };
  await users.updateOne({ _id: 'some' }, { $push: { access: entry } });
  const shown = async (coach: string, teamId: string) => {
    const client = await clientOf(served.url(), coach);
    await client.subscribe('s', 'getOtherCoachesForTeam', teamId);
    const sent = client.documents().find((doc) => doc.msg === 'added' && doc.id === 'some');
    return sent?.msg === 'added' ? sent.fields?.access : undefined;
  };
  // `all` is an assistant who sees the whole team, so it gets the same as its head coach: the
  // entries that Ann gave, player lists included, and not Bob's.
  for (const coach of ['ann', 'all']) expect(await shown(coach, 'lions')).toEqual(own);
  expect(await shown('bob', 'dogs')).toEqual([entry]);
  // One's own document isn't filtered by club, so both entries arrive.
  expect(await shown('some', 'dogs')).toEqual([...(own ?? []), entry]);
  // `beforeEach` resets only `target`, so this user's access is put back here.
  await users.updateOne({ _id: 'some' }, { $set: { access: own ?? [] } });
});

test('strangers and assistants without access see no assistants', async () => {
  for (const user of ['bob', target]) {
    const client = await clientOf(served.url(), user);
    await client.subscribe('s', 'getOtherCoachesForTeam', 'lions');
    expect(client.documents()).toEqual([]);
    expect(await OtherCoaches.getOtherCoaches({ adminCoachId: target, teamId: 'lions' })).toBeUndefined();
  }
});

test('a head coach can’t be added as an assistant, and whoever tries reads why', async () => {
  const email = 'head@club.example';
  // Created without the assistant role, which is what makes the answer an error. The second call,
  // to an address without an account, shows that Ann may otherwise invite.
  await Accounts.create({ username: email, email, profile: {} });
  expect(await add('ann', { emailAddress: email })).toMatchObject({ error: { error: 'head-coach' } });
  expect((await add('ann', { emailAddress: 'no-head@club.example' })).result).toBe(true);
});
