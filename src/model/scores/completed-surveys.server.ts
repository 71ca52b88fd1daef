/*
 * Picks the surveys that share a player's coach and first team, and reads what a player scored on
 * given surveys over a span of days before today. The lookup for several players makes one query
 * and divides its result in memory. The caller passes the surveys to `completedBefore`, usually
 * chosen beforehand, and gets the scores back with the questions, the span and the zone they were
 * worked out from.
 */
import { dayOf } from '../../platform/time/zones';
import { players } from '../people/records.server';
import type { PlayerDoc } from '../people/roster';
import { surveys } from '../surveys/records.server';
import { surveyZoneOfPlayer } from '../surveys/survey-zones.server';
import type { SurveyDoc } from '../surveys/surveys';
import { questionsOf } from '../surveys/surveys-of.server';
import { daysBefore, scoredWithin } from './player-state';
import { scaleOf } from './scale';
import { scoresOfPlayers } from './scored-surveys.server';

/** Which surveys score a player, and what the player has completed of them. */

export const scoringSurveysOf = async (player: PlayerDoc): Promise<SurveyDoc[]> =>
  (await scoringSurveysOfEach([player])).get(player._id) ?? [];

/** By the players' ids. */
export async function scoringSurveysOfEach(of: readonly PlayerDoc[]): Promise<Map<string, SurveyDoc[]>> {
  const coaches = new Set(of.map(({ coach }) => coach));
  // A player without a team adds nothing here, because `|| []` is flattened away, and so ends up
  // with an empty list.
  const firstTeams = new Set(of.flatMap(({ teams: [teamId] = [] }) => teamId || []));
  const all = await surveys.find(
    { coach: { $in: [...coaches] }, teamId: { $in: [...firstTeams] } },
    { sort: { created: 1 } },
  );
  // The query matches its coaches and teams independently: for players of coach A in team X and
  // coach B in team Y it would also return a survey by A for Y. Comparing both fields for the same
  // player removes such crossings.
  const scoring = ({ coach, teams: [first] = [] }: PlayerDoc) =>
    all.filter((survey) => survey.coach === coach && survey.teamId === first);
  return new Map(of.map((player) => [player._id, scoring(player)]));
}

/** What a player has completed of the surveys in the days before today, on their own scale. */
export async function completedBefore(playerId: string, of: readonly SurveyDoc[], days: number) {
  const [player, asked] = await Promise.all([players.get(playerId), questionsOf(of)]);
  const zone = await surveyZoneOfPlayer(player ?? { teams: [] });
  const at = { today: dayOf(new Date(), zone), zone };
  const { start, end } = daysBefore(at, days);
  // Scores are requested by player and span, so this set keeps those of other surveys out of the
  // result.
  const surveyIds = new Set(of.map(({ _id }) => _id));
  const scores = await scoresOfPlayers({ playerIds: [playerId], scale: scaleOf(of, asked), from: start, to: end });
  const completed = scoredWithin(scores, days, at).filter(({ surveyId }) => surveyIds.has(surveyId));
  return { completed, asked, start, end, zone };
}
