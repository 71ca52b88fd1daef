import { Survey } from '../../../model/surveys/survey.client';
import { outbox } from '../../../platform/outbox.client';
import { notify } from '../../../ui/notice';

/**
 * What a player taps is kept on the device until the server has it, also over a restart. Answers and submissions go out in
 * the order in which they were given, so that a score counts every answer.
 */

type SurveyAnswer = Parameters<typeof Survey.submitAnswerForUser>[0];
type SurveySubmission = Parameters<typeof Survey.submitSurveyForUserEx>[0];

const answer = 'survey-answer';
const submission = 'survey-submission';

outbox.handle<SurveyAnswer>(answer, {
  send: Survey.submitAnswerForUser,
  refused: ({ questionId }, reason) => console.error('The server refused an answer', questionId, reason),
});

outbox.handle<SurveySubmission>(submission, {
  send: async (survey) => (await Survey.submitSurveyForUserEx(survey)) !== undefined,
  refused: () => notify('Your survey could not be saved. Please tell your coach.', { duration: 15_000 }),
});

export const sendAnswer = (given: SurveyAnswer): void => outbox.put(answer, given);
export const sendSurvey = (survey: SurveySubmission): void => outbox.put(submission, survey);

/** Surveys that this device has submitted, and the server doesn't have yet. Observable. */
export const unsentSurveys = (): readonly string[] =>
  outbox.waiting<SurveySubmission>(submission).map(({ content }) => content.surveyInstanceId);
