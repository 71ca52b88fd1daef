/*
 * Checks that an assistant limited to some players gets at nothing of another player of the team,
 * neither to read nor to change. The setup stores records of both players, with texts that name
 * their player. The test then calls the offered methods with ids of the closed player, looks for
 * marks of that player in the results, compares the collections with their first state and puts
 * changed ones back before the next method. Subscriptions follow, and the names of whatever got
 * through gather in one set that has to stay empty.
 */
import { beforeAll, expect, test } from 'vitest';
import { argumentsFor, callAll, type Ids, rowsOf, useWholeOffer } from '../../test/every-call';
import { clientOf } from '../../test/people';
import { announcements } from '../model/messages/records.server';
import { insertPackets } from '../model/packets/packet-table.server';
import { groups, players, teams, users } from '../model/people/records.server';
import { reactionTimes } from '../model/reaction/records.server';
import { teamSessions } from '../model/sessions/records.server';
import { createInitialSurveys } from '../model/surveys/initial-surveys.server';
import { questions, responses, surveyInstances, surveys } from '../model/surveys/records.server';
import { playerWeights } from '../model/weights/records.server';
import { accountMethods } from '../platform/accounts/accounts.server';
import type { Collection } from '../platform/store/collection.server';
import type { Doc } from '../platform/store/documents';
import { daysAgo } from '../platform/time/spans';
import { toText } from '../platform/values';
import { offer } from './offer.server';

/** An assistant who is to see some players of a team: whatever it asks the server, it gets at no other one. */

const served = useWholeOffer();

const created = daysAgo(0.5);
/** Stands in what is stored of a player. */
const secretOf = (playerId: string) => `Secret of ${playerId}`;
/**
 * Filled by the setup below, as the ids of the survey and its question exist only once these are
 * created. So it has to be read in the test's body, not where test.each lists its cases.
 */
let common: Ids = {};

beforeAll(async () => {
  const { wellnessSurveyId: surveyId } = await createInitialSurveys({ coachId: 'ann', teamId: 'lions' });
  await surveys.updateOne({ _id: surveyId }, { $set: { enableAutoSend: true } });
  const [questionId = ''] = (await surveys.get(surveyId))?.questions ?? [];
  common = { team: 'lions', group: 'cubs', survey: surveyId, question: questionId, session: 'training', tag: 'game' };
  // Coaches of one organisation see more of each other's players, but not these two.
  await teams.updateOne({ _id: 'lions' }, { $set: { orgId: 'zoo' } });
  await users.updateMany({ _id: { $in: ['some', 'grouped'] } }, { $set: { 'profile.orgId': 'zoo' } });
  await groups.insert({ _id: 'pride', groupName: 'Pride', players: ['leo', 'lea'], coachId: 'ann', teams: ['lions'] });
  // The session runs from 0.9 to 0.7 days ago, so a packet of 0.8 days ago falls inside it, while
  // one reported at created, 0.5 days ago, comes after its end.
  const trained = daysAgo(0.8);
  const hour = { startedAt: daysAgo(0.9), completedAt: daysAgo(0.7) };
  const drill = { _id: 'game', name: 'Game', ...hour };
  await teamSessions.insert({ _id: 'training', teamId: 'lions', date: created, ...hour, tags: [drill] });
  for (const [index, playerId] of ['leo', 'lea'].entries()) {
    const [own, secret] = [{ surveyId, playerId, created }, secretOf(playerId)];
    await players.updateOne({ _id: playerId }, { $set: { lastName: secret, coachWarning: secret } });
    await surveyInstances.insert({
      ...own,
      _id: `done-${playerId}`,
      complete: true,
      completedOn: created,
      playerComments: secret,
    });
    await surveyInstances.insert({ ...own, _id: `open-${playerId}`, complete: false });
    await responses.insert({ ...own, surveyInstanceId: `done-${playerId}`, questionId, answer: 4 });
    await reactionTimes.insert({
      _id: `game-${playerId}`,
      playerId,
      coachId: 'ann',
      created,
      completeByDate: created,
      completed: true,
      recordedDate: created,
      averageMs: 300,
      betterThanLastAverageMs: false,
    });
    // The ids in the first packet end in the player's id, so showing them counts as a leak. Those
    // in the second carry just 0 or 1, and it counts only when its playerId comes along.
    await insertPackets([
      {
        clientId: `packet-${playerId}`,
        playerId,
        teamId: 'lions',
        transmitterId: `tap-${playerId}`,
        reportTime: created,
        storedAt: created,
        load: { traditionalPlayerLoad: 300 },
        speed: { avgSpeed: 2, maxSpeed: 6 },
        totalTime: 1000,
      },
      // All transmitters of a session are shown, but not who wore them.
      { clientId: `worn-${index}`, playerId, transmitterId: `${index}`, reportTime: trained, storedAt: trained },
    ]);
    const weighed = { preWeight: 180, postWeight: 178, dailyWeight: 178, difference: 2 };
    await playerWeights.insert({ uuid: `weight-${playerId}`, playerId, date: created, ...weighed });
  }
});

