/*
 * Copies the answers of one survey instance onto the player's record, under the id of the survey,
 * so that the next answers to the same survey take their place. The questions are looked up by the
 * answers given, then both are joined to a labelled list and written in a single update with time,
 * priority and title.
 */
import { players } from '../roster/records.server';
import type { LatestResponsesRecord } from '../roster/roster';
import { questions, questionTypes, responses, surveyInstances, surveys } from '../surveys/records.server';
import type { QuestionDoc, QuestionTypeDoc, ResponseDoc } from '../surveys/surveys';

/** Keeps the player's latest answers of a survey on its record, where the player cards read them. */
export async function recordLatestSurveyReponses(surveyInstanceId: string): Promise<void> {
  const instance = await surveyInstances.get(surveyInstanceId);
  if (!instance) return;
  const { surveyId, playerId } = instance;
  const [survey, answers, sleep, lastComplete] = await Promise.all([
    surveys.get(surveyId),
    responses.find({ surveyInstanceId }),
    questionTypes.findOne({ type: 'sleepLikert' }),
    surveyInstances.findOne({ playerId, surveyId, complete: true }, { sort: { created: -1 } }),
  ]);
  // Has to wait for the reads above, as the question ids come out of the answers.
  const asked = await questions.find({ _id: { $in: answers.map(({ questionId }) => questionId) } });
  const path = `latestSurveyResponses.${surveyId}` as const;
  // Dotted paths leave the entries of other surveys alone. Without a completed instance an earlier
  // lastCompleteSurveyInstance stays too.
  await players.updateOne(
    { _id: playerId },
    {
      $set: {
        [`${path}.responses`]: answersByLabel(answers, asked, sleep),
        [`${path}.updated`]: instance.completedOn ?? new Date(),
        [`${path}.priority`]: survey?.surveyPriority ?? null,
        [`${path}.surveyTitle`]: survey?.title ?? '',
        ...(lastComplete && { [`${path}.lastCompleteSurveyInstance`]: lastComplete.created }),
      },
    },
  );
}

function answersByLabel(
  answers: readonly ResponseDoc[],
  asked: readonly QuestionDoc[],
  sleep: QuestionTypeDoc | undefined,
): LatestResponsesRecord['responses'] {
  // If a question was answered twice, the later one in the list counts.
  const byQuestion = new Map(answers.map(({ questionId, answer }) => [questionId, answer]));
  return asked.flatMap(({ _id, reportLabel = '', type }) => {
    const answer = byQuestion.get(_id);
    if (answer === undefined) return [];
    // A sleep answer without a matching value falls back to its number.
    const hours = type === 'sleepLikert' ? sleep?.answers.find(({ value }) => value === answer)?.label : undefined;
    // An answer of 4 has an answerPercent of 0.8, so it is a fraction.
    return [{ label: reportLabel, answer, answerValue: hours ?? answer, answerPercent: answer / 5 }];
  });
}
