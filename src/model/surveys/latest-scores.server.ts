import { callerId } from '../../platform/ddp/caller.server';
import { players } from '../roster/records.server';
import type { AveragesByLabel } from '../roster/roster';
import { startOfUtcDay } from '../wellness/player-scores';
import { questions, responses, surveyInstances, surveys } from './records.server';
import { averagesOf, calcPercentChangeForGroupedQuestions, latestScoresOf } from './scoring';
import { completeInstances, meanScore } from './survey';
import type { SurveyDoc } from './surveys';
import { surveysOf } from './surveys-of.server';

const mostDays = 21;

/** What a player has completed of some surveys in the days before today, with the answers and the surveys' questions. */
async function completedBefore(playerId: string, of: readonly SurveyDoc[], days = mostDays, now = new Date()) {
  const today = startOfUtcDay(now);
  const since = new Date(today - days * 24 * 60 * 60 * 1000);
  const [completed, asked] = await Promise.all([
    surveyInstances.find({
      playerId,
      surveyId: { $in: of.map(({ _id }) => _id) },
      complete: true,
      created: { $gt: since, $lt: new Date(today) },
    }),
    questions.find({ _id: { $in: [...new Set(of.flatMap((survey) => survey.questions))] } }),
  ]);
  const answers = await responses.find({ surveyInstanceId: { $in: completed.map(({ _id }) => _id) } });
  return { completed, answers, asked };
}

/**
 * Keeps the player's averages for each survey of the coach on its record. With a survey, the coach is that survey's.
 * Nothing happens for another coach's player.
 */
export async function updateLatestScoreForPlayer(playerId: string, coachId?: string, surveyId?: string): Promise<void> {
  const [player, coach] = await Promise.all([players.get(playerId), surveyId ? coachOfSurvey(surveyId) : coachId]);
  if (!player || !coach || player.coach !== coach) return;
  const now = new Date();
  const own = await surveys.find({ coach, teamId: { $in: player.teams } });
  const { completed, answers, asked } = await completedBefore(playerId, own, mostDays, now);
  const latest = own.map(({ _id, questions: ids }) => {
    const instances = completed.filter((instance) => instance.surveyId === _id);
    const askedHere = asked.filter((question) => ids.includes(question._id));
    return [`latestSurveyScores.${_id}`, latestScoresOf(instances, answers, askedHere, now)];
  });
  await players.updateOne({ _id: playerId }, { $set: Object.fromEntries(latest) });
}

const coachOfSurvey = async (surveyId: string) => (await surveys.get(surveyId))?.coach;

/** What players have scored in the days before today. */
export const SurveyScores = {
  updateLatestScoreForPlayer,

  async updateLatestScoreForAllPlayers(coachId: string): Promise<void> {
    for (const { _id } of await players.find({ coach: coachId }, { fields: { _id: 1 } })) {
      await updateLatestScoreForPlayer(_id, coachId);
    }
  },

  async getSurveyInstanceAverageForUserForDays(
    playerId: string,
    surveyId: string,
    days: number,
  ): Promise<AveragesByLabel> {
    const survey = await surveys.get(surveyId);
    const { completed, answers, asked } = await completedBefore(playerId, survey ? [survey] : [], days);
    return averagesOf(completed, answers, asked);
  },

  calcPercentChangeForGroupedQuestions,

  getThreeDayScoreForPlayer: (playerId: string) => scoreForDays(playerId, 3),
  getSevenDayScoreForPlayer: (playerId: string) => scoreForDays(playerId, 7),
  getTwentyOneDayScoreForPlayer: (playerId: string) => scoreForDays(playerId, 21),

  /** Over the newest completed instance of each of the coach's surveys. */
  async getLatestScoreForPlayer(playerId: string): Promise<number | false> {
    const own = await surveys.find({ coach: callerId() }, { fields: { _id: 1 } });
    const completed = await surveyInstances.find(...completeInstances(playerId));
    const newest = own.flatMap(({ _id }) => completed.find(({ surveyId }) => surveyId === _id) ?? []);
    return meanScore(newest, own.length);
  },
};

/** Over the coach's surveys that belong to no team. */
async function scoreForDays(playerId: string, days: number): Promise<number | false> {
  const { completed } = await completedBefore(playerId, await surveysOf({ coachId: callerId() }), days);
  return meanScore(completed);
}
