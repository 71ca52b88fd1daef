/*
 * Calls every offered method except those for accounts, and every publication, as three strangers
 * to Ann's club, with the ids of her records as arguments. There are two signs of a leak: the
 * marker text `hidden` in an answer, or a difference between two snapshots by `annsClub`.
 * `beforeAll` has to put the marker into her records first, as a leak of unmarked text would go
 * unnoticed. Names that leak gather in `reached`, and only those in `forPhones` are accepted at
 * the end.
 */
import { beforeAll, expect, test } from 'vitest';
import { argumentsFor, callAll, type Ids, rowsOf, useWholeOffer } from '../../test/every-call';
import { clientOf } from '../../test/people';
import { WireClient } from '../../test/wire';
import { announcements } from '../model/messages/records.server';
import { groups, orgs, players, teams, users } from '../model/people/records.server';
import { reactionTimes, reactionTimeTests } from '../model/reaction/records.server';
import { savePhone } from '../model/roster/phones.server';
import { teamSessions, teamSessionTags } from '../model/sessions/records.server';
import { createInitialSurveys } from '../model/surveys/initial-surveys.server';
import { questions, responses, surveyInstances, surveys } from '../model/surveys/records.server';
import { playerWeights } from '../model/weights/records.server';
import { sessions } from '../model/wellness/records.server';
import { accountMethods } from '../platform/accounts/accounts.server';
import { query } from '../platform/store/database.server';
import { hoursAgo } from '../platform/time/spans';
import { toText } from '../platform/values';
import { offer } from './offer.server';

/** Whatever the server offers, and with whatever ids it is asked: nobody reads or changes what another club has. */

const served = useWholeOffer();

/** Players have no sign-in: a phone gets at what belongs to the ids that it holds. */
const forPhones = [
  'getPlayerById',
  'saveToken',
  'logoutPlayer',
  'getSurveys',
  'loadSurvey',
  'submitAnswerForUser',
  'submitSurveyForUser',
  'submitSurveyForUserEx',
  'getAnnouncementsForPlayer',
  'markAsReadForPlayer',
  'getSurveyInstanceById',
  'addPlayerWeight',
  'updatePlayerDailyWeight',
  'removePlayerWeight',
  'getPlayerWeights',
  'findByDateRange',
  'getPlayerWeightsSinceToday',
];

const now = new Date();
/** Stands in every text of Ann's club. */
const hidden = 'Hidden';
/** Her records. */
const ids: Ids = {
  team: 'lions',
  player: 'leo',
  group: 'cubs',
  coach: 'ann',
  user: 'ann',
  by: 'ann',
  transmitter: 'tap-leo',
  org: 'zoo',
  announcement: 'news',
  session: 'training',
  tag: 'drill',
  inst: 'answered',
};

// Gives each id in `ids` that has no record yet something to point at, so that a call with it
// could really find data of the club.
beforeAll(async () => {
  const { wellnessSurveyId: surveyId } = await createInitialSurveys({ coachId: 'ann', teamId: 'lions' });
  const [questionId = ''] = (await surveys.get(surveyId))?.questions ?? [];
  // These two ids exist only once the surveys have been created, so they join the others here,
  // before any test builds arguments.
  Object.assign(ids, { survey: surveyId, question: questionId });
  const ofLeo = { surveyId, playerId: 'leo', created: now };
  await surveyInstances.insert({ ...ofLeo, _id: 'answered', complete: true, playerComments: hidden });
  await responses.insert({ ...ofLeo, surveyInstanceId: 'answered', questionId, answer: 4 });
  const weighed = { preWeight: 180, postWeight: 178, dailyWeight: 178, difference: 2 };
  await playerWeights.insert({ uuid: hidden, playerId: 'leo', date: hoursAgo(1), ...weighed });
  await savePhone({ _id: 'leo', token: hidden, service: 'GCM' });
  await sessions.insert({
    _id: 'training',
    teamId: 'lions',
    sessionType: 'practice',
    sessionDate: now,
    localSessionDate: hidden,
    sessionDuration: 60,
    created: now,
  });
  await teamSessions.insert({ _id: 'training', teamId: 'lions', date: now, startedAt: now, notes: hidden });
  await teamSessionTags.insert({ _id: 'drill', teamId: 'lions', name: hidden, sessionType: null });
  await announcements.insert({
    _id: 'news',
    message: hidden,
    schedule: 'send_now',
    audience: 'all_players',
    sendDate: now,
    coach: 'ann',
    teamId: 'lions',
    playerArray: ['leo'],
    playersConfirmed: [],
    status: 'sent',
    created: now,
    updated: now,
  });
  // The marker goes into records that are already there, which is why these updates come after the
  // inserts. A new kind of record needs the marker too, or reading it would not be noticed.
  await teams.updateMany({ coachId: 'ann' }, { $set: { teamName: hidden } });
  await players.updateMany({ coach: 'ann' }, { $set: { lastName: hidden, coachWarning: hidden } });
  await groups.updateMany({ coachId: 'ann' }, { $set: { groupName: hidden } });
  await surveys.updateMany({ coach: 'ann' }, { $set: { title: hidden } });
  await questions.updateMany({}, { $set: { label: hidden } });
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.lastName': hidden } });
  // Rob assists Bob and has access to Bob's team only, so nothing here entitles him to a record of
  // Ann's.
  const access = [{ teamId: 'dogs', adminCoachId: 'bob', playerAccess: 'all_players' as const }];
  await users.insert({ _id: 'rob', role: 'other_coach', adminCoachId: 'bob', access, created: now });
});

