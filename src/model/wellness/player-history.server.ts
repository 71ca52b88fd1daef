import { players } from '../roster/records.server';
import type { PlayerDoc } from '../roster/roster';
import { questions, surveyInstances, surveys } from '../surveys/records.server';
import type { QuestionDoc, SurveyDoc, SurveyInstanceDoc } from '../surveys/surveys';
import { historyDays, startOfUtcDay } from './player-scores';

/** What a player's wellness state is worked out from, read once for all the figures. */
export interface PlayerHistory {
  player: PlayerDoc;
  /** Those that score the player: its head coach's surveys of its first team, oldest first. */
  surveys: SurveyDoc[];
  /** The questions that these surveys ask, each once, in stored order. */
  questions: QuestionDoc[];
  /** The player's instances of these surveys in the last weeks, in stored order. */
  instances: SurveyInstanceDoc[];
}

export async function scoringSurveysOf({ coach, teams: [teamId] }: PlayerDoc): Promise<SurveyDoc[]> {
  return teamId ? surveys.find({ coach, teamId }, { sort: { created: 1 } }) : [];
}

/** Nothing for an unknown player, or one without a team. */
export async function historyOf(playerId: string, now = new Date()): Promise<PlayerHistory | undefined> {
  const player = await players.get(playerId);
  if (!player?.teams?.[0]) return undefined;
  const scoring = await scoringSurveysOf(player);
  const since = new Date(startOfUtcDay(now) - historyDays * 24 * 60 * 60 * 1000);
  const [asked, instances] = await Promise.all([
    questions.find({ _id: { $in: [...new Set(scoring.flatMap((survey) => survey.questions))] } }),
    surveyInstances.find({ playerId, created: { $gt: since } }),
  ]);
  const ids = new Set(scoring.map(({ _id }) => _id));
  return {
    player,
    surveys: scoring,
    questions: asked,
    instances: instances.filter(({ surveyId }) => ids.has(surveyId)),
  };
}
