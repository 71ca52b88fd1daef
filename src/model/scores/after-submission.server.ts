import { players } from '../people/records.server';
import type { SurveyDoc } from '../surveys/surveys';
import { type AnsweredSurvey, latestResponses, sleepScale } from './latest-responses.server';
import { wellnessFields } from './player-record.server';
import { wellnessOf } from './player-state.server';
import { warningFrom } from './player-warning.server';

/**
 * What a scored survey changes on its player, from one reading of the last weeks and as one change. Its own warning colours the
 * player with the next survey or from the next day on, and at once where the survey is yesterday's.
 */
export async function afterSubmission(answered: AnsweredSurvey, survey: SurveyDoc | undefined): Promise<void> {
  const { playerId } = answered.instance;
  const [player, sleep] = await Promise.all([players.get(playerId), sleepScale()]);
  const wellness = player?.teams?.[0] ? (await wellnessOf([player])).get(playerId) : undefined;
  const { $set, ...latest } = latestResponses(answered, survey, sleep);
  const raised = warningFrom(answered.answers, answered.questions);
  const isYesterdays = wellness?.low && answered.instance.created < wellness.since;
  // The next survey may have gone out meanwhile, and taken an earlier warning with it.
  await players.updateMany({ _id: playerId }, ({ coachWarning }) => ({
    ...latest,
    $set: {
      ...$set,
      ...(wellness && wellnessFields(wellness, (isYesterdays && raised) || coachWarning)),
      ...(raised && { coachWarning: raised }),
    },
  }));
}