test.each([
  ['the coach of another club', 'bob'],
  ['an assistant of another club', 'rob'],
  ['somebody who is not signed in', ''],
])('%s reads and changes nothing of a club, by any call or subscription', async (_, userId) => {
  // An empty user id stands for a connection without sign-in.
  const open = () => (userId ? clientOf(served.url(), userId) : WireClient.connect(served.url()));
  const pages = await Promise.all([open(), open(), open(), open()]);
  const reached = new Set<string>();
  let club = await annsClub();
  for (const [name, row] of rowsOf(offer.methods.filter((table) => table !== accountMethods))) {
    await callAll(pages, name, argumentsFor(row, userId, ids), ({ result, error }) => {
      // A call turned down for the form of its arguments would prove nothing about access, so
      // arguments that no longer fit a method fail the test here.
      expect(error?.reason, name).not.toBe('Invalid arguments');
      // A method may return nothing, and `null` takes the place of `undefined` before the result
      // becomes text.
      if (toText(result ?? null).includes(hidden)) reached.add(name);
    });
    // The snapshot is taken after each method, so a change is put down to the method that made it.
    // The new state then becomes the one to compare with, or every later method would be blamed as
    // well.
    const after = await annsClub();
    if (after !== club) reached.add(name);
    club = after;
  }
  const [client] = pages;
  client.documents();
  for (const [name, row] of rowsOf(offer.publications)) {
    for (const [index, given] of argumentsFor(row, userId, ids).entries()) {
      // The index keeps the subscription ids apart when one publication is asked with several sets
      // of arguments.
      await client.subscribe(`${name} ${index}`, name, ...given);
      if (toText(client.documents()).includes(hidden)) reached.add(name);
    }
  }
  // The next one's writes needn't reach all that it has subscribed to.
  for (const { socket } of pages) socket.terminate();
  // Comparing lists of names instead of a count makes a failure say which calls got through.
  expect([...reached].filter((name) => !forPhones.includes(name))).toEqual([]);
});

/** All that is stored of the club, or about it. */
async function annsClub(): Promise<string> {
  // Joins all tables into one query, with each document as text, so that the pattern below can
  // search every field at any depth.
  const all = collections.map(({ name }) => `select _id, doc::text from "${name}"`).join(' union all ');
  // The fixed order matters: two snapshots are compared as plain text, and rows in another order
  // would look like a change.
  const ofAnn = `select * from (${all}) as stored where _id <> all($1) and doc ~ $2 order by _id, doc`;
  return toText(await query(ofAnn, [others, names]));
}

/**
 * Set further down than the tests that need it, which works because `annsClub` runs only after the
 * whole module has been evaluated. Records of a collection that is not listed here can change
 * without the test noticing.
 */
const collections = [
  ...[users, teams, players, groups, orgs, surveys, questions, surveyInstances],
  ...[announcements, playerWeights, reactionTimes, reactionTimeTests, sessions, teamSessions, teamSessionTags],
];
/**
 * The quotes make an id match only as a whole JSON string: "ann" is found in {"coachId":"ann"},
 * but not in {"name":"annual"}. The marker matches anywhere.
 */
const names = `"(lions|leo|ann)"|${hidden}`;
/**
 * Rows with these ids are left out of the snapshot, so a caller may change them without it
 * counting as a change to Ann's club.
 */
const others = ['bob', 'rob', 'dogs', 'rex', 'pack'];
