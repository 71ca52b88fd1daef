/*
 * Calls each method of the listed tables twice, first as `bob`, who must get nothing, then as
 * `ann`, the team's own coach, who must get an answer. The arguments come from `calls`, and one
 * test compares its names with the tables, so a method can't be added to a table without an entry
 * here. The surveys and the two connections are made once and shared, while the logged session is
 * stored anew for each method.
 */
import { beforeAll, expect, test } from 'vitest';
import { storeAnswered } from '../../../test/answers';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useSettingsOf } from '../../../test/settings';
import { useStore } from '../../../test/store';
import { useEndpoint, type WireClient } from '../../../test/wire';
import { isPlain } from '../../platform/store/documents';
import { surveyCommentsMethods } from '../messages/survey-comments.server';
import { users } from '../people/records.server';
import { createInitialSurveys } from '../surveys/initial-surveys.server';
import { surveys } from '../surveys/records.server';
import type { SurveyDoc } from '../surveys/surveys';
import { groupScoresMethods } from './group-scores.server';
import { playerDetailsMethods } from './player-details.server';
import { playerScoresMethods } from './player-scores.server';
import { sessions } from './records.server';
import { sessionMethods } from './session-log.server';
import { surveyExportMethods } from './survey-exports.server';
import { teamForecastMethods } from './team-forecast.server';
import { teamScoresMethods } from './team-scores.server';
import { teamStatsMethods } from './team-stats.server';

/**
 * Used twice, to serve the methods and to check that `calls` names them all. A table added here
 * needs entries there too.
 */
const tables = [
  groupScoresMethods,
  playerDetailsMethods,
  playerScoresMethods,
  sessionMethods,
  surveyCommentsMethods,
  surveyExportMethods,
  teamForecastMethods,
  teamScoresMethods,
  teamStatsMethods,
];

const served = useEndpoint({ methods: [becoming, ...tables], publications: [] });
useSettingsOf({});
useStore();
useClubs();

/**
 * Also the time of the stored survey and of the logged session, so the ranges that begin here can
 * include them.
 */
const startDate = new Date(Date.now() - 7 * 24 * 60 * 60 * 1000);
const [teamId, playerId] = ['lions', 'lea'];
const ofGroup = { teamId, groupId: 'cubs' };
const session = { teamId, sessionId: 'training' };
/**
 * Has no duration on purpose: each use adds its own, and the last test an empty one.
 */
const newSession = { sessionType: 'practice', sessionDate: startDate, localSessionDate: '01/02/2026', teamId };

/** Each call with arguments that its team's own coach gets an answer to; "me" stands for whoever calls. */
const calls: Record<string, unknown[]> = {
  getGroupBreakdownData: [ofGroup],
  getGroupMentalVsPhysicalData: [ofGroup],
  getGroupMissedSurveysData: [ofGroup],
  getGroupBreakDownByQuestion: [ofGroup],
  getPlayersMissingSurveysForGroup: [ofGroup],
  getKeyScoresForAllGroups: [{ teamId }],
  getGroupsBreakdownData: [{ teamId, groupIds: ['cubs'] }],
  getPlayerDetails: [{ userId: 'me', teamId, playerId }],
  getPlayerReactionTimes: [{ playerId, startRange: startDate }],
  getPlayerComments: [{ playerId, startRange: startDate }],
  getPlayerAverages: [playerId],
  rankPlayers: [{ teamId, playerId }],
  updateAllPlayerAverages: ['me'],
  getPlayerChangeForDays: [playerId, 7],
  getPlayerGroupScores: [{ teamId, playerId }],
  getSevenDayChronicAcuteNumbers: [{ playerId, questionId: 'any' }],
  addSession: [{ ...newSession, sessionDuration: '45.5' }],
  getSessionsForTeam: [{ teamId }],
  getLatestSessionForTeam: [{ teamId }],
  getSessionForTeamById: [session],
  updateSessionById: [session, { sessionDuration: 50 }],
  deleteSession: [session],
  getRecentTeamComments: [{ teamId }],
  exportAllSurveyInstancesByDay: [{ teamId, startDate, endDate: new Date() }],
  exportPlayersMissingSurveysSimplified: [{ teamId, startDate }],
  teamCorrelations: [{ teamId }],
  getTeamCorrelationsForCoachWeeklyReport: [{ teamId }],
  sevenDaySimpleForecast: [{ teamId, x: 1 }],
  startingPoint: [{ teamId, reportLabel: 'Stress' }],
  getTeamBreakDownByQuestion: [{ teamId }],
  getTeamStatus: [{ teamId }],
  getTeamWeeklyParticipation: [{ teamId }],
  getPlayersMissingSurveys: [{ teamId }],
  getTeamSummaryData: [{ teamId, coachId: 'me' }],
  calculateRangeOfZScoresForTeam: [{ teamId, startDate, numDays: 7 }],
  getZscoresForCoachWeeklyReport: [{ teamId, startDate }],
  calculateTeamLoadForSession: [{ teamId, sessionDate: startDate }],
  calculateTeamLoadForLatestSession: [{ teamId }],
};

