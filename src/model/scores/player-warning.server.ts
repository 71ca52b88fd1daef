import { hoursAgo, startOfUtcDay } from '../../platform/time/spans';
import { players } from '../people/records.server';
import { questions, responses, surveyInstances } from '../surveys/records.server';
import { isLow } from '../surveys/survey';
import type { QuestionDoc, ResponseDoc } from '../surveys/surveys';

/** A low answer stays a warning for so long, unless a later survey has replaced it. */
const hoursOfWarning = 20;

/** What a coach reads under the player's name: of several low answers the last one. */
export function warningFrom(answers: readonly ResponseDoc[], asked: readonly QuestionDoc[]): string | undefined {
  const labels = new Map(asked.map(({ _id, reportLabel, label }) => [_id, reportLabel || label]));
  const last = answers.filter((response) => isLow(response) && labels.has(response.questionId)).at(-1);
  return last && `TODAY: ${labels.get(last.questionId)}`;
}

/** Flags players whose latest answers were low, so that their coaches see it at once. */
export const PlayerWarning = {
  /** Sets the warning from the low answers of one survey. Without any, an earlier warning stays. */
  async findLowSurveyResponsesForSurveyInstance(surveyInstanceId: string): Promise<void> {
    await PlayerWarning.scanResponsesForTodayWarning((await responses.find({ surveyInstanceId })).filter(isLow));
  },

  /** Removes the warning, or sets it again from the low answers of the last hours. */
  async clearWarningForPlayer(playerId: string): Promise<void> {
    const since = hoursAgo(hoursOfWarning);
    const recent = await surveyInstances.find({ playerId, complete: true, created: { $gt: since } });
    const answers = await responses.find({
      surveyInstanceId: { $in: recent.map(({ _id }) => _id) },
      created: { $gt: since },
    });
    const low = answers.filter(isLow);
    if (low.length > 0) await PlayerWarning.scanResponsesForTodayWarning(low);
    else await players.updateOne({ _id: playerId }, { $unset: { coachWarning: true } });
  },

  async findLowSurveyResponses(): Promise<void> {
    const today = await responses.find({ created: { $gt: new Date(startOfUtcDay(new Date())) } });
    await PlayerWarning.scanResponsesForTodayWarning(today.filter(isLow));
  },

  async scanResponsesForTodayWarning(answers: readonly ResponseDoc[]): Promise<void> {
    const [instances, asked] = await Promise.all([
      surveyInstances.find({ _id: { $in: [...new Set(answers.map(({ surveyInstanceId }) => surveyInstanceId))] } }),
      questions.find({ _id: { $in: [...new Set(answers.map(({ questionId }) => questionId))] } }),
    ]);
    const playerOf = new Map(instances.map(({ _id, playerId }) => [_id, playerId]));
    for (const playerId of new Set(playerOf.values())) {
      const own = answers.filter(({ surveyInstanceId }) => playerOf.get(surveyInstanceId) === playerId);
      const coachWarning = warningFrom(own, asked);
      if (coachWarning) await players.updateOne({ _id: playerId }, { $set: { coachWarning } });
    }
  },
};

export const { clearWarningForPlayer } = PlayerWarning;
