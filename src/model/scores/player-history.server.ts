import { daysAfter, startOfUtcDay } from '../../platform/time/spans';
import { players } from '../people/records.server';
import type { PlayerDoc } from '../people/roster';
import { questions, surveyInstances, surveys } from '../surveys/records.server';
import { surveyZoneOfPlayer } from '../surveys/survey-zones.server';
import type { QuestionDoc, SurveyDoc, SurveyInstanceDoc } from '../surveys/surveys';
import { historyDays, weighingSurveys } from './player-state';

/** What a player's wellness state is worked out from, read once for all the figures. */
export interface PlayerHistory {
  player: PlayerDoc;
  /** Whose calendar the player's days are of. */
  zone: string;
  /** Its head coach's surveys of its teams, oldest first. */
  surveys: SurveyDoc[];
  /** The questions that these surveys ask, each once, in stored order. */
  questions: QuestionDoc[];
  /** The player's instances of these surveys in the last weeks, in stored order. */
  instances: SurveyInstanceDoc[];
}

export const scoringSurveysOf = async (player: PlayerDoc): Promise<SurveyDoc[]> =>
  (await scoringSurveysOfEach([player])).get(player._id) ?? [];

/** By the players' ids. */
export async function scoringSurveysOfEach(of: readonly PlayerDoc[]): Promise<Map<string, SurveyDoc[]>> {
  const coaches = new Set(of.map(({ coach }) => coach));
  const firstTeams = new Set(of.flatMap(({ teams: [teamId] = [] }) => teamId || []));
  const all = await surveys.find(
    { coach: { $in: [...coaches] }, teamId: { $in: [...firstTeams] } },
    { sort: { created: 1 } },
  );
  const scoring = ({ coach, teams: [first] = [] }: PlayerDoc) =>
    all.filter((survey) => survey.coach === coach && survey.teamId === first);
  return new Map(of.map((player) => [player._id, scoring(player)]));
}

/** `undefined` for an unknown player, or one without a team. */
export async function historyOf(playerId: string, now = new Date()): Promise<PlayerHistory | undefined> {
  const player = await players.get(playerId);
  if (!player?.teams?.[0]) return undefined;
  const since = daysAfter(startOfUtcDay(now), -historyDays);
  const [zone, own, instances] = await Promise.all([
    surveyZoneOfPlayer(player),
    surveys.find({ coach: player.coach, teamId: { $in: player.teams } }, { sort: { created: 1 } }),
    surveyInstances.find({ playerId, created: { $gt: since } }),
  ]);
  const asked = await questions.find({ _id: { $in: [...new Set(own.flatMap((survey) => survey.questions))] } });
  return { player, zone, ...partOf(own, asked, instances) };
}

/** The part that scores the player: the surveys of its first team. */
export function scoringPart({ player, zone, surveys: own, questions: asked, instances }: PlayerHistory): PlayerHistory {
  const scoring = own.filter(({ teamId }) => teamId === player.teams[0]);
  return { player, zone, ...partOf(scoring, asked, instances) };
}

/** Of this only what gives the player a score. */
export const weighingPart = ({
  player,
  zone,
  surveys: own,
  questions: asked,
  instances,
}: PlayerHistory): PlayerHistory => ({
  player,
  zone,
  ...partOf(weighingSurveys(own, asked), asked, instances),
});

function partOf(of: SurveyDoc[], asked: readonly QuestionDoc[], instances: readonly SurveyInstanceDoc[]) {
  const surveyIds = new Set(of.map(({ _id }) => _id));
  const questionIds = new Set(of.flatMap((survey) => survey.questions));
  return {
    surveys: of,
    questions: asked.filter(({ _id }) => questionIds.has(_id)),
    instances: instances.filter(({ surveyId }) => surveyIds.has(surveyId)),
  };
}
