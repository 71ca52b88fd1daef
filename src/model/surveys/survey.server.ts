/*
 * Carries out what coaches and players do with surveys, and offers part of it to clients. `Survey`
 * joins the operations of several modules with the editing done here, while `surveyMethods` gives
 * each remote call its argument shapes, a permission rule in `may` and the function to run. Edits
 * of settings all end in `change`, which writes them in turn for each survey and then resets the
 * survey's jobs. Their permission rules wait in the same turn, which keeps edits in the order of
 * arrival.
 */
import { z } from 'zod';
import { changedFields } from '../../platform/changed-fields';
import { date, flag, id, ids, optional, shortText, text } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { inTurn } from '../../platform/in-turn';
import { log } from '../../platform/log.server';
import { transaction } from '../../platform/store/database.server';
import { daysAgo } from '../../platform/time/spans';
import { administrator, callingUser, coachOfPlayer, coachOfTeam, isCaller } from '../people/access.server';
import { players, teams } from '../people/records.server';
import { answererOrCoach, coachOfSurvey, mayList } from './access.server';
import { resetJobsAfterUpdate, SurveyDelivery } from './delivery.server';
import { createInitialSurveys, type InitialSurveysFor, loadFixture } from './initial-surveys.server';
import { Instances } from './instances.server';
import { SurveyScores } from './latest-scores.server';
import { Question } from './question.server';
import { responses, surveys } from './records.server';
import { type NewSurvey, newSurvey, type SurveyBasics, surveyBasics } from './settings';
import { allOf, allSettings, deliverySettings } from './settings.server';
import { Submission } from './submission.server';
import { oldestFirst } from './survey';
import type { ResponseDoc, SurveyDoc } from './surveys';
import { surveysOf } from './surveys-of.server';

/**
 * The intersection drops any key that SurveyDoc lacks, so a table of settings may have more keys
 * than the document. All of them are optional.
 */
type Settings<K extends string> = Partial<Pick<SurveyDoc, K & keyof SurveyDoc>>;
type OfSurvey = { surveyId: string };

interface EditedSurvey extends OfSurvey, Settings<keyof typeof allSettings> {
  surveyTitle: string;
  questionIds: string[];
  /**
   * Handed to changedFields together with the complete settings, to narrow down what gets written.
   */
  changed?: readonly string[];
}

/** Surveys, what players answered to them, and the scores that follow. */
export const Survey = {
  ...Instances,
  ...Submission,
  ...SurveyScores,
  ...SurveyDelivery,

  async createSurveyWithQuestionIds(...settings: NewSurvey): Promise<string> {
    const user = await callingUser();
    // The same newSurvey serves the browser, so both sides build a survey by the same rules. It
    // may yield nothing, which fails below just like a missing user.
    const survey = user && newSurvey(user, settings);
    if (!survey) throw new Failure('unknown-coach', 'A survey belongs to a coach');
    const surveyId = await surveys.insert(survey);
    // Takes only the id, so it must follow the insert.
    await resetJobsAfterUpdate(surveyId);
    return surveyId;
  },

  updateSurveyAutoSend: ({ surveyId, enableAutoSend }: OfSurvey & { enableAutoSend: boolean }) =>
    change(surveyId, { enableAutoSend }),

  /** Settings that are left out are emptied. */
  updateSurveyWithQuestionIds({ surveyId, surveyTitle, questionIds, changed, ...settings }: EditedSurvey) {
    // The form's names become the document's here: surveyTitle turns into title and questionIds
    // into questions. allOf completes the other settings before changedFields picks from the
    // whole.
    const given = { title: surveyTitle, questions: questionIds, ...allOf(allSettings, settings) };
    return change(surveyId, changedFields(given, changed));
  },

  // Goes through allOf as well, but with the smaller table, so a delivery time left out is emptied
  // while settings outside that table keep their values.
  updateSurveyDeliveryTimes: ({ surveyId, ...settings }: OfSurvey & Settings<keyof typeof deliverySettings>) =>
    change(surveyId, allOf(deliverySettings, settings)),

  updateSurvey: (...[surveyId, ...settings]: [surveyId: string, ...SurveyBasics]) =>
    change(surveyId, surveyBasics(settings)),

  /** The questions go first: once no survey lists them, they are nobody's. */
  deleteSurvey: (surveyId: string, removeQuestions = false): Promise<void> =>
    transaction(async () => {
      // The lookup and both removals share one transaction: if removing the survey fails, its
      // questions are not lost either. Deleting a survey twice ends in the 404.
      const survey = await surveys.get(surveyId);
      if (!survey) throw new Failure(404, 'There is no such survey');
      if (removeQuestions) await Question.removeQuestions(survey.questions);
      await surveys.remove({ _id: surveyId });
    }),

  // Appends without looking for the id, so running it twice lists the question twice. The result
  // is the number of surveys changed, 0 for an unknown id.
  addNewQuestionToSurvey: (surveyId: string, questionId: string): Promise<number> =>
    surveys.updateOne({ _id: surveyId }, { $push: { questions: questionId } }),

  /** The question itself stays. */
  async removeQuestionFromSurvey(surveyId: string, questionId: string): Promise<void> {
    await surveys.updateOne({ _id: surveyId }, { $pull: { questions: questionId } });
  },

  getSurveysForUser: (coachId?: string | null, teamId?: string | null) => surveysOf({ coachId, teamId }),

  getActiveTeamSurveys: ({ teamId }: { teamId: string }) => surveys.find({ teamId, enableAutoSend: true }, oldestFirst),

  getSurveyById: (surveyId: string) => surveys.get(surveyId),
  getSurveyByIdCursor: (surveyId: string) => surveys.find({ _id: surveyId }),

  // An unknown id is logged and gives undefined, not a failure, so callers must check the result.
  async loadSurveyForUser(surveyId: string) {
    const survey = await surveys.get(surveyId);
    if (survey) return { survey, questions: await Question.getQuestions(survey.questions) };
    log.info(`no survey found ${surveyId}`);
    return undefined;
  },

  createInitialSurveys,
  loadFixture,

  // The thirty days are counted back from the moment of the call.
  get30DayResponsesForPlayer: (playerId: string): Promise<ResponseDoc[]> =>
    responses.find({ playerId, created: { $gt: daysAgo(30) } }, oldestFirst),
};