/** A collection, and what puts its documents back, so that every call finds the same. */
const kept = <T extends Doc>(collection: Collection<T>) => ({
  find: () => collection.find(),
  keep: async () => {
    const docs = await collection.find();
    return async () => {
      // Emptying first also drops what a call has added, and keeps the insert from meeting ids
      // that are still there. The copy is read once, so it can be put back after any number of
      // calls.
      await collection.remove({});
      await collection.insertMany(docs);
    };
  },
});

/**
 * The order ties things together: what stored returns and the functions that put back are matched
 * by their index in this list.
 */
const collections = [
  ...[kept(users), kept(teams), kept(players), kept(groups), kept(surveys), kept(questions), kept(surveyInstances)],
  ...[kept(responses), kept(announcements), kept(playerWeights), kept(reactionTimes), kept(teamSessions)],
];

const stored = () => Promise.all(collections.map(({ find }) => find()));

/** A new survey and drills may have any id, and get it back. */
const echoes = ['/surveys/insert', 'updateTeamSessionTags'];
const methods = rowsOf(offer.methods.filter((table) => table !== accountMethods)).filter(
  ([name]) => !echoes.includes(name),
);

test.each([
  ['an assistant with chosen players', 'some', 'lea'],
  ['an assistant with a group', 'grouped', 'leo'],
])('%s reads and changes nothing of another player, by any call or subscription', async (_, userId, playerId) => {
  const open = () => clientOf(served.url(), userId);
  const pages = await Promise.all([open(), open(), open(), open()]);
  const ids = {
    ...common,
    player: playerId,
    inst: `done-${playerId}`,
    // The caller's own id is tried too.
    ...{ coach: 'ann', user: 'ann', by: 'ann' },
    game: `game-${playerId}`,
  };
  const reached = new Set<string>();
  const look = (name: string, shown: unknown) => {
    const text = toText(shown ?? null);
    // The quotes keep a short id from matching inside other words: for lea, "lea" and "done-lea"
    // count, but "please" doesn't.
    if ([secretOf(playerId), `"${playerId}"`, `-${playerId}"`].some((part) => text.includes(part))) reached.add(name);
  };
  const before = await stored();
  const restore = await Promise.all(collections.map(({ keep }) => keep()));
  /** What there was about the player, and what has come to it. */
  const known = new Set(before.flat().flatMap((doc) => (toText(doc).includes(`"${playerId}"`) ? doc._id : [])));
  // A document known from the start still counts when a call takes the player out of it, such as
  // from a group's players, and a new one counts by its playerId. A deleted one is missing from
  // the text, which then differs too.
  const own = (all: typeof before) =>
    toText(all.flat().filter((doc) => known.has(doc._id) || ('playerId' in doc && doc.playerId === playerId)));

  for (const [name, row] of methods) {
    await callAll(pages, name, argumentsFor(row, userId, ids), ({ result }) => look(name, result));
    const after = await stored();
    if (own(after) !== own(before)) reached.add(`${name} changes`);
    for (const [index, putBack] of restore.entries()) {
      // Only collections that differ are written again, so a call that changes nothing costs no
      // more than the comparison.
      if (toText(after[index]) !== toText(before[index])) await putBack();
    }
  }
  const [client] = pages;
  client.documents();
  for (const [name, row] of rowsOf(offer.publications)) {
    for (const [index, given] of argumentsFor(row, userId, ids).entries()) {
      await client.subscribe(`${name} ${index}`, name, ...given);
      look(name, client.documents());
    }
  }
  // The next one's writes needn't reach all that it has subscribed to.
  for (const { socket } of pages) socket.terminate();
  // Compared as a list, so that a failure names the calls and subscriptions that got through.
  expect([...reached]).toEqual([]);
});
