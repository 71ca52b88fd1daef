import { highestScore, ofGroup, weighingSurveys } from '../scores/player-state';
import type { SurveyDoc } from '../surveys/surveys';
import type { MentalVsPhysicalRecord } from './breakdowns';
import { type AskedInstances, meanScores } from './survey-sums.server';
import { idsOf, questionsOf } from './team-context.server';

/** Body and mind of the surveys completed in the span; `null` without any. What no question asks is not a number. */
export async function bodyAndMind(
  surveys: SurveyDoc[],
  span: Omit<AskedInstances, 'surveyIds'>,
): Promise<MentalVsPhysicalRecord | null> {
  const asked = await questionsOf(surveys);
  const weighing = weighingSurveys(surveys, asked);
  const means = await meanScores({ surveyIds: idsOf(weighing), ...span });
  const highest = (group: string) => highestScore(weighing, ofGroup(asked, group)) || Number.NaN;
  return means ? { body: means.body / highest('body'), mind: means.mind / highest('mind') } : null;
}
