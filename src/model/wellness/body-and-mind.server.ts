import { highestScore, ofGroup } from '../scores/player-state';
import type { SurveyDoc } from '../surveys/surveys';
import type { MentalVsPhysicalRecord } from './breakdowns';
import { type AskedInstances, meanScores } from './survey-sums.server';
import { idsOf, questionsOf } from './team-context.server';

/** Body and mind of the surveys completed in the span; `null` without any. What no question asks is not a number. */
export async function bodyAndMind(
  surveys: readonly SurveyDoc[],
  span: Omit<AskedInstances, 'surveyIds'>,
): Promise<MentalVsPhysicalRecord | null> {
  const [means, asked] = await Promise.all([meanScores({ surveyIds: idsOf(surveys), ...span }), questionsOf(surveys)]);
  const highest = (group: string) => highestScore(surveys, ofGroup(asked, group)) || Number.NaN;
  return means ? { body: means.body / highest('body'), mind: means.mind / highest('mind') } : null;
}
