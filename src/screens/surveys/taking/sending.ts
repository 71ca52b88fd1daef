import { submission } from '../../../model/surveys/survey';
import { Survey } from '../../../model/surveys/survey.client';
import { outbox } from '../../../platform/outbox.client';
import { notify } from '../../../ui/notice';

/**
 * What a player taps is kept on the device until the server has it, also over a restart. Answers and submissions go out in
 * the order in which they were given, so that a score counts every answer. None waits for what the server says to the last
 * one: many a phone is in the pocket a moment after the last tap.
 */

type SurveyAnswer = Parameters<typeof Survey.submitAnswerForUser>[0];
type SurveySubmission = Parameters<typeof Survey.submitSurveyForUserEx>[0];

/** Since the page was opened. */
const submitted = new Set<string>();

const answer = 'survey-answer';

outbox.handle<SurveyAnswer>(answer, {
  inARow: true,
  send: Survey.submitAnswerForUser,
  refused: ({ questionId }, reason) => console.error('The server refused an answer', questionId, reason),
});

outbox.handle<SurveySubmission>(submission, {
  inARow: true,
  send: async (survey) => (await Survey.submitSurveyForUserEx(survey)) !== undefined,
  refused({ surveyInstanceId }) {
    submitted.delete(surveyInstanceId);
    notify('Your survey could not be saved. Please tell your coach.', { duration: 15_000 });
  },
});

export const sendAnswer = (given: SurveyAnswer): void => outbox.put(answer, given);
export function sendSurvey(survey: SurveySubmission): void {
  submitted.add(survey.surveyInstanceId);
  outbox.put(submission, survey);
}

/** What this device has submitted, whether or not the server's lists know it yet. Observable. */
export const submittedSurveys = (): ReadonlySet<string> =>
  new Set([
    ...submitted,
    ...outbox.waiting<SurveySubmission>(submission).map(({ content }) => content.surveyInstanceId),
  ]);
