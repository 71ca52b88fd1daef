/*
 * Runs the sign-in of players by texted code over client connections to a served endpoint. A test
 * asks with createToken, takes the code out of the text that went, and answers with validateToken,
 * which gives false, a player's id or a list of teams to choose from. The client token ties a code
 * to the device that asked, so tests play several devices by changing it. The hook before the
 * tests gives leo a fresh phone number, which the helpers read from shared variables when they are
 * called.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { useOutbox } from '../../../test/outbox';
import { useStore } from '../../../test/store';
import { useTextService } from '../../../test/text-service';
import { useEndpoint, WireClient } from '../../../test/wire';
import { newId } from '../../platform/ids';
import { log } from '../../platform/log.server';
import { settings, useSettings } from '../../platform/settings.server';
import { query } from '../../platform/store/database.server';
import { players, teams, users } from '../people/records.server';
import { playerMethods } from './player.server';
import { hasSignedIn, noteCoachesOfPhones, playerVerificationMethods } from './player-verification.server';

const served = useEndpoint({ methods: [playerMethods, playerVerificationMethods], publications: [] });
useStore();
const takeOutbox = useOutbox({ ROOT_URL: 'https://club.example', TEST_NUMBER: '2025550000:123456' });
useClubs();
const texts = useTextService();

let phone: WireClient;
let phoneNumber: string;
/**
 * Counts up across the tests, so that codes and limits kept for one number don't reach the next
 * test. It starts above 2025550000, the number with a fixed code.
 */
let numbers = 2025550100;

beforeEach(async () => {
  phone = await WireClient.connect(served.url());
  phoneNumber = String(numbers++);
  await players.updateOne({ _id: 'leo' }, { $set: { cellPhone: phoneNumber } });
  await teams.updateOne({ _id: 'lions' }, { $set: { passcode: 'roar' } });
});

/**
 * Gives the whole reply, because some tests look at the error and others at the result. What is in
 * more comes last and so can replace the usual fields.
 */
const ask = async (clientToken: string, more: object = {}) =>
  phone.call('createToken', { phoneNumber, sendSMS: true, clientToken, ...more });

/** The code of the one text that has come. */
async function code(): Promise<string> {
  // The text may come after the reply to createToken, so this asks again until exactly one is
  // there. A test that leaves a text untaken makes its next call of this fail.
  const [message] = await vi.waitFor(async () => {
    const sent = await takeOutbox();
    expect(sent).toHaveLength(1);
    return sent;
  });
  const found = /^Brovik security code: (\d{6}) - Click link to verify: (.*)$/.exec(message?.body ?? '');
  expect(message).toMatchObject({ kind: 'text', to: `+1${phoneNumber}` });
  // The link must carry the same code as the text. Without a match both groups are undefined, and
  // this fails instead of passing on an empty code.
  expect(found?.[2]).toBe(`https://club.example/fn?c=${found?.[1]}`);
  return found?.[1] ?? '';
}

/**
 * Drops the error of a reply: a call that fails gives undefined, which equals neither false nor an
 * id.
 */
const answer = async (clientToken: string, serverToken: unknown) =>
  (await phone.call('validateToken', { phoneNumber, clientToken, serverToken, validationType: 'manual' })).result;

/**
 * Five digits, where codes have six, so it can't happen to be the right one.
 */
const wrong = '99999';

test('a code signs its player in, once, and only on the device that has asked for it', async () => {
  expect(await ask('device')).toEqual({ msg: 'result', id: '1' });
  const sent = await code();
  // Comes before the right answer to show that a try from another device doesn't use the code up.
  expect(await answer('other', sent)).toBe(false);
  expect(await answer('device', sent)).toBe('leo');
  expect(await answer('device', sent)).toBe(false);
});

test('a player’s phone number is found however the coach has written it', async () => {
  // Turns 2025550101 into (202) 555-0101.
  const written = phoneNumber.replace(/(...)(...)/, '($1) $2-');
  await players.updateOne({ _id: 'leo' }, { $set: { cellPhone: written } });
  expect(await ask('device')).toMatchObject({
    error: {
      error: 'error-number-not-found',
      reason: `Number ${phoneNumber} not found`,
      details: 'Cannot create player token',
    },
  });
  // The same number is found once a team and its passcode narrow the search. The code goes as a
  // number here, not as a string.
  await ask('device', { passcode: 'roar', teamId: 'lions' });
  expect(await answer('device', Number(await code()))).toBe('leo');
});

