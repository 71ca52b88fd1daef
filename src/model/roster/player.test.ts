/*
 * Sends calls and subscriptions over a connection to a served endpoint, or calls `Player`
 * directly, and then often reads the collections to see what was really stored. The expected
 * values rest on the club data: lea and leo are on the lions, kit on the kites, rex on the dogs;
 * ann coaches the first two teams and bob the dogs, while 'all', 'some', 'grouped' and 'none' are
 * assistants with different access to ann's players. Several tests end by putting back the records
 * they changed, so a new step that writes needs the same care.
 */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { useClubs, withCoaches } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { readSettings, useSettings } from '../../platform/settings.server';
import { groups, players, teams, users } from '../people/records.server';
import type { PlayerDoc } from '../people/roster';
import { moveTokens, phoneOf } from './phones.server';
import { Player, playerMethods, playerPublications } from './player.server';

const served = useEndpoint({ methods: [becoming, playerMethods], publications: [playerPublications] });
useStore();

useClubs();

// `withCoaches` puts a description before each row, hence four parameters for three values. The
// ids stand in order of last name: lea Abbot, kit Miller, leo Young. Access isn't the same as
// being on the team: 'some' gets kit through the lions, though kit plays for the kites, because
// its chosen players count. 'grouped' gets lea but not rex, who is in the group cubs too but is
// bob's player.
test.each(
  withCoaches([
    ['ann', 'lions', ['lea', 'leo']],
    ['ann', undefined, ['lea', 'kit', 'leo']],
    ['ann', 'dogs', []],
    ['all', 'lions', ['lea', 'leo']],
    ['all', 'kites', []],
    ['some', 'lions', ['kit', 'leo']],
    ['grouped', 'lions', ['lea']],
    ['none', 'lions', []],
    ['bob', 'dogs', ['rex']],
    ['bob', 'lions', []],
    ['nobody', 'lions', []],
  ]),
)('%s (%s) gets of the team %s the players %j, by call and by subscription', async (_, coach, team, ids) => {
  const client = await clientOf(served.url(), coach);
  const { result } = await client.call('getMyPlayersCS', coach, team, 'promise');
  expect((result as { _id: string }[]).map(({ _id }) => _id)).toEqual(ids);
  await client.subscribe('s', 'getMyPlayers', team);
  // The call above must answer in order, but documents of a subscription may come in any, so both
  // sides are sorted. `[...ids]` copies the row first, because `sort` works in place.
  expect(
    client
      .documents()
      .map((message) => 'id' in message && message.id)
      .sort(),
  ).toEqual([...ids].sort());
});

// The team says through which access the coach looks, not where the player must be: 'all' and
// 'some' find kit by way of the lions, though kit isn't on them. Without a team the same limits
// hold, so 'some' still doesn't find lea.
test.each(
  withCoaches([
    ['ann', 'leo', undefined, true],
    ['ann', 'rex', 'lions', false],
    ['all', 'kit', 'lions', true],
    ['some', 'kit', 'lions', true],
    ['some', 'lea', 'lions', false],
    ['grouped', 'lea', 'lions', true],
    ['grouped', 'rex', 'lions', false],
    ['none', 'lea', 'lions', false],
    ['all', 'leo', undefined, true],
    ['grouped', 'lea', undefined, true],
    ['some', 'lea', undefined, false],
    ['grouped', 'rex', undefined, false],
  ]),
)('%s (%s) finds the player %s on the team %s: %s', async (_, coach, player, team, seen) => {
  expect((await Player.getPlayer(player, coach, team))?._id).toBe(seen ? player : undefined);
});

