import { Failure } from '../../platform/failure';
import { log } from '../../platform/log.server';
import { afterSubmission } from '../wellness/after-submission.server';
import { inTurn } from './in-turn.server';
import { questions, responses, surveyInstances, surveys } from './records.server';
import { scoreOf } from './scoring';
import type { SurveyInstanceDoc } from './surveys';

/**
 * Answers as they come from a player's phone, and the score that follows. Everything about one instance happens in
 * turn, so that a submission counts all answers that were received before it.
 */

export interface SurveyAnswerRecord {
  surveyId: string;
  questionId: string;
  answer: number;
  /** The instance. */
  _inst: string;
}

export interface SurveySubmission {
  surveyInstanceId: string;
  startedOn?: Date | null;
  extra?: Pick<SurveyInstanceDoc, 'todaysActivities' | 'playerComments'>;
  /** Only the score is worked out again. */
  isRescore?: boolean;
}

/** Stores the answer, or changes the one that the question has already. Answers the id of a new one. */
const submitAnswerForUser = ({ surveyId, questionId, answer, _inst }: SurveyAnswerRecord) =>
  inTurn(_inst, async (): Promise<string | undefined> => {
    const [instance, answers] = await loadAnswered(_inst);
    const given = answers.find((response) => response.questionId === questionId);
    if (given) {
      await responses.updateOne({ _id: given._id }, { $set: { answer, updated: new Date() } });
      return undefined;
    }
    return responses.insert({
      surveyId,
      questionId,
      answer,
      surveyInstanceId: _inst,
      playerId: instance?.playerId,
      instanceCreated: instance?.created,
      created: new Date(),
    });
  });

const loadAnswered = (surveyInstanceId: string) =>
  Promise.all([surveyInstances.get(surveyInstanceId), responses.find({ surveyInstanceId })]);

const submitSurveyForUser = (surveyInstanceId: string, startedOn?: Date | null, isRescore?: boolean) =>
  submitSurveyForUserEx({ surveyInstanceId, startedOn, isRescore });

/** Scores the instance, completes it, and brings the player's wellness state up to date. */
const submitSurveyForUserEx = ({ surveyInstanceId, startedOn, extra, isRescore }: SurveySubmission) =>
  inTurn(surveyInstanceId, async (): Promise<{ score: number }> => {
    const [instance, answers] = await loadAnswered(surveyInstanceId);
    if (!instance) throw new Failure(404, 'There is no such survey');
    const answered = await questions.find({ _id: { $in: answers.map(({ questionId }) => questionId) } });
    const scored = scoreOf(answers, answered);
    const completed = isRescore ? {} : { complete: true, completedOn: new Date(), startedOn };
    await surveyInstances.updateOne({ _id: surveyInstanceId }, { $set: { ...extra, ...completed, ...scored } });
    // Two surveys of one player may be submitted at once: the later one has to see the earlier one's score.
    await inTurn(instance.playerId, () =>
      afterSubmission({ instance: { ...instance, ...completed }, answers, questions: answered }),
    );
    return { score: scored.score };
  });

/** For when questions have got other weights. */
async function rescoreAllCompletedSurveys(coachId: string): Promise<void> {
  const own = await surveys.find({ coach: coachId }, { fields: { _id: 1 } });
  const completed = await surveyInstances.find(
    { surveyId: { $in: own.map(({ _id }) => _id) }, complete: true },
    { fields: { _id: 1 } },
  );
  for (const [index, { _id }] of completed.entries()) {
    await submitSurveyForUser(_id, undefined, true);
    log.info(`${index} of ${completed.length}`);
  }
}

export const Submission = {
  submitAnswerForUser,
  submitSurveyForUser,
  submitSurveyForUserEx,
  rescoreAllCompletedSurveys,
};