test('a player whose phone number is with two clubs can choose the team, and older apps get the first player', async () => {
  await players.updateMany({ _id: { $in: ['lea', 'rex'] } }, { $set: { cellPhone: phoneNumber } });
  // Ann has entered him twice.
  await players.updateOne({ _id: 'lea' }, { $set: { lastName: 'Young' } });
  await users.updateOne({ _id: 'ann' }, { $set: { profile: { firstName: 'Ann', lastName: 'Adams' } } });
  await users.updateOne({ _id: 'bob' }, { $set: { username: 'bob@dogs.example' } });
  // With choosesTeam the caller can take a list as the answer; the plain answer helper leaves it
  // out, as older apps do.
  const choose = async (serverToken: string, more: object = {}) =>
    (await phone.call('validateToken', { phoneNumber, clientToken: 'device', serverToken, choosesTeam: true, ...more }))
      .result;
  await ask('device');
  const sent = await code();
  expect(await choose(wrong)).toBe(false);
  // Three players have the number, but leo and lea share a last name and a team and so make one
  // entry.
  const offered = [
    { playerId: 'leo', teamName: 'Lions', coachName: 'Ann Adams' },
    { playerId: 'rex', teamName: 'Dogs', coachName: 'bob@dogs.example' },
  ];
  expect(await choose(sent)).toEqual(offered);
  // An id that isn't among those offered brings the list again and leaves the code usable.
  // Choosing rex then spends it, even for leo.
  expect(await choose(sent, { playerId: 'kit' })).toEqual(offered);
  expect(await choose(sent, { playerId: 'rex' })).toBe('rex');
  expect(await choose(sent, { playerId: 'leo' })).toBe(false);

  await ask('device');
  expect(await answer('device', await code())).toBe('leo');
  await players.updateOne({ _id: 'rex' }, { $unset: { cellPhone: true } });
  await ask('device');
  const last = await code();
  // With rex's number gone one team is left. Naming rex still doesn't sign in anybody else, while
  // naming nobody signs in leo without a choice.
  expect(await choose(last, { playerId: 'rex' })).toEqual([offered[0]]);
  expect(await choose(last)).toBe('leo');

  // It was his sister.
  await players.updateOne({ _id: 'lea' }, { $set: { lastName: 'Abbot' } });
  await ask('device');
  const shared = await code();
  // Different last names on one team are two people, so the entries now carry the name that tells
  // them apart.
  expect(await choose(shared)).toEqual([
    { ...offered[0], playerName: 'Young' },
    { ...offered[0], playerId: 'lea', playerName: 'Abbot' },
  ]);
  expect(await choose(shared, { playerId: 'lea' })).toBe('lea');
  await players.updateOne({ _id: 'lea' }, { $unset: { cellPhone: true } });
});

test('phones that signed in with an earlier version are known to the coaches who have them', async () => {
  await players.updateOne({ _id: 'leo' }, { $set: { cellPhone: phoneNumber.replace(/(...)/, '($1) ') } });
  await ask('device', { passcode: 'roar', teamId: 'lions' });
  expect(await answer('device', await code())).toBe('leo');
  // Takes the field out of all stored verifications, as if they had been written before it
  // existed.
  await query(`update playerverification set doc = doc - 'coaches'`);
  const isKnownTo = (coach: string) => hasSignedIn({ cellPhone: phoneNumber, coach });
  expect(await isKnownTo('ann')).toBe(false);
  await noteCoachesOfPhones();
  // Bob is asked about too, since filling in every coach would also satisfy the check for Ann.
  expect([await isKnownTo('ann'), await isKnownTo('bob')]).toEqual([true, false]);
});

test('the test number signs in with its own code and gets no text', async () => {
  phoneNumber = '2025550000';
  // The hook has already stored another number for leo, so changing the variable alone would not
  // be enough.
  await players.updateOne({ _id: 'leo' }, { $set: { cellPhone: phoneNumber } });
  await ask('device');
  expect(await answer('device', wrong)).toBe(false);
  expect(await answer('device', '123456')).toBe('leo');
  expect(await takeOutbox()).toEqual([]);
});