test('the players that an assistant has open follow changes of its groups and its access', async () => {
  const client = await clientOf(served.url(), 'grouped');
  await client.subscribe('s', 'getMyPlayers', 'lions');
  // Reading empties the list: each expectation below names just what came since the previous one,
  // so an unexpected extra message fails the test.
  const ids = () => client.documents().map((message) => 'id' in message && `${message.msg} ${message.id}`);
  expect(ids()).toEqual(['added lea']);
  const arrived = (msg: string, id: string) =>
    client.next((message) => message.msg === msg && 'id' in message && message.id === id);

  await Player.addPlayerToGroup('cubs', 'leo');
  await arrived('added', 'leo');
  expect(ids()).toEqual(['added leo']);
  await Player.removePlayerFromGroup('cubs', 'leo');
  await arrived('removed', 'leo');
  expect(ids()).toEqual(['removed leo']);
  await users.updateOne({ _id: 'grouped' }, { $set: { 'access.0.playerAccess': 'all_players' } });
  await arrived('added', 'leo');
  await users.updateOne({ _id: 'grouped' }, { $set: { access: [] } });
  // lea goes first and leo last, so waiting for leo is enough for all three messages since the
  // last reading to be there.
  await arrived('removed', 'leo');
  expect(ids()).toEqual(['added leo', 'removed lea', 'removed leo']);
  await users.updateOne(
    { _id: 'grouped' },
    {
      $set: { access: [{ teamId: 'lions', playerAccess: 'player_groups', groupArray: ['cubs'], adminCoachId: 'ann' }] },
    },
  );
});

test('nobody without access reads or changes the players of a club', async () => {
  const before = [await players.find(), await groups.find()];
  // bob coaches another club, 'none' is an assistant without access, and the third client never
  // signs in.
  const strangers = [
    await clientOf(served.url(), 'bob'),
    await clientOf(served.url(), 'none'),
    await WireClient.connect(served.url()),
  ];
  for (const client of strangers) {
    const answers = [
      await client.call('updatePlayer', 'leo', { lastName: 'Stolen' }),
      await client.call('removePlayer', 'leo'),
      await client.call('addPlayerToGroup', 'cubs', 'leo'),
      await client.call('removePlayerFromGroup', 'cubs', 'lea'),
      await client.call('addPlayer', { lastName: 'New', teamId: 'lions', coachId: 'ann' }),
      await client.call('addPlayer', { lastName: 'New', teamId: 'lions' }),
      await client.call('addPlayerByCSV', { teamId: 'lions', contents: 'LastName,FirstName\nNew' }),
      await client.call('getMyPlayersCS', 'ann', 'lions'),
      await client.call('getPlayersInOrg', { userId: 'ann' }),
      await client.call('getPlayerByTransmitterId', { transmitterId: 'tap-leo' }),
      await client.call('getPlayerTransmitterId', { playerId: 'leo' }),
      await client.call('getPlayerTransmitterIdAndExternalHR', { playerId: 'leo' }),
    ];
    // A refused call gives neither a result nor an error, so the answer doesn't tell whether the
    // player exists. The id is dropped because it differs from call to call.
    for (const { id: _, ...answer } of answers) expect(answer).toEqual({ msg: 'result' });
  }
  expect([await players.find(), await groups.find()]).toEqual(before);
});

test('a player goes only to teams and coaches that the caller acts for', async () => {
  const ann = await clientOf(served.url(), 'ann');
  // Well formed but not permitted: the call answers without an error and changes nothing. One team
  // that ann doesn't act for is enough to drop the update. Malformed fields, as in the next loop,
  // get the error 400 instead.
  for (const fields of [{ teams: ['lions', 'dogs'] }, { teams: ['lions', 'gone'] }, { coach: 'bob' }]) {
    expect(await ann.call('updatePlayer', 'leo', fields)).not.toHaveProperty('error');
  }
  for (const fields of [{ _id: 'x' }, { 'teams.0': 'dogs' }, { $set: 1 }, { teams: 'dogs' }, { firstName: {} }]) {
    expect(await ann.call('updatePlayer', 'leo', fields)).toMatchObject({ error: { error: 400 } });
  }
  expect(await players.get('leo')).toMatchObject({ coach: 'ann', teams: ['lions'], lastName: 'Young' });

  await ann.call('updatePlayer', 'leo', { teams: ['lions', 'kites'], playerNumber: '7', coach: 'ann', mood: 'good' });
  expect(await players.get('leo')).toMatchObject({ teams: ['lions', 'kites'], playerNumber: '7', mood: 'good' });
  // The import test below lists the players of the kites, so leo has to leave them again. The
  // number and the mood stay.
  await ann.call('updatePlayer', 'leo', { teams: ['lions'] });
});

