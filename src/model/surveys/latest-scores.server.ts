/*
 * Gathers a player's completed surveys and answers over a span of days and hands them to the
 * scoring functions. The update methods check that the player belongs to the coach and then have
 * the averages worked out. The scores for 3, 7 and 21 days and the latest score take the coach
 * from the current caller, so they need to run within a call.
 */
import { callerId } from '../../platform/ddp/caller.server';
import { players } from '../people/records.server';
import type { AveragesByLabel } from '../people/roster';
import { completedBefore } from '../scores/completed-surveys.server';
import { getPlayerAverages } from '../scores/player-record.server';
import { answerSums } from '../scores/scored-surveys.server';
import { surveyInstances, surveys } from './records.server';
import { averagesOf, calcPercentChangeForGroupedQuestions, latestScore, meanScore } from './scoring';
import { completeInstances } from './survey';
import { surveysOf } from './surveys-of.server';

/** What players have scored in the days before today. */
export const SurveyScores = {
  /** With a survey, the coach is that survey's. Nothing happens for another coach's player. */
  async updateLatestScoreForPlayer(playerId: string, coachId?: string, surveyId?: string): Promise<void> {
    // A given survey wins over coachId. If that survey doesn't exist there is no coach, and
    // nothing is updated.
    const coach = surveyId ? (await surveys.get(surveyId))?.coach : coachId;
    if (coach && (await players.get(playerId))?.coach === coach) await getPlayerAverages(playerId);
  },

  async updateLatestScoreForAllPlayers(coachId: string): Promise<void> {
    // Players are handled one after another, and an error ends the loop with the rest not updated.
    for (const { _id } of await players.find({ coach: coachId }, { fields: { _id: 1 } })) {
      await SurveyScores.updateLatestScoreForPlayer(_id, coachId);
    }
  },

  async getSurveyInstanceAverageForUserForDays(
    playerId: string,
    surveyId: string,
    days: number,
  ): Promise<AveragesByLabel> {
    const survey = await surveys.get(surveyId);
    // An unknown survey becomes an empty list, not an error.
    const { completed, asked, start, end } = await completedBefore(playerId, survey ? [survey] : [], days);
    const sums = await answerSums({ playerIds: [playerId], starts: [start], end });
    const own = sums.filter((given) => given.surveyId === surveyId);
    // Only one start was asked for, so each question has one sum, the first.
    const byId = new Map(own.map(({ questionId, sums: [sum] }) => [questionId, sum]));
    // A question without a sum counts as 0.
    return averagesOf(completed, ({ _id }) => byId.get(_id) ?? 0, asked);
  },

  calcPercentChangeForGroupedQuestions,

  getThreeDayScoreForPlayer: (playerId: string) => scoreForDays(playerId, 3),
  getSevenDayScoreForPlayer: (playerId: string) => scoreForDays(playerId, 7),
  getTwentyOneDayScoreForPlayer: (playerId: string) => scoreForDays(playerId, 21),

  /** Over the newest completed instance of each of the coach's surveys. */
  async getLatestScoreForPlayer(playerId: string): Promise<number | false> {
    // Surveys of another coach don't enter the score, even if the player has completed them.
    const own = await surveys.find({ coach: callerId() }, { fields: { _id: 1 } });
    return latestScore(own, await surveyInstances.find(...completeInstances(playerId)));
  },
};

/** Over the coach's surveys that belong to no team. */
async function scoreForDays(playerId: string, days: number): Promise<number | false> {
  const { completed } = await completedBefore(playerId, await surveysOf({ coachId: callerId() }), days);
  // Uses the score stored with each completed survey and doesn't add up answers again.
  return meanScore(completed.map(({ stored }) => stored));
}
