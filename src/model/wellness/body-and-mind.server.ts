import { type Scores, shareOf } from '../scores/scale';
import { scaleOfSurveys } from '../scores/scored-surveys.server';
import type { SurveyDoc } from '../surveys/surveys';
import type { MentalVsPhysicalRecord } from './breakdowns';
import { type AskedInstances, meanScores } from './survey-sums.server';

/** Body and mind of the surveys completed in the span; `null` without any. What none of them asked is not a number. */
export async function bodyAndMind(
  surveys: SurveyDoc[],
  span: Omit<AskedInstances, 'surveyIds'>,
): Promise<MentalVsPhysicalRecord | null> {
  const scale = await scaleOfSurveys(surveys);
  const means = await meanScores({ scale, ...span });
  const share = (part: keyof Scores & keyof MentalVsPhysicalRecord) =>
    shareOf(means?.[part] ?? Number.NaN, scale.maximum[part]);
  return means ? { body: share('body'), mind: share('mind') } : null;
}