test('five wrong codes make those of that device useless, and nobody else is locked out', async () => {
  await ask('thief');
  const stolen = await code();
  await ask('device');
  const own = await code();
  // All at once, from links that don't wait for each other.
  const links = await Promise.all(Array.from({ length: 5 }, () => WireClient.connect(served.url())));
  const guess = { phoneNumber, clientToken: 'thief', serverToken: wrong };
  // The guesses overlap on five connections. If the count of failures were read and written back
  // separately, some could be lost and the code would still work below.
  for (const { result } of await Promise.all(links.map((link) => link.call('validateToken', guess)))) {
    expect(result).toBe(false);
  }
  expect(await answer('thief', stolen)).toBe(false);
  expect(await answer('device', own)).toBe('leo');

  // Somebody else has used up the number's codes, but not those of the phone that was its player's before.
  const answers = [];
  // Each request names a new device, so a limit per device would not stop them. False means
  // refused; a request that is accepted has no result.
  for (let i = 0; i < 12; i++) answers.push((await ask(newId())).result);
  expect(answers.filter((result) => result !== false).length).toBeLessThan(5);
  expect(answers.at(-1)).toBe(false);
  // Takes the texts of the accepted requests away, as code() below needs to find exactly one.
  await vi.waitFor(async () => expect((await takeOutbox()).length).toBeGreaterThan(0));
  expect((await ask('device')).result).toBeUndefined();
  expect(await answer('device', await code())).toBe('leo');
});

test('a code that the text service refuses once comes a moment later; if none goes, the player reads so and can ask again', async () => {
  const failures = vi.spyOn(log, 'error').mockImplementation(() => {});
  const usual = settings();
  useSettings({ ...usual, textUrl: texts.url() });
  onTestFinished(() => void useSettings(usual));
  texts.answer({ status: 503 });
  expect(await ask('device')).not.toHaveProperty('error');
  // Two equal requests mean that the second try sends the same code, not a new one.
  const [first, second, ...more] = texts.asked();
  expect(more).toEqual([]);
  expect(second).toEqual(first);
  expect(await answer('device', /\d{6}/.exec(second?.body ?? '')?.[0])).toBe('leo');

  // With the one that went these are as many as a phone gets in a row.
  texts.answer(...Array.from({ length: 100 }, () => ({ status: 402 })));
  const phones = await Promise.all(Array.from({ length: 4 }, () => WireClient.connect(served.url())));
  const wanted = { phoneNumber, sendSMS: true, clientToken: 'other' };
  for (const { error } of await Promise.all(phones.map((link) => link.call('createToken', wanted)))) {
    expect(error?.reason).toMatch(/^The text .* could not be sent/);
  }
  expect(failures.mock.lastCall?.map(String).join()).toMatch(/The text service .* player leo: 402/);
  texts.answer();
  // The four failed requests must not count towards the limit, or this one would be refused with
  // false.
  expect((await ask('other')).result).toBeUndefined();
  expect(texts.asked()).toHaveLength(1);
});

test('a new player joins with the passcode of the team, once for each proof of the number', async () => {
  await players.updateOne({ _id: 'leo' }, { $unset: { cellPhone: true } });
  // A stranger has written the number on a roster so that only its digits are found.
  await players.updateOne({ _id: 'rex' }, { $set: { cellPhone: phoneNumber.replace(/(...)/, '$1-') } });
  // Names bob as the coach although the team is Ann's; the stored player must get the coach from
  // the team.
  const join = async (more: object = {}, link = phone) => {
    const player = { lastName: 'New', cellPhone: phoneNumber, teamId: 'lions', coachId: 'bob', clientToken: 'device' };
    return (await link.call('addPlayer', { ...player, ...more })).result;
  };
  for (const passcode of [undefined, '', 'meow']) {
    expect(await ask('device', { passcode, teamId: 'lions' })).toHaveProperty('error');
  }
  await ask('device', { passcode: 'roar', teamId: 'lions' });
  expect(await join()).toBeUndefined();
  // No player has the number yet, so there is nobody to sign in, but the right code still proves
  // the number for the joins below.
  expect(await answer('device', await code())).toBe(false);

  // Each try changes one part of what was proved. None may use up the proof, which the next step
  // needs.
  for (const other of [{ teamId: 'dogs' }, { clientToken: 'other' }, { clientToken: null }, { cellPhone: '1' }]) {
    expect(await join(other)).toBeUndefined();
  }
  // Two joins race for one proof: one gets an id, the other undefined, which the filter drops.
  const twice = await Promise.all([join(), join({}, await WireClient.connect(served.url()))]);
  const [playerId, ...more] = twice.filter(Boolean);
  expect(more).toEqual([]);
  expect(await players.get(String(playerId))).toMatchObject({ coach: 'ann', teams: ['lions'], cellPhone: phoneNumber });
  expect(await players.get(String(playerId))).not.toHaveProperty('clientToken');

  await players.updateOne({ _id: 'rex' }, { $unset: { cellPhone: true } });
  await ask('device');
  expect(await answer('device', await code())).toBe(playerId);
});