/** Returns how many surveys there are with this id, 0 or 1. */
async function change(surveyId: string, settings: Partial<SurveyDoc>): Promise<number> {
  // Placed after the settings in the update below, so these two win over fields of the same name.
  // Without a caller, updatedBy is undefined and not null.
  const updated = { updated: new Date(), updatedBy: callerId() ?? undefined };
  // Only the write is done in turn. The job reset follows outside it, so a slow reset holds up no
  // later edit of the same survey.
  const changed = await inTurn(settingsOf(surveyId), () =>
    surveys.updateOne({ _id: surveyId }, { $set: { ...settings, ...updated } }),
  );
  // Reads nothing from this call but the id, so it has to come after the write. Should it fail,
  // the caller gets the error although the settings are already stored.
  await resetJobsAfterUpdate(surveyId);
  return changed;
}

/**
 * The rules in `inOrder` and the writes in `change` must share this name. Say edits A and B of one
 * survey arrive together: B's rule waits for A's, so A reaches its write first even if its own
 * check takes longer. Edits of other surveys have other names and don't wait.
 */
const settingsOf = (surveyId: string) => `settings of ${surveyId}`;

/** A client's next call doesn't wait for these. Judged in turn, changes are also made in the order in which they came. */
const inOrder =
  <A extends OfSurvey>(rule: (args: A) => Promise<boolean>) =>
  (args: A): Promise<boolean> =>
    inTurn(settingsOf(args.surveyId), () => rule(args));

/** The team's surveys are its head coach's, whoever of its coaches asks. */
async function createSurveysForTeam({ teamId, localTimeZone }: InitialSurveysFor) {
  // The owner is read from the team, not from the coachId that the client sent. For an unknown
  // team nothing is created.
  const team = await teams.get(teamId);
  return team && createInitialSurveys({ coachId: team.coachId, localTimeZone, teamId });
}

/** An open survey for trying things: the first of its kind that the coach has, for one of its players. */
async function devCreateSurveyInstance({ rpe, $created }: { rpe?: boolean; $created?: Date }) {
  const coach = callerId();
  // Each lookup feeds the next: the survey names the team, and the team leads to a player. If
  // either is missing, the call ends with an empty result and creates nothing.
  const survey = await surveys.findOne({ coach, surveyType: rpe ? 'rpe' : 'wellness' });
  const player = survey && (await players.findOne({ coach, teams: survey.teamId }));
  return player && Survey.createSurveyInstanceForUser(survey._id, player._id, $created);
}

/** Every scale has five answers. A form may send the number as text. */
const answer = z
  .union([
    z.number(),
    z
      .string()
      .regex(/^\s*\d+\s*$/)
      .transform(Number),
  ])
  .pipe(z.number().int().min(1).max(5));

/**
 * Shape of the full submission. The shorter submitSurveyForUser borrows its startedOn, so both
 * accept a date, null or nothing there.
 */