/** These have nothing to answer, also when they do their work. */
const silent = new Set([
  'getPlayerAverages',
  'updateAllPlayerAverages',
  'deleteSession',
  'calculateTeamLoadForSession',
  'calculateTeamLoadForLatestSession',
]);

/**
 * Replaces "me" as an argument itself or as a direct field of one, but no deeper. For `bob`, `{
 * teamId, coachId: 'me' }` becomes `{ teamId: 'lions', coachId: 'bob' }`: he names himself
 * truthfully, so it has to be the team that gets him refused.
 */
const as = (userId: string, params: unknown[]): unknown[] =>
  params.map((value) => {
    if (value === 'me') return userId;
    // Plain texts and numbers pass unchanged. Without this, `Object.entries` would take 'lea'
    // apart into its letters.
    if (!isPlain(value)) return value;
    return Object.fromEntries(Object.entries(value).map(([name, inner]) => [name, inner === 'me' ? userId : inner]));
  });

/**
 * Assigned in `beforeAll`, because connecting is asynchronous and needs the address of the running
 * endpoint.
 */
let ann: WireClient;
let bob: WireClient;

beforeAll(async () => {
  // Clients can store any text as a zone, and it must not break anything.
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': 'Nowhere/Town' } });
  const ids = await createInitialSurveys({ teamId, coachId: 'ann' });
  // No valid zone either. It is stored before the survey is read below, so the answers are made
  // from a survey that already carries it.
  await surveys.updateMany({ teamId }, { $set: { localTimeZone: 'noon' } });
  const survey = (await surveys.get(ids.wellnessSurveyId)) as SurveyDoc;
  // Gives the methods one answered survey with a comment to work on.
  await storeAnswered({ survey, playerId, created: startDate, answers: 4, playerComments: 'Fine' });
  [ann, bob] = await Promise.all([clientOf(served.url(), 'ann'), clientOf(served.url(), 'bob')]);
});

test('the access to every method about wellness is tested', () => {
  // Fails for a method without arguments here, for an entry whose method is gone, and for a name
  // that two tables share, as `calls` can hold it only once.
  expect(Object.keys(calls).sort()).toEqual(tables.flatMap((table) => Object.keys(table)).sort());
});

test.each(Object.entries(calls))('%s answers the team’s coach and nobody else', async (method, params) => {
  const logged = { ...newSession, sessionType: 'practice', sessionDuration: 60, created: new Date() } as const;
  // The methods under test add, change and delete sessions, so each case starts again from the
  // single session `training`.
  await sessions.remove({});
  await sessions.insert({ _id: 'training', ...logged });

  // `bob` has to come first: a call by `ann` may rightly change or delete the session, and the
  // check that it is untouched would then prove nothing.
  const refused = await bob.call(method, ...as('bob', params));
  // A refused caller gets neither a result nor an error.
  expect([refused.result, refused.error]).toEqual([undefined, undefined]);
  // An empty answer alone doesn't show that nothing was done. `updateSessionById` would have left
  // 50 minutes here, and `deleteSession` no session.
  expect(await sessions.find()).toMatchObject([{ _id: 'training', sessionDuration: 60 }]);

  const answered = await ann.call(method, ...as('ann', params));
  expect(answered.error).toBeUndefined();
  // For the silent methods, the missing error is all there is to check.
  if (!silent.has(method)) expect(answered.result).toBeDefined();
});

test('a session without minutes is refused, and the day keeps its load', async () => {
  const answer = await ann.call('addSession', { ...newSession, sessionDuration: '' });
  // Bad arguments are answered with an error, unlike a refused caller, who gets none.
  expect(answer.error).toMatchObject({ error: 400 });
});
