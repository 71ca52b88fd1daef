import { query, transaction } from '../../platform/store/database.server';
import type { Span } from '../../platform/time/calendar';
import { hoursAgo, startOfUtcDay } from '../../platform/time/spans';
import { toText } from '../../platform/values';
import { players } from '../people/records.server';
import { nameOf } from '../surveys/question';
import { questions, responses, surveyInstances } from '../surveys/records.server';
import { highestLow, isLow } from '../surveys/survey';
import type { QuestionDoc, ResponseDoc } from '../surveys/surveys';
import { healthOf } from './player-state';

/** A low answer stays a warning for so long, unless a later survey has replaced it. */
const hoursOfWarning = 20;

/** What a coach reads under the player's name: of several low answers the last one. */
export function warningFrom(answers: readonly ResponseDoc[], asked: readonly QuestionDoc[]): string | undefined {
  const byId = new Map(asked.map((question) => [question._id, question]));
  const last = answers.filter((response) => isLow(response) && byId.has(response.questionId)).at(-1);
  return last && warningOf(byId.get(last.questionId));
}

const warningOf = (question: Parameters<typeof nameOf>[0] = {}): string => `TODAY: ${nameOf(question)}`;

/** The same of all that each player has completed of the surveys that were sent in a span, by the player's id. */
export async function lastLowAnswers({ playerIds, from, to }: Span & { playerIds: readonly string[] }) {
  const rows = await query<{ playerId: string; reportLabel?: string; label?: string }>(
    `select distinct on (instance."playerId") instance."playerId" #>> '{}' as "playerId",
            question.doc ->> 'reportLabel' as "reportLabel", question.doc ->> 'label' as label
     from surveyinstance as instance
     join respones as given on given."surveyInstanceId" = to_jsonb(instance._id)
     join questions as question on question._id = given."questionId" #>> '{}'
     where instance."playerId" = any($1::jsonb[]) and instance.created >= $2::jsonb and instance.created <= $3::jsonb
       and instance.doc -> 'complete' = 'true' and given.doc -> 'answer' between '0' and $4::jsonb
     order by instance."playerId", given.place desc`,
    [playerIds.map(toText), toText(from), toText(to), toText(highestLow)],
  );
  return new Map(rows.map(({ playerId, ...question }) => [playerId, warningOf(question)]));
}

/** Flags players whose latest answers were low, so that their coaches see it at once. */
export const PlayerWarning = {
  /** Sets the warning from the low answers of one survey. Without any, an earlier warning stays. */
  async findLowSurveyResponsesForSurveyInstance(surveyInstanceId: string): Promise<void> {
    await PlayerWarning.scanResponsesForTodayWarning((await responses.find({ surveyInstanceId })).filter(isLow));
  },

  /** Removes the warning, and with it what it did to health and colour, or sets it again from the low answers of the last hours. */
  clearWarningForPlayer: (playerId: string): Promise<void> =>
    transaction(async () => {
      // Whoever submits a low answer meanwhile sets its warning afterwards.
      await players.getLocked(playerId);
      const since = hoursAgo(hoursOfWarning);
      const recent = await surveyInstances.find({ playerId, complete: true, created: { $gt: since } });
      const answers = await responses.find({
        surveyInstanceId: { $in: recent.map(({ _id }) => _id) },
        created: { $gt: since },
      });
      const low = answers.filter(isLow);
      if (low.length > 0) return PlayerWarning.scanResponsesForTodayWarning(low);
      await players.updateMany({ _id: playerId, coachWarning: { $ne: null } }, ({ stats, scoreDetail }) => ({
        $unset: { coachWarning: true },
        ...(stats && scoreDetail && { $set: healthOf(stats.sevenDayZScore, scoreDetail.sevenDayAverage) }),
      }));
    }),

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
