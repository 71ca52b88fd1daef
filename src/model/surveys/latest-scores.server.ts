import { callerId } from '../../platform/ddp/caller.server';
import { daysAfter, startOfUtcDay } from '../../platform/time/spans';
import { players } from '../people/records.server';
import type { AveragesByLabel, PlayerDoc } from '../people/roster';
import { historyOf, type PlayerHistory } from '../scores/player-history.server';
import { scoredWithin } from '../scores/player-state';
import { questions, responses, surveyInstances, surveys } from './records.server';
import { averagesOf, calcPercentChangeForGroupedQuestions, latestScore, latestScoresOf, meanScore } from './scoring';
import { completeInstances } from './survey';
import { surveysOf } from './surveys-of.server';

/** The player's averages for each of its surveys, as fields of its record. */
export async function latestScoreFields(
  { surveys: own, questions: asked, instances }: PlayerHistory,
  now: Date,
): Promise<Partial<PlayerDoc>> {
  const completed = scoredWithin(instances, 21, now);
  const answers = await responses.find(answersTo(completed));
  return Object.fromEntries(
    own.map(({ _id, questions: ids }) => [
      `latestSurveyScores.${_id}`,
      latestScoresOf(
        completed.filter(({ surveyId }) => surveyId === _id),
        answers,
        asked.filter((question) => ids.includes(question._id)),
        now,
      ),
    ]),
  );
}

/** What players have scored in the days before today. */
export const SurveyScores = {
  /** With a survey, the coach is that survey's. Nothing happens for another coach's player. */
  async updateLatestScoreForPlayer(playerId: string, coachId?: string, surveyId?: string): Promise<void> {
    const now = new Date();
    const coach = surveyId ? (await surveys.get(surveyId))?.coach : coachId;
    const history = await historyOf(playerId, now);
    if (!coach || history?.player.coach !== coach) return;
    await players.updateOne({ _id: playerId }, { $set: await latestScoreFields(history, now) });
  },

  async updateLatestScoreForAllPlayers(coachId: string): Promise<void> {
    for (const { _id } of await players.find({ coach: coachId }, { fields: { _id: 1 } })) {
      await SurveyScores.updateLatestScoreForPlayer(_id, coachId);
    }
  },

  async getSurveyInstanceAverageForUserForDays(
    playerId: string,
    surveyId: string,
    days: number,
  ): Promise<AveragesByLabel> {
    const completed = await completedBefore(playerId, [surveyId], days);
    const [answers, survey] = await Promise.all([responses.find(answersTo(completed)), surveys.get(surveyId)]);
    return averagesOf(completed, answers, await questions.find({ _id: { $in: survey?.questions ?? [] } }));
  },

  calcPercentChangeForGroupedQuestions,

  getThreeDayScoreForPlayer: (playerId: string) => scoreForDays(playerId, 3),
  getSevenDayScoreForPlayer: (playerId: string) => scoreForDays(playerId, 7),
  getTwentyOneDayScoreForPlayer: (playerId: string) => scoreForDays(playerId, 21),

  /** Over the newest completed instance of each of the coach's surveys. */
  async getLatestScoreForPlayer(playerId: string): Promise<number | false> {
    const own = await surveys.find({ coach: callerId() }, { fields: { _id: 1 } });
    return latestScore(own, await surveyInstances.find(...completeInstances(playerId)));
  },
};

/** Over the coach's surveys that belong to no team. */
async function scoreForDays(playerId: string, days: number): Promise<number | false> {
  const own = await surveysOf({ coachId: callerId() });
  return meanScore(
    await completedBefore(
      playerId,
      own.map(({ _id }) => _id),
      days,
    ),
  );
}

const answersTo = (instances: readonly { _id: string }[]) => ({
  surveyInstanceId: { $in: instances.map(({ _id }) => _id) },
});

async function completedBefore(playerId: string, surveyIds: readonly string[], days: number) {
  const now = new Date();
  const since = daysAfter(startOfUtcDay(now), -days);
  const instances = await surveyInstances.find({ playerId, surveyId: { $in: surveyIds }, created: { $gt: since } });
  return scoredWithin(instances, days, now);
}
