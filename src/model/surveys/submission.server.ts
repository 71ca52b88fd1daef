import { Failure } from '../../platform/failure';
import { inTurn } from '../../platform/in-turn';
import { log } from '../../platform/log.server';
import { afterSubmission } from '../scores/after-submission.server';
import { highestScores } from '../scores/scale';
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

interface SurveySubmission {
  surveyInstanceId: string;
  startedOn?: Date | null;
  extra?: Pick<SurveyInstanceDoc, 'todaysActivities' | 'playerComments'>;
  /** Only the score is worked out again. */
  isRescore?: boolean;
}

/** Answers to one instance that are on their way to the store together. */
interface Arriving {
  byQuestion: Map<string, SurveyAnswerRecord>;
  /** By question: the id of an answer that is the question's first, and nothing for one that was there before. */
  stored: Promise<Map<string, string | undefined>>;
}

const arriving = new Map<string, Arriving>();

/**
 * Stores the answer, or changes the one that the question has already. Returns the id of a new one. The instance decides
 * which survey it is, whatever the phone sends, and what it asks.
 */
async function submitAnswerForUser(given: SurveyAnswerRecord): Promise<string | undefined> {
  const { _inst: instanceId, questionId } = given;
  const waiting = arriving.get(instanceId) ?? startStoring(instanceId);
  waiting.byQuestion.set(questionId, given);
  const stored = await waiting.stored;
  if (!stored.has(questionId)) throw new Failure(404, "The survey doesn't ask this question");
  return stored.get(questionId);
}

/** A phone sends several answers at once: those that come while others are being stored share the next turn. */
function startStoring(instanceId: string): Arriving {
  const byQuestion: Arriving['byQuestion'] = new Map();
  const stored = inTurn(instanceId, () => {
    arriving.delete(instanceId);
    return storeAnswers(instanceId, [...byQuestion.values()]);
  });
  const started = { byQuestion, stored };
  arriving.set(instanceId, started);
  return started;
}

async function storeAnswers(surveyInstanceId: string, given: readonly SurveyAnswerRecord[]) {
  const [instance, answers] = await loadAnswered(surveyInstanceId);
  if (!instance) throw unknownInstance();
  const { surveyId, playerId, created: instanceCreated } = instance;
  const known = new Map(answers.map(({ _id, questionId }) => [questionId, _id]));
  const stored = new Map<string, string | undefined>();
  for (const { questionId, answer } of given) {
    const _id = known.get(questionId);
    if (!_id) continue;
    await responses.updateOne({ _id }, { $set: { answer, updated: new Date() } });
    stored.set(questionId, undefined);
  }
  const others = given.filter(({ questionId }) => !known.has(questionId));
  if (others.length === 0) return stored;
  const asked = new Set((await surveys.get(surveyId))?.questions);
  const first = others.filter(({ questionId }) => asked.has(questionId));
  const common = { surveyId, surveyInstanceId, playerId, instanceCreated, created: new Date() };
  const ids = await responses.insertMany(first.map(({ questionId, answer }) => ({ ...common, questionId, answer })));
  for (const [index, { questionId }] of first.entries()) stored.set(questionId, ids[index]);
  return stored;
}

const unknownInstance = () => new Failure(404, 'There is no such survey');

const loadAnswered = (surveyInstanceId: string) =>
  Promise.all([surveyInstances.get(surveyInstanceId), responses.find({ surveyInstanceId })]);

const submitSurveyForUser = (surveyInstanceId: string, startedOn?: Date | null, isRescore?: boolean) =>
  submitSurveyForUserEx({ surveyInstanceId, startedOn, isRescore });

/** Scores the instance, completes it, and brings the player's wellness state up to date. */
const submitSurveyForUserEx = ({ surveyInstanceId, startedOn, extra, isRescore }: SurveySubmission) =>
  inTurn(surveyInstanceId, async (): Promise<{ score: number }> => {
    const [instance, answers] = await loadAnswered(surveyInstanceId);
    if (!instance) throw unknownInstance();
    const survey = await surveys.get(instance.surveyId);
    const given = new Set(answers.map(({ questionId }) => questionId));
    const asked = await questions.find({ _id: { $in: [...new Set([...given, ...(survey?.questions ?? [])])] } });
    const scored = {
      ...scoreOf(answers, asked),
      ...(survey && !survey.surveyType && { highest: highestScores([survey], asked) }),
    };
    const completed = isRescore ? {} : { complete: true, completedOn: new Date(), startedOn };
    await surveyInstances.updateOne({ _id: surveyInstanceId }, { $set: { ...extra, ...completed, ...scored } });
    // Two surveys of one player may be submitted at once: the later one has to see the earlier one's score.
    await inTurn(instance.playerId, () =>
      afterSubmission(
        {
          instance: { ...instance, ...completed },
          answers,
          questions: asked.filter(({ _id }) => given.has(_id)),
        },
        survey,
      ),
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
