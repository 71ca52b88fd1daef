/*
 * Answers subscriptions with live queries on surveys, questions, instances and answers, for
 * coaches and for players' phones. Each entry pairs the arguments it takes with a check in `may`
 * and a `run` that builds the queries. Where access or a relation between documents matters, `run`
 * first reads once to find the permitted ids, and the live queries then select by those ids. The
 * helpers above the table do that reading, and nothing is kept between calls.
 */
import { id, ids, optional } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { publications } from '../../platform/ddp/contract.server';
import type { LiveQuery } from '../../platform/store/live.server';
import { daysAgo } from '../../platform/time/spans';
import { callingUser, coachOfPlayer, openPlayers, phoneOrCoach, signedIn } from '../people/access.server';
import { players } from '../people/records.server';
import { answererOrCoach, openToCaller } from './access.server';
import { questions, questionTypes, responses, surveyInstances, surveys } from './records.server';
import { newestFirst, oldestFirst } from './survey';
import type { SurveyDoc, SurveyInstanceDoc } from './surveys';
import { surveysOf, whichSurveys } from './surveys-of.server';

/** What a player's phone needs of a survey. The rest is the coach's. */
const forPlayers = { fields: { title: 1, questions: 1, surveyType: 1 } } as const;

/**
 * Without documents the list is empty, and `$in` with an empty list matches nothing rather than
 * everything.
 */
const idsOf = (docs: readonly { _id: string }[]) => ({ _id: { $in: docs.map(({ _id }) => _id) } });

/**
 * The caller must have narrowed `found` to permitted surveys already, as nothing is checked here.
 * Two surveys may list the same question; a repeated id in `$in` does no harm.
 */
const withQuestions = (found: readonly SurveyDoc[]): LiveQuery[] => [
  surveys.live(idsOf(found), oldestFirst),
  questions.live({ _id: { $in: found.flatMap((survey) => survey.questions) } }),
];

/** Brothers who share a phone get the same text twice: the name tells whose survey each link opens. */
async function fieldsOfAnswerer(playerId: string) {
  const cellPhone = (await players.get(playerId))?.cellPhone;
  // The count includes the player, so only a second one makes the number shared. A player without
  // a number is never compared with others.
  const isShared = cellPhone ? (await players.count({ cellPhone })) > 1 : false;
  // Even when no name is needed the id is asked for, so that the player's document still arrives.
  return isShared ? ({ firstName: 1, lastName: 1 } as const) : ({ _id: 1 } as const);
}

const openSurveys = async (surveyIds: readonly string[]) =>
  withQuestions(await openToCaller(await surveys.find({ _id: { $in: surveyIds } })));

/** The newest seven, and all that can still be answered. The last month usually holds them; years take longer to read. */
async function recentInstances(playerId: string): Promise<SurveyInstanceDoc[]> {
  const month = await surveyInstances.find({ playerId, created: { $gt: daysAgo(30) } }, newestFirst);
  // Five instances in the last month lead to a second read without a date, seven don't.
  const recent = month.length < 7 ? await surveyInstances.find({ playerId }, newestFirst) : month;
  // Of nine instances, those at index 0 to 6 stay whatever their state; the eighth and ninth stay
  // only if incomplete and less than a day old. The order must be newest first for this to hold.
  return recent.filter(({ complete, created }, index) => index < 7 || (!complete && created > daysAgo(1)));
}

/** Those of the instances whose players the caller coaches. */
async function instancesOfOwnPlayers(instanceIds: readonly string[]): Promise<SurveyInstanceDoc[]> {
  const [user, found] = await Promise.all([callingUser(), surveyInstances.find({ _id: { $in: instanceIds } })]);
  const answering = { $in: [...new Set(found.map(({ playerId }) => playerId))] };
  // `$and` keeps the access condition apart from the id condition, so that neither can overwrite a
  // key of the other.
  const known = await players.find({ _id: answering, $and: [await openPlayers(user)] }, { fields: { _id: 1 } });
  const own = new Set(known.map(({ _id }) => _id));
  // Instances of other players drop out silently: the caller gets fewer, not an error.
  return found.filter(({ playerId }) => own.has(playerId));
}

export const surveyPublications = publications({
  getMySurveys: {
    args: [optional(id)],
    may: signedIn,
    run: async (teamId) => {
      // A selector is enough here, as no questions are needed. When there is none, its empty value
      // is returned in place of a query.
      const own = await whichSurveys({ coachId: callerId(), teamId });
      return own && surveys.live(own, oldestFirst);
    },
  },
  getMySurveysAndQuestions: {
    args: [optional(id)],
    may: signedIn,
    // The surveys themselves are read, because their question ids are needed for the second query.
    run: async (teamId) => withQuestions(await surveysOf({ coachId: callerId(), teamId })),
  },
  getSurveysAndQuestions: { args: [ids, optional(id)], may: signedIn, run: openSurveys },
  getSurveyAndQuestions: { args: [id, optional(id)], may: signedIn, run: (surveyId) => openSurveys([surveyId]) },

  getSevenDaySurveyForPlayer: {
    args: [id],
    may: (playerId) => coachOfPlayer({ playerId }),
    // The limit of seven days is worked out once, when the query is built.
    run: (playerId) => surveyInstances.live({ playerId, created: { $gt: daysAgo(7) } }, newestFirst),
  },
  getResponsesForSurveyInstances: {
    args: [ids],
    may: signedIn,
    run: async (instanceIds) => {
      const own = { surveyInstanceId: { $in: (await instancesOfOwnPlayers(instanceIds)).map(({ _id }) => _id) } };
      // The answers decide which questions go out, not the survey's list, so an answered question
      // that the survey has since dropped still comes along.
      const answered = new Set((await responses.find(own)).map(({ questionId }) => questionId));
      return [
        responses.live(own),
        questions.live({ _id: { $in: [...answered] } }),
        questionTypes.live({ type: 'sleepLikert' }),
      ];
    },
  },

  /** The player's own, by the id that its phone holds. */
  getSurveys: {
    args: [id],
    may: (playerId) => phoneOrCoach({ playerId }),
    run: async (playerId) => {
      const recent = await recentInstances(playerId);
      // Seven daily instances of one survey give a single id.
      const surveyIds = [...new Set(recent.map(({ surveyId }) => surveyId))];
      return [surveyInstances.live(idsOf(recent)), surveys.live({ _id: { $in: surveyIds } }, forPlayers)];
    },
  },
  loadSurvey: {
    args: [id],
    may: answererOrCoach,
    run: async (surveyInstanceId) => {
      const instance = await surveyInstances.get(surveyInstanceId);
      // A missing instance and a missing survey both end in `undefined`, and then nothing is
      // published.
      const survey = instance && (await surveys.get(instance.surveyId));
      if (!survey) return undefined;
      return [
        surveyInstances.live({ _id: surveyInstanceId }),
        // By its absence a phone knows that its player was removed.
        players.live({ _id: instance.playerId }, { fields: await fieldsOfAnswerer(instance.playerId) }),
        surveys.live({ _id: survey._id }, forPlayers),
        questions.live({ _id: { $in: survey.questions } }),
        responses.live({ surveyInstanceId }),
      ];
    },
  },
});