test("what an assistant adds belongs to the team's head coach, and a removed player leaves its groups", async () => {
  const assistant = await clientOf(served.url(), 'all');
  // The assistant names itself as coach, yet the stored coach is ann, who heads the lions.
  const { result } = await assistant.call('addPlayer', { lastName: 'New', coachId: 'all', teamId: 'lions' });
  const added = String(result);
  expect(await players.get(added)).toEqual({
    _id: added,
    lastName: 'New',
    coach: 'ann',
    teams: ['lions'],
    created: expect.any(Date),
  });
  await assistant.call('addPlayerToGroup', 'cubs', added);
  await assistant.call('addPlayerToGroup', 'cubs', added);
  expect((await groups.get('cubs'))?.players).toEqual(['lea', 'rex', added]);
  await assistant.call('removePlayer', added);
  expect((await groups.get('cubs'))?.players).toEqual(['lea', 'rex']);
  expect(await players.get(added)).toBeUndefined();
});

test('an assistant with chosen players sees a player whom it adds, and gains sight of no other', async () => {
  // Adding a player can widen an assistant's chosen list or its group, so both collections are
  // remembered here and written back at the end.
  const before = [await users.find(), await groups.find()] as const;
  const named = async (client: WireClient, coach: string) =>
    ((await client.call('getMyPlayersCS', coach, 'lions')).result as PlayerDoc[]).map(({ lastName }) => lastName);
  for (const [coach, own] of [
    ['some', ['Miller', 'Young']],
    ['grouped', ['Abbot']],
  ] as const) {
    const client = await clientOf(served.url(), coach);
    const { result } = await client.call('addPlayer', { lastName: 'One', teamId: 'lions' });
    await client.call('addPlayerByCSV', { contents: 'LastName,FirstName\nTwo\nThree', teamId: 'lions' });
    // Both ways of adding must give sight of the new players. For 'grouped' the sorted names are
    // Abbot, One, Three, Two.
    expect(await named(client, coach)).toEqual([...own, 'One', 'Two', 'Three'].sort());
    // Picks the one of the two whom this coach can't see: the condition holds for lea with 'some'
    // and for leo with 'grouped'. The three calls must have no effect; if 'grouped' could put leo
    // into cubs, leo would turn up in the list that is read afterwards.
    for (const hidden of ['leo', 'lea'].filter((playerId) => (playerId === 'lea') === (coach === 'some'))) {
      await client.call('addPlayerToGroup', 'cubs', hidden);
      await client.call('updatePlayer', hidden, { lastName: 'Changed' });
      await client.call('removePlayer', hidden);
    }
    await client.call('updatePlayer', String(result), { lastName: 'Own' });
    expect(await named(client, coach)).toEqual([...own, 'Own', 'Two', 'Three'].sort());
    await players.remove({ lastName: { $in: ['Own', 'Two', 'Three'] } });
  }
  for (const user of before[0]) await users.updateOne({ _id: user._id }, { $set: { access: user.access } });
  for (const { _id, players: listed } of before[1]) await groups.updateOne({ _id }, { $set: { players: listed } });
});

