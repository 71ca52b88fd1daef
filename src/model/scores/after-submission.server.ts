import { players } from '../people/records.server';
import { latestScoreFields } from '../surveys/latest-scores.server';
import { surveys } from '../surveys/records.server';
import { type AnsweredSurvey, latestResponses, sleepScale } from './latest-responses.server';
import { wellnessStateOf } from './player-averages.server';
import { historyOf } from './player-history.server';
import { warningFrom } from './player-warning.server';

/**
 * What a scored survey changes on its player, from one reading of the last weeks and as one change. The colour doesn't
 * show yet the warning that the same survey raises.
 */
export async function afterSubmission(answered: AnsweredSurvey): Promise<void> {
  const { playerId, surveyId } = answered.instance;
  const now = new Date();
  const [history, sleep] = await Promise.all([historyOf(playerId, now), sleepScale()]);
  const survey = history?.surveys.find(({ _id }) => _id === surveyId) ?? (await surveys.get(surveyId));
  const { $set, ...latest } = latestResponses(answered, survey, sleep);
  const coachWarning = warningFrom(answered.answers, answered.questions);
  await players.updateOne(
    { _id: playerId },
    {
      ...latest,
      $set: {
        ...$set,
        ...(history && { ...wellnessStateOf(history, now), ...(await latestScoreFields(history, now)) }),
        ...(coachWarning && { coachWarning }),
      },
    },
  );
}