const submission = {
  surveyInstanceId: id,
  startedOn: date.nullish(),
  extra: optional(z.object({ todaysActivities: z.array(text).max(100).optional(), playerComments: text.optional() })),
  isRescore: optional(flag),
};

/** Players have no sign-in: their phones send the ids that they hold. */
export const surveyMethods = methods({
  getSurveyInstanceById: {
    args: [id],
    may: answererOrCoach,
    run: Survey.getSurveyInstanceById,
    unblock: true,
    again: true,
  },
  submitAnswerForUser: {
    args: { surveyId: id, questionId: id, answer, _inst: id },
    may: ({ _inst }) => answererOrCoach(_inst),
    run: Survey.submitAnswerForUser,
    unblock: true,
    again: true,
  },
  submitSurveyForUser: {
    args: [id, submission.startedOn],
    may: answererOrCoach,
    // Hands on just the instance and the start time; `extra` and `isRescore` need the next method.
    run: (instanceId, startedOn) => Survey.submitSurveyForUser(instanceId, startedOn),
    unblock: true,
    again: true,
  },
  submitSurveyForUserEx: {
    args: submission,
    may: ({ surveyInstanceId }) => answererOrCoach(surveyInstanceId),
    run: Survey.submitSurveyForUserEx,
    unblock: true,
    again: true,
  },

  createInitialSurveys: {
    args: { coachId: id, localTimeZone: optional(text), teamId: id },
    // The coachId serves only this check. An assistant sends its own id and passes, yet the
    // surveys go to the head coach.
    may: (team) => isCaller(team.coachId) && coachOfTeam(team),
    run: createSurveysForTeam,
    unblock: true,
  },
  updateSurveyAutoSend: {
    args: { surveyId: id, enableAutoSend: flag },
    may: inOrder(coachOfSurvey),
    run: Survey.updateSurveyAutoSend,
    unblock: true,
    again: 'unless answered',
  },
  updateSurveyWithQuestionIds: {
    args: { surveyId: id, surveyTitle: shortText, questionIds: ids, ...allSettings, changed: optional(ids) },
    may: inOrder(async ({ surveyId, questionIds }) => (await coachOfSurvey({ surveyId })) && mayList(questionIds)),
    run: Survey.updateSurveyWithQuestionIds,
    unblock: true,
    again: 'unless answered',
  },
  updateSurveyDeliveryTimes: {
    args: { surveyId: id, ...deliverySettings },
    may: inOrder(coachOfSurvey),
    run: Survey.updateSurveyDeliveryTimes,
    unblock: true,
    again: 'unless answered',
  },
  resetJobsAfterUpdate: {
    args: [id],
    // The browser's updateSurvey writes through its collection and so bypasses `change`; it calls
    // this afterwards to have the jobs follow the new settings.
    may: (surveyId) => coachOfSurvey({ surveyId }),
    run: resetJobsAfterUpdate,
    unblock: true,
    again: true,
  },
  surveyAddNewQuestionToSurvey: {
    args: [id, id],
    // Being the survey's coach is not enough, since the question may belong to somebody else.
    // Unlike the edits above, this has no `again`: a second run would list the question twice.
    may: async (surveyId, questionId) => (await coachOfSurvey({ surveyId })) && mayList([questionId]),
    run: Survey.addNewQuestionToSurvey,
  },
  getActiveTeamSurveys: { args: { teamId: id }, may: coachOfTeam, run: Survey.getActiveTeamSurveys, again: true },

  createSurveyInstanceAndLinkForTeam: {
    args: [id, id, optional(date)],
    // The two ids arrive independently, so rights to the survey don't stand in for rights to the
    // team.
    may: async (surveyId, teamId) => (await coachOfSurvey({ surveyId })) && coachOfTeam({ teamId }),
    run: Survey.createSurveyInstanceAndLinkForTeam,
  },
  devCreateSurveyInstance: {
    args: { rpe: optional(flag), $created: optional(date) },
    may: administrator,
    run: devCreateSurveyInstance,
  },
  updateLatestScoreForAllPlayers: {
    args: [id],
    may: isCaller,
    run: Survey.updateLatestScoreForAllPlayers,
    unblock: true,
    again: true,
  },
  getPlayerIdsWithIncompleteSurveys: {
    args: [id, id],
    // Coaches can ask only in their own name, and only about a team that they coach.
    may: (coachId, teamId) => isCaller(coachId) && coachOfTeam({ teamId }),
    run: Survey.getPlayerIdsWithIncompleteSurveys,
    unblock: true,
    again: true,
  },
  get30DayResponsesForPlayer: {
    args: [id],
    may: (playerId) => coachOfPlayer({ playerId }),
    run: Survey.get30DayResponsesForPlayer,
    again: true,
  },
});