test('an imported file of players is stored before the answer, or refused as a whole', async () => {
  const ann = await clientOf(served.url(), 'ann');
  const file = (contents: string) => ann.call('addPlayerByCSV', { contents, teamId: 'kites' });
  const added = () => players.find({ teams: 'kites', _id: { $ne: 'kit' } }, { fields: { _id: 0, created: 0 } });

  expect(await file('LastName,FirstName,PhoneNumber\n')).not.toHaveProperty('error');
  // The open quote spoils the last row, and the readable row before it must not be stored either,
  // which the empty list further down proves.
  expect(await file('LastName,FirstName\nWhole,Row\n"Half,Row')).toMatchObject({
    error: { error: 'unreadable-table' },
  });
  // Surname and First name are accepted spellings, so only the other column is reported missing.
  // Name stands for neither.
  for (const [header, missing] of [
    ['Name,PhoneNumber', '"LastName" or "FirstName"'],
    ['Surname,Mobile', '"FirstName"'],
    ['First name,Mobile', '"LastName"'],
  ]) {
    const refusal = { error: 'unreadable-table', reason: `The file has no column ${missing}` };
    expect(await file(`${header}\nAda,5551234567`)).toMatchObject({ error: refusal });
  }
  // Too many digits, too few, and exponent notation, which is refused even where it yields ten
  // digits: 5.5501012E+09 is 5550101200, but the notation may already have rounded the number.
  for (const phone of ['+44 20 7946 0958 12', '12345', '5.55010E+09', '5.5501012E+09']) {
    // The header is row 1 and the blank row counts too: Short is row 2, the blank one row 3 and
    // Wrong row 4.
    expect(await file(`LastName,PhoneNumber,FirstName\nShort,\n,\nWrong,${phone}`)).toMatchObject({
      error: { error: 'wrong-number', reason: expect.stringMatching(/row 4 has the phone number .* of Wrong/) },
    });
  }
  expect(await added()).toEqual([]);

  // Has a byte order mark, CRLF line ends, a column that isn't stored, a comma inside quotes and
  // stray spaces. Once trimmed, the last two rows are the same player, so three rows give two
  // imported players, one of them without a number.
  const stored = await file(
    '\uFEFFPhoneNumber,LastName,Shoe,FirstName\r\n+1 (555) 123-4567,"O\'Hara, jr.",42, Ada\r\n,Short\r\n,Short \r\n',
  );
  expect(stored.result).toEqual({ imported: 2, known: 0, withoutNumber: 1, numbered: 0 });
  const common = { coach: 'ann', teams: ['kites'], playerNumber: null };
  expect(await added()).toEqual([
    { ...common, firstName: 'Ada', lastName: "O'Hara, jr.", cellPhone: '5551234567' },
    { ...common, lastName: 'Short', cellPhone: '' },
  ]);

  // The same list in another coach's spelling, with one more player, sent twice at once.
  const longer = 'Last Name,first name,Phone number\n"o\'hara, jr.",ADA,555-123-4567\nShort\nShort,,5551234568\n';
  const all = await clientOf(served.url(), 'ann');
  const answers = await Promise.all([file(longer), all.call('addPlayerByCSV', { contents: longer, teamId: 'kites' })]);
  // Either file may go first, but the second must see what the first stored. The first imports one
  // player, because only one of the two rows called Short can be the Short without a number; the
  // second then knows all three. If both looked before either stored, that player would exist
  // twice.
  expect(answers.map(({ result }) => result)).toEqual(
    expect.arrayContaining([
      { imported: 1, known: 2, withoutNumber: 0, numbered: 0 },
      { imported: 0, known: 3, withoutNumber: 0, numbered: 0 },
    ]),
  );
  expect(await added()).toHaveLength(3);
  await players.remove({ coach: 'ann', lastName: { $in: ["O'Hara, jr.", 'Short'] } });
});

const names = 'Last Name,First Name';
const number = '5551234567';

const numberColumns =
  'Phone,MOBILE,Cell Phone,Mobile Phone,Mobile Number,Cell,Cell Number,Phone No.,Telephone,Tel.'.split(',');

// An empty cell gives way to a filled one, whichever column comes first. Where two numbers differ,
// 5559999999 under Phone loses to the one under Phone Number, and under Telephone to the one under
// Mobile.
test.each([
  ...numberColumns.map((column) => ({ header: `${names},${column}`, cells: number })),
  { header: `${names},Phone,Mobile`, cells: `${number},` },
  { header: `${names},Mobile,Phone`, cells: `,${number}` },
  { header: `${names},Phone,Phone`, cells: `${number},` },
  { header: `${names},Phone,Phone Number`, cells: `5559999999,${number}` },
  { header: `${names},Telephone,Mobile`, cells: `5559999999,${number}` },
  { header: 'Surname,Forename,Mobile', cells: number },
  { header: 'Family Name,Given name,Mobile', cells: number },
])('a file of players may have the columns "$header"', async ({ header, cells }) => {
  const ann = await clientOf(served.url(), 'ann');
  await ann.call('addPlayerByCSV', { contents: `${header}\nDialled,Ada,${cells}`, teamId: 'kites' });
  expect(await players.findOne({ lastName: 'Dialled' })).toMatchObject({ firstName: 'Ada', cellPhone: number });
  await players.remove({ lastName: 'Dialled' });
});

