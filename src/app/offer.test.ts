import { beforeAll, expect, test } from 'vitest';
import { z } from 'zod';
import { useClubs } from '../../test/clubs';
import { becoming, clientOf } from '../../test/people';
import { useSettingsOf } from '../../test/settings';
import { useStore } from '../../test/store';
import { useEndpoint, WireClient } from '../../test/wire';
import { announcements } from '../model/messages/records.server';
import { reactionTimes, reactionTimeTests } from '../model/reaction/records.server';
import { groups, orgs, players, teams, users } from '../model/roster/records.server';
import { createInitialSurveys } from '../model/surveys/initial-surveys.server';
import { questions, responses, surveyInstances, surveys } from '../model/surveys/records.server';
import { playerWeights } from '../model/weights/records.server';
import { sessions } from '../model/wellness/records.server';
import { accountMethods } from '../platform/accounts/accounts.server';
import type { Methods, Publications } from '../platform/ddp/contract.server';
import { toText } from '../platform/values';
import { offer } from './offer.server';

/** Whatever the server offers, and with whatever ids it is asked: nobody reads or changes what another club has. */

const served = useEndpoint({ ...offer, methods: [...offer.methods, becoming] });
useStore();
useSettingsOf({});
useClubs();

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
];

const now = new Date();
/** Stands in every text of Ann's club. */
const hidden = 'Hidden';
/** Her records, by words that the names of arguments have. */
const ids: Record<string, string> = {
  team: 'lions',
  player: 'leo',
  group: 'cubs',
  coach: 'ann',
  org: 'zoo',
  announcement: 'news',
  session: 'training',
  inst: 'answered',
};

beforeAll(async () => {
  const { wellnessSurveyId: surveyId } = await createInitialSurveys({ coachId: 'ann', teamId: 'lions' });
  const [questionId = ''] = (await surveys.get(surveyId))?.questions ?? [];
  Object.assign(ids, { survey: surveyId, question: questionId });
  const ofLeo = { surveyId, playerId: 'leo', created: now };
  await surveyInstances.insert({ ...ofLeo, _id: 'answered', complete: true, playerComments: hidden });
  await responses.insert({ ...ofLeo, surveyInstanceId: 'answered', questionId, answer: 4 });
  await sessions.insert({
    _id: 'training',
    teamId: 'lions',
    sessionType: 'practice',
    sessionDate: now,
    localSessionDate: hidden,
    sessionDuration: 60,
    created: now,
  });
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
  await teams.updateMany({ coachId: 'ann' }, { $set: { teamName: hidden } });
  await players.updateMany({ coach: 'ann' }, { $set: { lastName: hidden, coachWarning: hidden } });
  await groups.updateMany({ coachId: 'ann' }, { $set: { groupName: hidden } });
  await surveys.updateMany({ coach: 'ann' }, { $set: { title: hidden } });
  await questions.updateMany({}, { $set: { label: hidden } });
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.lastName': hidden } });
  const access = [{ teamId: 'dogs', adminCoachId: 'bob', playerAccess: 'all_players' as const }];
  await users.insert({ _id: 'rob', role: 'other_coach', adminCoachId: 'bob', access, created: now });
});

test.each([
  ['the coach of another club', 'bob'],
  ['an assistant of another club', 'rob'],
  ['somebody who is not signed in', ''],
])(
  '%s gets nothing of it',
  async (_, userId) => {
    const client = userId ? await clientOf(served.url(), userId) : await WireClient.connect(served.url());
    const reached = new Set<string>();
    let club = await annsClub();
    for (const [name, row] of rowsOf(offer.methods.filter((table) => table !== accountMethods))) {
      for (const given of argumentsFor(row, userId)) {
        const { result, error } = await client.call(name, ...given);
        expect(error?.reason, name).not.toBe('Invalid arguments');
        if (toText(result ?? null).includes(hidden)) reached.add(name);
      }
      const after = await annsClub();
      if (after !== club) reached.add(name);
      club = after;
    }
    client.documents();
    for (const [name, row] of rowsOf(offer.publications)) {
      for (const [index, given] of argumentsFor(row, userId).entries()) {
        await client.subscribe(`${name} ${index}`, name, ...given);
        if (toText(client.documents()).includes(hidden)) reached.add(name);
      }
    }
    expect([...reached].filter((name) => !forPhones.includes(name))).toEqual([]);
  },
  120_000,
);

/** All that is stored of the club, or about it. */
async function annsClub(): Promise<string> {
  const all = (await Promise.all(collections.map((collection) => collection.find()))).flat();
  return toText(
    all
      .filter(({ _id }) => !others.includes(_id))
      .map(toText)
      .filter((doc) => names.some((name) => doc.includes(name))),
  );
}

const collections = [
  ...[users, teams, players, groups, orgs, surveys, questions, surveyInstances],
  ...[announcements, playerWeights, reactionTimes, reactionTimeTests, sessions],
];
const names = ['"lions"', '"leo"', '"ann"', hidden];
const others = ['bob', 'rob', 'dogs', 'rex', 'pack'];

type Row = Methods[string] | Publications[string];

const rowsOf = (tables: readonly Record<string, Row>[]): [string, Row][] => tables.flatMap(Object.entries);

/** Every way to call the row with ids of the club and with the caller's own. What isn't an id has one value. */
function argumentsFor({ args }: Row, own: string): unknown[][] {
  if (Array.isArray(args)) return product(args.map((schema) => valuesOf(schema, '', own)));
  return valuesOf(z.object(args as z.ZodRawShape), '', own).map((value) => [value]);
}

const product = (choices: readonly unknown[][]): unknown[][] =>
  choices.reduce<unknown[][]>((all, some) => all.flatMap((row) => some.map((value) => [...row, value])), [[]]);

function valuesOf(schema: z.ZodType, name: string, own: string): unknown[] {
  if (schema instanceof z.ZodObject) {
    const fields = Object.entries<z.ZodType>(schema.shape);
    return product(fields.map(([field, value]) => valuesOf(value, field, own))).map((values) =>
      Object.fromEntries(fields.map(([field], index) => [field, values[index]])),
    );
  }
  if (schema instanceof z.ZodArray) return [valuesOf(schema.element as z.ZodType, name, own)];
  if (schema instanceof z.ZodOptional || schema instanceof z.ZodNullable) {
    return valuesOf(schema.unwrap() as z.ZodType, name, own);
  }
  if (schema instanceof z.ZodPipe) return valuesOf(schema.in as z.ZodType, name, own);
  if (schema instanceof z.ZodEnum) return schema.options.slice(0, 1);
  if (schema instanceof z.ZodUnion) return valuesOf(schema.options[0] as z.ZodType, name, own);
  const named = Object.entries(ids).filter(([kind]) => name.toLowerCase().includes(kind));
  const known = (named.length > 0 ? named : Object.entries(ids)).map(([, id]) => id);
  const fitting = (values: readonly unknown[]) => values.filter((value) => schema.safeParse(value).success);
  const isId = named.length > 0 || !schema.safeParse('').success;
  const found = isId ? fitting([...known, own || 'x']) : [];
  return found.length > 0 ? found : fitting(samples).slice(0, 1);
}

const samples = ['x', 1, true, false, now, '5550100199', '09:00', '12/01/2026', [], {}, undefined];
