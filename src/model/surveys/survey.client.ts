/*
 * Gives pages one object for working with surveys. Reads are answered at once from the local
 * collections, so they find only what subscriptions have already brought. Some writes go through
 * those same collections, while the rest are calls to server methods. The selectors for open,
 * completed and expired instances come from the module shared with the server, so that both sides
 * draw the same lines.
 */
import { Failure } from '../../platform/failure';
import { serverOrigin } from '../../platform/phone-shell';
import { account, remote } from '../../platform/server.client';
import { zoneHere } from '../../platform/time/zone-names';
import { users } from '../people/records.client';
import { Question } from './question.client';
import { responses, surveyInstances, surveys } from './records.client';
import { calcPercentChangeForGroupedQuestions, latestScore } from './scoring';
import { type NewSurvey, newSurvey, type SurveyBasics, surveyBasics } from './settings';
import {
  byQuestion,
  completeInstances,
  completeOrExpiredInstances,
  newestFirst,
  oldestFirst,
  openInstances,
  surveyOwner,
  surveyPath,
} from './survey';
import type { surveyMethods } from './survey.server';
import type { SurveyDoc } from './surveys';

/**
 * Only the type of the server's methods is imported, so calls are checked at compile time without
 * server code reaching the browser.
 */
const server = remote<typeof surveyMethods>();

/** Surveys, their instances and answers, read from what the server has sent of them. */
export const Survey = {
  async createSurveyWithQuestionIds(...settings: NewSurvey): Promise<string> {
    const user = users().get(account.userId);
    // Nothing comes of this while nobody is signed in or the user's record has not arrived; the
    // failure below covers both, as well as a user for whom newSurvey makes no survey.
    const survey = user && newSurvey(user, settings);
    if (!survey) throw new Failure('unknown-coach', 'A survey belongs to a coach');
    return surveys().insert(survey);
  },

  updateSurveyAutoSend: server.updateSurveyAutoSend,
  updateSurveyWithQuestionIds: server.updateSurveyWithQuestionIds,
  updateSurveyDeliveryTimes: server.updateSurveyDeliveryTimes,

  async updateSurvey(...[surveyId, ...settings]: [surveyId: string, ...SurveyBasics]): Promise<void> {
    const updated = { updated: new Date(), updatedBy: account.userId ?? undefined };
    await surveys().update(surveyId, { $set: { ...surveyBasics(settings), ...updated } });
    // Gets nothing but the id, so the new settings must be stored before this call.
    await server.resetJobsAfterUpdate(surveyId);
  },

  /** The questions go first: once no survey lists them, they are nobody's. */
  async deleteSurvey(surveyId: string, removeQuestions = false): Promise<void> {
    // Looks only among the surveys that this page holds; one that was never sent here counts as
    // missing.
    const survey = surveys().get(surveyId);
    if (!survey) throw new Failure(404, 'There is no such survey');
    // If this fails, the survey is still there and still lists its questions, so the deletion can
    // be tried again.
    if (removeQuestions) await Question.removeQuestions(survey.questions);
    await surveys().remove(surveyId);
  },

  addNewQuestionToSurvey: server.surveyAddNewQuestionToSurvey,
  /** The question itself stays. One that is to go as well goes first: once no survey lists it, only its maker may. */
  removeQuestionFromSurvey: (surveyId: string, questionId: string) =>
    surveys().update(surveyId, { $pull: { questions: questionId } }),

  getSurveysForUser(coachId?: string | null, teamId?: string | null): SurveyDoc[] {
    const userId = coachId ?? account.userId;
    // For an assistant with access this is the head coach: 'all' asking for the lions gets the
    // surveys of 'ann'. An assistant without access has no owner here and gets an empty list.
    const coach = userId && surveyOwner(userId, users().get(userId), teamId ?? undefined);
    // Without a team the query asks for a null teamId, not for the coach's surveys of every team.
    return coach ? surveys().find({ coach, teamId: teamId ?? null }, oldestFirst) : [];
  },
  getActiveTeamSurveys: server.getActiveTeamSurveys,
  getSurveyById: (surveyId: string) => surveys().get(surveyId),
  getSurveyByIdCursor: (surveyId: string) => surveys().find({ _id: surveyId }),
  loadSurveyForUser(surveyId: string) {
    const survey = surveys().get(surveyId);
    if (survey) return { survey, questions: Question.getQuestions(survey.questions) };
    console.info('no survey found', surveyId);
    return undefined;
  },
  // The zone is filled in here because only the browser knows its own.
  createInitialSurveys: ({
    coachId,
    teamId,
    localTimeZone = zoneHere(),
  }: Parameters<typeof server.createInitialSurveys>[0]) =>
    server.createInitialSurveys({ coachId, teamId, localTimeZone }),

  createSurveyInstanceAndLinkForTeam: server.createSurveyInstanceAndLinkForTeam,
  getLinkForSurveyFromInstance: (surveyId: string, instanceId: string): string =>
    serverOrigin() + surveyPath(surveyId, instanceId),
  getRelativeLinkForSurveyFromInstance: surveyPath,

  getSurveyInstanceById: server.getSurveyInstanceById,
  // The limit of one day is worked out at the call. An unanswered instance therefore moves from
  // this query to the expired ones only when the query is made anew.
  getIncompleteSurveysForUser: (playerId: string) => surveyInstances().find(...openInstances(playerId)),
  getCompleteOrExpiredSurveysForUser: (playerId: string) =>
    surveyInstances().find(...completeOrExpiredInstances(playerId)),
  getCompleteSurveysForUser: (playerId: string) => surveyInstances().find(...completeInstances(playerId)),
  // Takes the newest instance whether or not it was completed, unlike the next method.
  getLatestSurveyInstanceForUser: (playerId: string, surveyId: string) =>
    surveyInstances().findOne({ playerId, surveyId }, newestFirst),
  getLatestCompletedSurveyInstanceForUser: (playerId: string) =>
    surveyInstances().findOne(...completeInstances(playerId)),
  loadAnswersForInstance: (surveyInstanceId: string) => responses().find({ surveyInstanceId }),
  // Keyed by question id; of two answers to one question, the later in the list wins.
  loadAnswersForInstanceArray: (surveyInstanceId: string) => byQuestion(responses().find({ surveyInstanceId })),

  submitAnswerForUser: server.submitAnswerForUser,
  // Positional form of submitSurveyForUserEx, without its `extra`.
  submitSurveyForUser: (surveyInstanceId: string, startedOn?: Date | null, isRescore?: boolean) =>
    server.submitSurveyForUserEx({ surveyInstanceId, startedOn, isRescore }),
  submitSurveyForUserEx: server.submitSurveyForUserEx,

  calcPercentChangeForGroupedQuestions,
  updateLatestScoreForAllPlayers: server.updateLatestScoreForAllPlayers,
  getPlayerIdsWithIncompleteSurveys: server.getPlayerIdsWithIncompleteSurveys,
  get30DayResponsesForPlayer: server.get30DayResponsesForPlayer,

  /** Over the newest completed instance of each of the coach's surveys. */
  getLatestScoreForPlayer: (playerId: string): number | false =>
    latestScore(surveys().find({ coach: account.userId }), Survey.getCompleteSurveysForUser(playerId)),
};