test('who is on the team without a number gets it from a file, if nobody else can be meant', async () => {
  // Writes straight to the collection. Ada gets no number at all and Bea an empty one, and an
  // import must treat both as lacking a number.
  const add = (firstName: string, cellPhone?: string) =>
    players.insert({ firstName, lastName: 'Roe', cellPhone, coach: 'ann', teams: ['lions'], created: new Date() });
  const [ada, bea] = [await add('Ada'), await add('Bea', '')];
  for (const name of ['Cleo', 'Cleo', 'Dora']) await add(name);
  await add('Eve', '5550000005');
  // Two Cleos share one row, and one Dora has two rows, so in neither case is it clear who is
  // meant. Eve's number differs from the stored one.
  const rows = ['ADA,5550000001', 'Bea,5550000002', 'Cleo,5550000003', 'Dora,5550000004', 'Dora,5550000014'];
  const contents = [
    'Last name,First name,Tel.',
    ...[...rows, 'Eve,5550000015', 'Fay,', 'Gil,5550000007'].map((row) => `Roe,${row}`),
  ];
  const numbers = async (firstName: string) =>
    (await players.find({ lastName: 'Roe', firstName })).map(({ cellPhone = '' }) => cellPhone);

  // Who may not change a player gives him no number, with which anybody could sign in as him.
  const some = await clientOf(served.url(), 'some');
  const [header, first] = contents;
  const file = { contents: `${header}\n${first}`, teamId: 'lions' };
  expect((await some.call('addPlayerByCSV', file)).result).toMatchObject({ imported: 1, numbered: 0 });
  expect(await players.get(ada)).not.toHaveProperty('cellPhone');
  await players.remove({ firstName: 'ADA' });
  // This Gil is on the lions and has no number, but he is bob's player, so ann's import must make
  // another Gil.
  const guest = { firstName: 'Gil', lastName: 'Roe', coach: 'bob', teams: ['dogs', 'lions'], created: new Date() };
  const ofAnotherCoach = await players.insert(guest);

  const ann = await clientOf(served.url(), 'ann');
  const importing = async () =>
    (await ann.call('addPlayerByCSV', { contents: contents.join('\n'), teamId: 'lions' })).result;
  // Of eight rows, Ada's and Bea's fill in a number and the other six make new players, of whom
  // only Fay has no number.
  expect(await importing()).toEqual({ imported: 6, known: 0, withoutNumber: 1, numbered: 2 });
  expect(await players.get(ada)).toMatchObject({ firstName: 'Ada', cellPhone: '5550000001' });
  expect(await players.get(bea)).toMatchObject({ cellPhone: '5550000002' });
  expect(await players.get(ofAnotherCoach)).not.toHaveProperty('cellPhone');
  expect(await numbers('Cleo')).toEqual(['', '', '5550000003']);
  expect(await numbers('Dora')).toEqual(['', '5550000004', '5550000014']);
  // Now each row finds its player, even Fay's; withoutNumber is 0 because it counts new players
  // only.
  expect(await importing()).toEqual({ imported: 0, known: 8, withoutNumber: 0, numbered: 0 });
  await players.remove({ lastName: 'Roe' });
});

test("a phone reads its player's record and surveys, and no answer shows the token for its notices", async () => {
  const phone = await WireClient.connect(served.url());
  await phone.call('saveToken', 'leo', 'token', 'GCM');
  expect(await phoneOf('leo')).toMatchObject({ token: 'token', service: 'GCM' });
  const { result } = await phone.call('getPlayerById', { playerId: 'leo' });
  expect(result).toMatchObject({ _id: 'leo', lastName: 'Young' });
  expect(result).toHaveProperty('push', { service: 'GCM' });
  expect(await phone.call('getSurveys', 'leo')).toMatchObject({ result: [] });
  await phone.call('logoutPlayer', 'leo');
  expect(await players.get('leo')).not.toHaveProperty('push');
  expect(await phoneOf('leo')).toBeUndefined();
});

test('a phone shows the notices of whoever signed in on it last', async () => {
  const phone = await WireClient.connect(served.url());
  await phone.call('saveToken', 'leo', 'shared', 'APN');
  await phone.call('saveToken', 'lea', 'shared', 'APN');
  // A token belongs to one player at a time: saving it for lea takes it from leo, both in the
  // phone's record and in the player's own.
  expect(await phoneOf('leo')).toBeUndefined();
  expect(await players.get('leo')).not.toHaveProperty('push');
  expect(await phoneOf('lea')).toMatchObject({ token: 'shared' });
  await phone.call('saveToken', 'lea', 'shared', 'APN');
  expect((await players.get('lea'))?.push).toEqual({ service: 'APN' });
  await Player.logoutPlayer('lea');
});

