/*
 * Builds the change that stores a player's answers to one survey under that survey's id on the
 * player's record. `latestResponses` only computes the change from documents already read, so a
 * caller can merge it with others, while `recordLatestSurveyReponses` reads the documents and
 * writes it. `recordLatestSurveys` repeats this for the newest completed instance of each survey.
 */
import type { Modifier } from '../../platform/store/documents';
import { players } from '../people/records.server';
import type { LatestResponsesRecord, PlayerDoc } from '../people/roster';
import { nameOf } from '../surveys/question';
import { questions, questionTypes, responses, surveyInstances, surveys } from '../surveys/records.server';
import type { QuestionDoc, QuestionTypeDoc, ResponseDoc, SurveyDoc, SurveyInstanceDoc } from '../surveys/surveys';

export interface AnsweredSurvey {
  instance: SurveyInstanceDoc;
  answers: readonly ResponseDoc[];
  /** The questions that were answered, in stored order. */
  questions: readonly QuestionDoc[];
}

/** Keeps the player's latest answers of a survey on its record, where the player cards read them. */
export async function recordLatestSurveyReponses(surveyInstanceId: string): Promise<void> {
  const instance = await surveyInstances.get(surveyInstanceId);
  if (!instance) return;
  const [survey, answers, sleep] = await Promise.all([
    surveys.get(instance.surveyId),
    responses.find({ surveyInstanceId }),
    sleepScale(),
  ]);
  // Looked up from the answers, not from the survey, so it also works when the survey is no longer
  // found.
  const asked = await questions.find({ _id: { $in: answers.map(({ questionId }) => questionId) } });
  const change = latestResponses({ instance, answers, questions: asked }, survey, sleep);
  await players.updateOne({ _id: instance.playerId }, change);
}

/** The same of each survey that the player has answered. */
export async function recordLatestSurveys(playerId: string): Promise<void> {
  const completed = await surveyInstances.find({ playerId, complete: true }, { sort: { created: 1 } });
  // A later entry with the same key replaces the earlier one, so the ascending sort is what leaves
  // the newest instance of each survey.
  const latest = new Map(completed.map(({ surveyId, _id }) => [surveyId, _id]));
  for (const instanceId of latest.values()) await recordLatestSurveyReponses(instanceId);
}

export const sleepScale = () => questionTypes.findOne({ type: 'sleepLikert' });

/** How the answers change the player's record. The date of the latest completed survey only moves on. */
export function latestResponses(
  { instance, answers, questions: asked }: AnsweredSurvey,
  survey: SurveyDoc | undefined,
  sleep: QuestionTypeDoc | undefined,
): Modifier<PlayerDoc> {
  // Dotted paths change single fields: entries of other surveys stay, and so does this survey's
  // `lastCompleteSurveyInstance` when the instance is not complete.
  const path = `latestSurveyResponses.${instance.surveyId}` as const;
  return {
    $set: {
      [`${path}.responses`]: answersByLabel(answers, asked, sleep),
      [`${path}.updated`]: instance.completedOn ?? new Date(),
      [`${path}.priority`]: survey?.surveyPriority ?? null,
      [`${path}.surveyTitle`]: survey?.title ?? '',
    },
    ...(instance.complete && { $max: { [`${path}.lastCompleteSurveyInstance`]: instance.created } }),
  };
}

/**
 * The list follows the order of `asked` and leaves out questions without an answer. An answer of 4
 * gives an `answerPercent` of 0.8. For a sleep question `answerValue` is the label that the scale
 * has for that value, and the plain number where the scale or the value is missing.
 */
function answersByLabel(
  answers: readonly ResponseDoc[],
  asked: readonly QuestionDoc[],
  sleep: QuestionTypeDoc | undefined,
): LatestResponsesRecord['responses'] {
  const byQuestion = new Map(answers.map(({ questionId, answer }) => [questionId, answer]));
  return asked.flatMap(({ _id, type, ...question }) => {
    const answer = byQuestion.get(_id);
    if (answer === undefined) return [];
    const hours = type === 'sleepLikert' ? sleep?.answers.find(({ value }) => value === answer)?.label : undefined;
    return [{ label: nameOf(question), answer, answerValue: hours ?? answer, answerPercent: answer / 5 }];
  });
}
