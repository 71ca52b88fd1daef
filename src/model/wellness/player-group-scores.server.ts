import { own } from '../../platform/own';
import { daysAfter } from '../../platform/time/spans';
import { players } from '../roster/records.server';
import { questions } from '../surveys/records.server';
import { scoringSurveysOf } from './player-history.server';

/** A player's week in one question: the average answer, and by how many per cent it differs from the usual. */
export interface PlayerGroupScoreRecord {
  _id: string;
  reportLabel: string;
  questionPercentChange?: number | undefined;
  questionTotal?: number | undefined;
}

interface GroupScoresOf {
  teamId?: string | undefined;
  playerId: string;
  /** "body", "mind" or a coach's own; without it, every question. */
  groupType?: string | undefined;
  /** Leaves out surveys that the player has not completed for so many days. */
  includeDaysBeforeNow?: number | undefined;
  reportDate?: Date | undefined;
}

/** The questions of one group, the greatest fall first. */
export async function playerGroupScores({
  playerId,
  groupType,
  includeDaysBeforeNow,
  reportDate = new Date(),
}: GroupScoresOf): Promise<PlayerGroupScoreRecord[]> {
  const player = await players.get(playerId);
  if (!player) return [];
  const oldest = includeDaysBeforeNow ? daysAfter(reportDate, -includeDaysBeforeNow) : undefined;
  const answered = (await scoringSurveysOf(player)).filter(({ _id }) => {
    const latest = own(player.latestSurveyResponses, _id);
    return latest && !(oldest && latest.lastCompleteSurveyInstance && oldest > latest.lastCompleteSurveyInstance);
  });
  const asked = await questions.find({ _id: { $in: answered.flatMap((survey) => survey.questions) } });
  const inGroup = asked.filter(({ questionGroup }) => !groupType || questionGroup === groupType);
  return answered
    .flatMap((survey) => {
      const scores = own(player.latestSurveyScores, survey._id);
      return inGroup
        .filter(({ _id }) => survey.questions.includes(_id))
        .map(({ _id, reportLabel = '' }) => ({
          _id,
          reportLabel,
          questionPercentChange: own(scores?.percentChange.sevenDayChange, reportLabel),
          questionTotal: own(scores?.totals.sevenDay, reportLabel),
        }));
    })
    .sort(
      (a, b) =>
        ascending(a.questionPercentChange, b.questionPercentChange) || ascending(a.questionTotal, b.questionTotal),
    );
}

/** What is not known comes last. */
function ascending(a: number | undefined, b: number | undefined): number {
  const [first, second] = [a, b].map((value) => (value === undefined || Number.isNaN(value) ? Infinity : value));
  return first === second ? 0 : Number(first) - Number(second);
}
