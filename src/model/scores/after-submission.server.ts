import { players } from '../people/records.server';
import type { SurveyDoc } from '../surveys/surveys';
import { type AnsweredSurvey, latestResponses, sleepScale } from './latest-responses.server';
import { wellnessFields } from './player-averages.server';
import { wellnessOf } from './player-history.server';
import { warningFrom } from './player-warning.server';

/**
 * What a scored survey changes on its player, from one reading of the last weeks and as one change. The colour shows the
 * warning that a survey raises from the next day on, and so at once where the survey is yesterday's.
 */
export async function afterSubmission(answered: AnsweredSurvey, survey: SurveyDoc | undefined): Promise<void> {
  const { playerId } = answered.instance;
  const [player, sleep] = await Promise.all([players.get(playerId), sleepScale()]);
  const wellness = player?.teams?.[0] ? (await wellnessOf([player])).get(playerId) : undefined;
  const { $set, ...latest } = latestResponses(answered, survey, sleep);
  const coachWarning = warningFrom(answered.answers, answered.questions);
  const isLate = wellness && answered.instance.created < wellness.since;
  const warning = (isLate && wellness.low) || player?.coachWarning;
  await players.updateOne(
    { _id: playerId },
    {
      ...latest,
      $set: {
        ...$set,
        ...(wellness && wellnessFields(wellness, warning)),
        ...(coachWarning && { coachWarning }),
      },
    },
  );
}