test('the token of a phone in an old record of a player is moved to where no page reads it', async () => {
  await players.updateOne({ _id: 'leo' }, { $set: { 'push.token': 'old', 'push.service': 'APN' } });
  await moveTokens();
  expect(await phoneOf('leo')).toMatchObject({ token: 'old', service: 'APN' });
  expect((await players.get('leo'))?.push).toEqual({ service: 'APN' });
  await Player.logoutPlayer('leo');
});

test('players are found by warning, by transmitter and by organisation', async () => {
  await players.updateMany({ _id: { $in: ['lea', 'kit', 'rex'] } }, { $set: { coachWarning: 'TODAY: Stress' } });
  const ids = async (found: Promise<PlayerDoc[] | null>) => (await found)?.map(({ _id }) => _id);
  expect(await ids(Player.getMyPlayersOfConcern('ann'))).toEqual(['lea', 'kit']);
  // kit is warned and visible to 'some', but plays for the kites; lea is warned and on the lions,
  // but hidden from 'some'. So nobody remains.
  expect(await ids(Player.getMyPlayersOfConcern('some', 'lions'))).toEqual([]);

  const ann = await clientOf(served.url(), 'ann');
  expect(await ann.call('getPlayerByTransmitterId', { transmitterId: 'tap-lea' })).toMatchObject({
    result: { _id: 'lea' },
  });
  const worn = async () => (await ann.call('getPlayerTransmitterIdAndExternalHR', { playerId: 'lea' })).result;
  expect(await worn()).toEqual({ transmitterId: 'tap-lea', externalHRName: null });
  await players.updateOne({ _id: 'lea' }, { $set: { transmitterId: 'n/a' } });
  expect(await worn()).toBeNull();

  expect(await ids(Player.getPlayersInOrg({ userId: 'ann' }))).toEqual(['leo', 'lea', 'kit']);
  // The organisation of his team alone brings rex into ann's list, while bob still gets nobody but
  // rex.
  await teams.updateOne({ _id: 'dogs' }, { $set: { orgId: 'zoo' } });
  expect(await ids(Player.getPlayersInOrg({ userId: 'ann' }))).toEqual(['leo', 'lea', 'kit', 'rex']);
  expect(await ids(Player.getPlayersInOrg({ userId: 'bob' }))).toEqual(['rex']);
});

test('a new survey reaches Android phones as a notice and all others as a text message', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'player-'));
  useSettings(readSettings({ DATA_DIR: dataDir }));
  await players.updateOne({ _id: 'lea' }, { $set: { cellPhone: '+1 (555) 123-4567' } });
  // lea is told three times: with no registered phone, with APN and with GCM, and only the last
  // gives a notice. kit is told once and gets nothing, for want of a number to write to.
  const tell = () => Player.sendPlayerSurveyNotification('lea', 'A survey', null, 's1', 'i1');
  await tell();
  await Player.saveToken('lea', 'apple', 'APN');
  await tell();
  await Player.saveToken('lea', 'google', 'GCM');
  await tell();
  await Player.sendPlayerSurveyNotification('kit', 'A survey', null, 's1', 'i1');

  const outbox = join(dataDir, 'outbox');
  const files = await Promise.all((await readdir(outbox)).map((name) => readFile(join(outbox, name), 'utf8')));
  // The files come in no order that matters here; descending by kind puts both texts before the
  // push.
  const sent = files.map((file) => JSON.parse(file)).sort((a, b) => b.kind.localeCompare(a.kind));
  const text = { kind: 'text', to: '+15551234567', body: 'A survey' };
  const payload = { surveyId: 's1', surveyInstanceId: 'i1', action: 'loadSurvey' };
  expect(sent).toMatchObject([text, text, { kind: 'push', to: 'google', badge: 1, payload }]);
  expect(sent).toHaveLength(3);
  await rm(dataDir, { recursive: true });
});
