/*
 * Runs the team methods and publications over real client connections against a store filled with
 * a small set of clubs, and compares answers, live messages and stored records. Tests of access
 * sign in as different users and check that a refused call changes nothing; others call `Team`
 * directly, where no access check is involved. The last test needs neither connection nor store
 * and feeds made-up averages to `playersAgainstTeam`. The names of users, teams and players, such
 * as ann with lions and kites or bob with dogs, come from the shared helpers.
 */
import { expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { players, teams, users } from '../people/records.server';
import type { PlayerDoc, ScoreAverageRecord, TeamDoc } from '../people/roster';
import { questions, surveys } from '../surveys/records.server';
import { playersAgainstTeam } from './team';
import { Team, teamMethods, teamPublications } from './team.server';

const served = useEndpoint({ methods: [becoming, teamMethods], publications: [teamPublications] });
useStore();
useClubs();

/**
 * Gives entries such as "added lions". Later expectations rely on getting only what arrived since
 * the last look: bob's "added dogs" is read once and is gone from the next list.
 */
const idsOf = (client: WireClient) =>
  client.documents().flatMap((message) => ('id' in message ? `${message.msg} ${message.id}` : []));

test("a new team has two surveys in its coach's zone and appears where the coach looks, and nowhere else", async () => {
  // Differs from the zone sent with the call, so the surveys show which of the two won.
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': 'Europe/Paris' } });
  // Ann has two connections: one makes the changes, the other only watches, which shows that live
  // messages reach a connection that didn't ask for the change.
  const [ann, desk, bob] = [
    await clientOf(served.url(), 'ann'),
    await clientOf(served.url(), 'ann'),
    await clientOf(served.url(), 'bob'),
  ];
  await desk.subscribe('s', 'getTeamsForCoach');
  await bob.subscribe('s', 'getTeamsForCoach');
  expect(idsOf(desk)).toEqual(['added lions', 'added kites']);
  expect(idsOf(bob)).toEqual(['added dogs']);

  // The passcode is a number here, as a screen may send it, and is expected as the text '482913'
  // in the record.
  const team = { teamName: 'Owls', coachId: 'ann', playerIds: null, orgId: 'zoo', passcode: 482913 };
  const { result } = await ann.call('addTeam', { ...team, _timezone: 'Asia/Tokyo' });
  const { teamId, wellnessSurveyId, rpeSurveyId } = result as Awaited<ReturnType<typeof Team.addTeam>>;
  const added = await desk.next((message) => message.msg === 'added' && message.id === teamId);
  expect(added).toMatchObject({
    fields: { ...team, passcode: '482913', metrics: { distance: 'miles', speed: 'mph' } },
  });
  expect(await surveys.find({ teamId })).toMatchObject([
    { _id: wellnessSurveyId, coach: 'ann', localTimeZone: 'Europe/Paris' },
    { _id: rpeSurveyId, coach: 'ann', localTimeZone: 'Europe/Paris' },
  ]);
  // The round trip gives a message about ann's new team time to arrive, so the empty list after it
  // means that bob was sent none.
  await bob.call('getTeamNames');
  expect(idsOf(bob)).toEqual([]);

  // Not signed in, like a player who hasn't joined yet.
  const phone = await WireClient.connect(served.url());
  expect((await phone.call('verifyPasscode', { passcode: '482913' })).result).toMatchObject([{ _id: teamId }]);
  const settings = { teamId, teamName: 'Eagles', speedMetric: 'kph', distanceMetric: 'meters' };
  const taken = { error: { error: 'passcode-in-use' } };
  // Both ways to set a passcode, adding a team and changing one, must refuse a code that another
  // team holds.
  expect(await bob.call('addTeam', { teamName: 'Cats', coachId: 'bob', passcode: '482913' })).toMatchObject(taken);
  const dogs = { ...settings, teamId: 'dogs', passcode: '482913' };
  expect(await bob.call('updateTeamNameAndPasscode', dogs)).toMatchObject(taken);
  await ann.call('updateTeamNameAndPasscode', { ...settings, passcode: '' });
  expect((await phone.call('verifyPasscode', { passcode: '482913' })).result).toEqual([]);
  // A call without a passcode finds no team, although teams without one are stored.
  expect((await phone.call('verifyPasscode', {})).result).toEqual([]);
  const stored = await teams.get(teamId);
  expect(stored).toMatchObject({ teamName: 'Eagles', metrics: { distance: 'meters', speed: 'kph' } });
  // The field has to be gone, not merely blank.
  expect(stored).not.toHaveProperty('passcode');
  // Called on the server, past the wire, and still the open subscription hears of it.
  await Team.removeTeam({ teamId });
  await desk.next((message) => message.msg === 'removed' && message.id === teamId);
});

test('a passcode is found however it is typed, and no two teams share one', async () => {
  const [ann, phone] = [await clientOf(served.url(), 'ann'), await WireClient.connect(served.url())];
  const settings = { teamName: 'Lions', speedMetric: 'kph', distanceMetric: 'meters' };
  const set = (teamId: string, passcode: string) =>
    ann.call('updateTeamNameAndPasscode', { ...settings, teamId, passcode });
  // The spaces around the passcode are dropped before it is stored; its capitals and accent stay
  // as typed.
  await set('lions', ' Équipe 26 ');
  expect((await teams.get('lions'))?.passcode).toBe('Équipe 26');
  // Differs from the stored text in capitals and in a space at the end, and still matches. The
  // answer holds just the three fields that joining takes.
  expect((await phone.call('verifyPasscode', { passcode: 'éQUIPE 26 ' })).result).toEqual([
    { _id: 'lions', coachId: 'ann', teamName: 'Lions' },
  ]);
  expect((await phone.call('verifyPasscode', { passcode: ' ' })).result).toEqual([]);
  // Equal to the code of lions but for its capitals, so it counts as taken for kites, while lions
  // itself may switch to capitals in the next step.
  expect(await set('kites', 'équipe 26')).toMatchObject({ error: { error: 'passcode-in-use' } });
  expect(await set('lions', 'ÉQUIPE 26')).not.toHaveProperty('error');

  const desk = await clientOf(served.url(), 'ann');
  const kites = { ...settings, teamId: 'kites', passcode: 'new' };
  // Both calls are under way before either is awaited, and 'New' and 'new' are the same code.
  // Which one wins is open; exactly one must fail.
  const both = [set('lions', 'New'), desk.call('updateTeamNameAndPasscode', kites)];
  expect((await Promise.all(both)).filter(({ error }) => error)).toHaveLength(1);

  // As earlier versions stored them.
  await teams.updateOne({ _id: 'lions' }, { $set: { passcode: 'old ' } });
  // Written straight to the store, past `takePasscode`, so two teams hold codes that differ only
  // in capitals and a space. The exact match then decides, and only kites is found.
  await teams.updateOne({ _id: 'kites' }, { $set: { passcode: 'OLD' } });
  expect((await phone.call('verifyPasscode', { passcode: 'OLD' })).result).toMatchObject([{ _id: 'kites' }]);
  await teams.updateMany({}, { $unset: { passcode: true } });
});

// Each row breaks one condition of `mayAddTeam`: the first is an assistant naming itself, the next
// two name somebody else as coach, and the last names an organisation that isn't bob's.
test.each([
  ['an assistant', 'all', { coachId: 'all' }],
  ['an assistant, for its head coach', 'all', { coachId: 'ann' }],
  ['a coach, for another coach', 'bob', { coachId: 'ann' }],
  ["a coach, to another's organisation", 'bob', { coachId: 'bob', orgId: 'zoo' }],
])('no team can be added by %s', async (_, user, team) => {
  const client = await clientOf(served.url(), user);
  const before = await teams.count();
  const { result, error } = await client.call('addTeam', { teamName: 'Owls', ...team });
  // A refused call is answered with neither a result nor an error, so the count of teams is what
  // proves that nothing was added.
  expect([result, error]).toEqual([undefined, undefined]);
  expect(await teams.count()).toBe(before);
});

test('a new team whose first surveys can’t be stored is not stored either', async () => {
  const before = [await teams.count(), await surveys.count(), await questions.count()];
  // Only the next insert of a survey fails. The team is already inserted at that point, so equal
  // counts at the end show that it was rolled back.
  const failing = vi.spyOn(surveys, 'insert').mockRejectedValueOnce(new Error('The disk is full'));
  const ann = await clientOf(served.url(), 'ann');
  expect((await ann.call('addTeam', { teamName: 'Owls', coachId: 'ann' })).error).toMatchObject({ error: 500 });
  failing.mockRestore();
  expect([await teams.count(), await surveys.count(), await questions.count()]).toEqual(before);
});

test('nobody without access reads or changes a team', async () => {
  const before = await teams.find();
  // `undefined` stands for a connection on which nobody signed in.
  for (const user of ['bob', 'none', undefined]) {
    const client = user ? await clientOf(served.url(), user) : await WireClient.connect(served.url());
    const settings = { teamId: 'lions', teamName: 'Mine', speedMetric: 'kph', distanceMetric: 'meters' };
    const answers = [
      await client.call('updateTeamNameAndPasscode', settings),
      await client.call('completeOnboardingForTeam', { teamId: 'lions' }),
      await client.call('checkOnboardingForTeam', { teamId: 'lions' }),
      await client.call('getPlayersInTeam', { teamId: 'lions' }),
      await client.call('getPlayersDistributionInTeam', { teamId: 'lions' }),
      await client.call('getPlayersInTeamWithDevices', { teamIds: ['dogs', 'lions'] }),
    ];
    // Holds only if all six answers lack both result and error. The last call names dogs, which
    // bob does coach, beside lions, which he doesn't, and is refused as a whole.
    expect(answers.map(({ result, error }) => result ?? error)).toEqual(answers.map(() => undefined));
    // Open to anyone, so it does answer, but with null for those who aren't administrators.
    expect((await client.call('getTeamNames')).result).toBeNull();
    await client.subscribe('s', 'getUnitsForTeam', 'lions');
    expect(idsOf(client)).toEqual([]);
  }
  expect(await teams.find()).toEqual(before);
});

test("an assistant's open subscriptions follow its access at once", async () => {
  const client = await clientOf(served.url(), 'all');
  await client.subscribe('teams', 'getTeamsForCoach');
  await client.subscribe('units', 'getUnitsForTeam', 'lions');
  // Sorted because the order across the two subscriptions doesn't matter. Both send lions, yet it
  // is added once; ann is there as the owner whose time zone the assistant needs.
  expect(idsOf(client).sort()).toEqual(['added ann', 'added lions']);
  const { access } = (await users.get('all')) ?? {};
  await users.updateOne({ _id: 'all' }, { $set: { access: [] } });
  // Lions is in both subscriptions, so it can go from the client only when both have let go of it.
  await client.next((message) => message.msg === 'removed' && message.id === 'lions');
  await users.updateOne({ _id: 'all' }, { $set: { access } });
  await client.next((message) => message.msg === 'added' && message.id === 'lions');
});

test('a coach reads the roster of a team, whole or in part, and who wears a transmitter', async () => {
  await players.updateOne({ _id: 'lea' }, { $set: { transmitterId: 'n/a' } });
  // A stored null passes the filter for transmitters, whereas 'n/a' doesn't, so leo is expected
  // below and lea isn't.
  await players.updateOne({ _id: 'leo' }, { $set: { transmitterId: null } });
  const client = await clientOf(served.url(), 'all');
  const fields = { lastName: 1 };
  // The id comes along although only the last name was asked for, and the filter by seen players
  // depends on it.
  expect((await client.call('getPlayersInTeam', { teamId: 'lions', fields })).result).toEqual([
    { _id: 'leo', lastName: 'Young' },
    { _id: 'lea', lastName: 'Abbot' },
  ]);
  expect((await client.call('getPlayersInTeamWithDevices', { teamIds: ['lions'] })).result).toEqual([
    { _id: 'leo', lastName: 'Young', transmitterId: null },
  ]);
  // Naming no teams is allowed and gives an empty list.
  expect((await client.call('getPlayersInTeamWithDevices', {})).result).toEqual([]);
});

test('a team counts as set up once its coach says so', async () => {
  const client = await clientOf(served.url(), 'ann');
  const isDone = async (teamId: string) => (await client.call('checkOnboardingForTeam', { teamId })).result;
  // The second team doesn't exist; the answer is still false, not a refusal.
  expect([await isDone('lions'), await isDone('nothing')]).toEqual([false, false]);
  await client.call('completeOnboardingForTeam', { teamId: 'lions' });
  expect(await isDone('lions')).toBe(true);
});

test('teams are listed by their order number, those without one first', async () => {
  await teams.updateOne({ _id: 'lions' }, { $set: { teamOrder: 1 } });
  // Only lions has a number, and a missing value sorts before 1, so kites comes first.
  expect((await Team.getTeamsForCoach({ coachId: 'ann' })).map(({ _id }) => _id)).toEqual(['kites', 'lions']);
  expect(await Team.getTeamsForCoach({ coachId: 'nobody' })).toEqual([]);
});

test('players join and leave the list of a team that began without one', async () => {
  await Team.addPlayersToTeam({ teamId: 'kites', playerIds: ['kit', 'leo'] });
  // Leo is on the list already and must not be doubled: kit, leo, lea is left, and without kit it
  // is leo, lea.
  await Team.addPlayersToTeam({ teamId: 'kites', playerIds: ['leo', 'lea'] });
  await Team.removePlayersFromTeam({ teamId: 'kites', playerIds: ['kit'] });
  expect((await teams.get('kites'))?.playerIds).toEqual(['leo', 'lea']);
});

// The limits are, in order, active threshold, highest jump and minutes to the report. Zeros as
// thresholds fall back to 3 and 44, but zero minutes is a setting of its own and stays 0.
test.each<[what: string, limits: unknown[], settings: Partial<TeamDoc>]>([
  ['without settings', [3, 44, 60], {}],
  [
    'with zeros',
    [3, 44, 0],
    { thresholds: { activeTimePlayerLoad: 0, teamMaxJumpHeight: 0 }, sessionReportDelayMins: 0 },
  ],
  [
    'with its own settings',
    [5, 30, 15],
    { thresholds: { activeTimePlayerLoad: 5, teamMaxJumpHeight: 30 }, sessionReportDelayMins: 15 },
  ],
])('a team %s has the limits %j', async (_, limits, settings) => {
  const metrics = { distance: 'miles', speed: 'mph' };
  const team = { teamName: 'Owls', coachId: 'eve', playerIds: null, metrics, created: new Date() };
  const teamId = await teams.insert({ ...team, ...settings });
  expect([
    await Team.getActiveThresholdForTeam(teamId),
    await Team.getMaxJumpHeightForTeam(teamId),
    await Team.getSessionReportDelayMinsForTeam(teamId),
  ]).toEqual(limits);
});

test('the chart of players shows each above or below the level of the team', () => {
  // The averages follow in the order of 21, 7 and 3 days, in fractions of one. One left out
  // becomes null, like a player without enough scores.
  const player = (playerNumber: string | null, weeks?: number, week?: number, days?: number): PlayerDoc => {
    const average = (scorePercent?: number) =>
      scorePercent === undefined ? null : ({ scorePercent } as ScoreAverageRecord);
    return {
      _id: `player ${playerNumber}`,
      playerNumber,
      coach: 'ann',
      teams: ['lions'],
      created: new Date(),
      scoreDetail: {
        oneDayAverage: null,
        threeDayAverage: average(days),
        sevenDayAverage: average(week),
        twentyOneDayAverage: average(weeks),
      },
    };
  };
  const everybody = { has: () => true };
  // The level is (0.6 + 0.733 + 0.667) / 3, rounded to 0.67. Player 7 lands at 0.7 - 0.67 = 0.03
  // and 0.5 - 0.67 = -0.17. Player 9 has no 21-day average and doesn't weigh in, and its x of 0
  // keeps it off the chart. Player 8 weighs in but has no recent averages to draw.
  const shown = (...team: PlayerDoc[]) =>
    playersAgainstTeam(team, everybody)[0]?.values.map(({ x, y, label }) => [x, y, label]);
  // The team's level is 0.67.
  expect(
    shown(
      player('7', 0.6, 0.7, 0.5),
      player(null, 0.733, 0.6, 0.9),
      player('9', undefined, 0.67, 0.5),
      player('8', 0.667),
    ),
  ).toEqual([
    [0.03, -0.17, '7'],
    [-0.07, 0.23, ''],
  ]);
  // Nobody has a 21-day average, so the level is 0 / 0, which is NaN, and every point worked out
  // from it is dropped.
  expect(shown(player('7', undefined, 0.7, 0.5))).toEqual([]);
});
