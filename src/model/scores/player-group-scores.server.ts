import { own } from '../../platform/own';
import { daysAfter } from '../../platform/time/spans';
import { players } from '../people/records.server';
import type { PlayerDoc } from '../people/roster';
import { nameOf } from '../surveys/question';
import { questions } from '../surveys/records.server';
import type { QuestionDoc, SurveyDoc } from '../surveys/surveys';
import { scoringSurveysOfEach } from './completed-surveys.server';

/** A player's week in one question: the average answer, and by how many per cent it differs from the usual, if there is one. */
export interface PlayerGroupScoreRecord {
  _id: string;
  reportLabel: string;
  questionPercentChange?: number | undefined;
  questionTotal?: number | undefined;
}

interface AskedScores {
  /** "body", "mind" or a coach's own; without it, every question. */
  groupType?: string | undefined;
  /** Leaves out surveys that the player has not completed for so many days. */
  includeDaysBeforeNow?: number | undefined;
  reportDate?: Date | undefined;
}

interface GroupScoresOf extends AskedScores {
  teamId?: string | undefined;
  playerId: string;
}

/** The questions of one group, the greatest fall first. */
export async function playerGroupScores({ playerId, ...asked }: GroupScoresOf): Promise<PlayerGroupScoreRecord[]> {
  const player = await players.get(playerId);
  return (player && (await groupScoresOfPlayers([player], asked)).get(playerId)) ?? [];
}

/** The same of each of the players. */
export async function groupScoresOfPlayers(
  of: readonly PlayerDoc[],
  asked: AskedScores,
): Promise<Map<string, PlayerGroupScoreRecord[]>> {
  const scoring = await scoringSurveysOfEach(of);
  const questionIds = new Set([...scoring.values()].flat().flatMap((survey) => survey.questions));
  const known = await questions.find({ _id: { $in: [...questionIds] } });
  return new Map(of.map((player) => [player._id, scoresOf(player, scoring.get(player._id) ?? [], known, asked)]));
}

function scoresOf(
  player: PlayerDoc,
  scoring: readonly SurveyDoc[],
  known: readonly QuestionDoc[],
  { groupType, includeDaysBeforeNow, reportDate = new Date() }: AskedScores,
): PlayerGroupScoreRecord[] {
  const oldest = includeDaysBeforeNow ? daysAfter(reportDate, -includeDaysBeforeNow) : undefined;
  const answered = scoring.filter(({ _id }) => {
    const latest = own(player.latestSurveyResponses, _id);
    return latest && !(oldest && latest.lastCompleteSurveyInstance && oldest > latest.lastCompleteSurveyInstance);
  });
  const inGroup = known.filter(({ questionGroup }) => !groupType || questionGroup === groupType);
  return answered
    .flatMap((survey) => {
      const scores = own(player.latestSurveyScores, survey._id);
      return inGroup
        .filter(({ _id }) => survey.questions.includes(_id))
        .map((question) => {
          const reportLabel = nameOf(question);
          // The worst answer is more than 0.
          const questionTotal = own(scores?.totals.sevenDay, reportLabel) || undefined;
          const change = questionTotal && own(scores?.percentChange.sevenDayChange, reportLabel);
          return { _id: question._id, reportLabel, questionPercentChange: change, questionTotal };
        });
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
