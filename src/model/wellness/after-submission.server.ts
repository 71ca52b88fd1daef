import { surveyInstances } from '../surveys/records.server';
import { recordLatestSurveyReponses } from './latest-responses.server';
import { getPlayerAverages } from './player-averages.server';
import { PlayerWarning } from './player-warning.server';

interface Between {
  /** The player's averages for each survey, which belong between the latest answers and the warning. */
  updateLatestScores: () => Promise<void>;
}

/**
 * What a scored survey changes on its player, in this order: so the colour of a submission doesn't show
 * yet the warning that the same submission raises.
 */
export async function afterSubmission(instanceId: string, { updateLatestScores }: Between): Promise<void> {
  const instance = await surveyInstances.get(instanceId);
  if (!instance) return;
  await getPlayerAverages(instance.playerId);
  await recordLatestSurveyReponses(instanceId);
  await updateLatestScores();
  await PlayerWarning.findLowSurveyResponsesForSurveyInstance(instanceId);
}
