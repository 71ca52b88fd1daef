import { date, id, number, optional, text } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods } from '../../platform/ddp/contract.server';
import { own } from '../../platform/own';
import { coachOfPlayer, isCaller, signedIn } from '../roster/access.server';
import { Player } from '../roster/player.server';
import { players } from '../roster/records.server';
import { questions, responses, surveyInstances } from '../surveys/records.server';
import { coachesPlayerOfTeam } from './access.server';
import { recordLatestSurveyReponses } from './latest-responses.server';
import { getPlayerAverages } from './player-averages.server';
import { changesOf, type PlayerChangeRecord } from './player-change';
import { scoringSurveysOf } from './player-history.server';
import { averageZScore, meansOf, type PeriodMeans, scoredWithin, startOfUtcDay } from './player-scores';
import { mean } from './statistics';
import { surveyExports } from './survey-exports.server';

const day = 24 * 60 * 60 * 1000;
const daysBefore = (instant: Date, days: number) => new Date(instant.getTime() - days * day);
const startOfToday = () => new Date(startOfUtcDay(new Date()));

export interface PlayerRankRecord {
  /** How many players of the team have a 3-day average. */
  numPlayers: number;
  /** 1 for the highest. */
  playerRanking?: number;
}

export interface PlayerGroupScoreRecord {
  _id: string;
  reportLabel: string;
  questionPercentChange?: number;
  questionTotal?: number;
}

interface AnswersTo {
  playerId: string;
  questionId: string;
  startOfToday?: Date | undefined;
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

/** Each player's wellness, as worked out from completed surveys. Days are those of the server's clock. */
export const PlayerScores = {
  ...surveyExports,
  getPlayerAverages,
  recordLatestSurveyReponses,

  async getSurveysForPlayer(playerId: string) {
    const player = await players.get(playerId);
    const surveyDocs = player && (await scoringSurveysOf(player));
    return surveyDocs && { surveyDocs, surveyIds: surveyDocs.map(({ _id }) => _id) };
  },

  async getPlayerAverageForDays(playerId: string, days: number): Promise<PeriodMeans | undefined> {
    return meansOf(await completedWithin(playerId, days));
  },

  async updateAllPlayerAverages(coachId: string): Promise<void> {
    for (const { _id } of await Player.getMyPlayers(coachId)) await getPlayerAverages(_id);
  },

  async rankPlayers({ teamId, playerId }: { teamId: string; playerId: string }): Promise<PlayerRankRecord> {
    const ranked = await players.find(
      { teams: teamId, 'scoreDetail.threeDayAverage.scoreAverage': { $exists: true } },
      { sort: { 'scoreDetail.threeDayAverage.scoreAverage': -1 }, fields: { _id: 1 } },
    );
    const place = ranked.findIndex(({ _id }) => _id === playerId);
    return { numPlayers: ranked.length, ...(place >= 0 && { playerRanking: place + 1 }) };
  },

  getQuestionAcuteScoreForPlayer: (question: AnswersTo) => averageAnswer(question, 7),
  getQuestionChronicScoreForPlayer: (question: AnswersTo) => averageAnswer(question, 21),
  getAverageOfArray: (values: readonly number[]): number => mean(values),

  getAverageZScore: averageZScore,

  async getPlayerChangeForDays(playerId: string, days: number): Promise<PlayerChangeRecord | undefined> {
    const player = await players.get(playerId);
    return player && changesOf(await completedWithin(playerId, days), player.scoreDetail?.twentyOneDayAverage);
  },

  /** The questions of one group with the player's week in each, the greatest fall first. */
  async getPlayerGroupScores({
    playerId,
    groupType,
    includeDaysBeforeNow,
    reportDate = new Date(),
  }: GroupScoresOf): Promise<PlayerGroupScoreRecord[]> {
    const player = await players.get(playerId);
    const surveyDocs = (player && (await scoringSurveysOf(player))) ?? [];
    const oldest = includeDaysBeforeNow ? daysBefore(reportDate, includeDaysBeforeNow) : undefined;
    const answered = surveyDocs.filter(({ _id }) => {
      const latest = player?.latestSurveyResponses?.[_id];
      return latest && !(oldest && latest.lastCompleteSurveyInstance && oldest > latest.lastCompleteSurveyInstance);
    });
    const asked = await questions.find({ _id: { $in: answered.flatMap((survey) => survey.questions) } });
    return answered
      .flatMap((survey) => {
        const scores = player?.latestSurveyScores?.[survey._id];
        return asked
          .filter(
            ({ _id, questionGroup }) => survey.questions.includes(_id) && (!groupType || questionGroup === groupType),
          )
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
  },

  /** The week's answers to one question, beside their 7-day and 21-day averages on each day. */
  async getSevenDayChronicAcuteNumbers({ playerId, questionId }: { playerId: string; questionId: string }) {
    const today = startOfToday();
    const answers = await answersOf({ playerId, questionId }, daysBefore(today, 7 + 21));
    const averages = (days: number) =>
      Array.from({ length: 8 }, (_, index): [number, number | null] => {
        const end = daysBefore(today, 7 - index);
        return [end.getTime(), averageWithin(answers, end, days)];
      });
    return {
      acuteResults: averages(7),
      chronicResults: averages(21),
      responseArray: answers
        .filter(({ created }) => created > daysBefore(today, 7))
        .sort((a, b) => a.created.getTime() - b.created.getTime())
        .map(({ created, answer }): [number, number] => [startOfUtcDay(created), answer]),
    };
  },
};

/** The player's completed surveys of the days before today, of those that score the player. */
async function completedWithin(playerId: string, days: number) {
  const scoring = await PlayerScores.getSurveysForPlayer(playerId);
  const instances = await surveyInstances.find({
    playerId,
    complete: true,
    surveyId: { $in: scoring?.surveyIds ?? [] },
    created: { $gt: daysBefore(startOfToday(), days), $lt: startOfToday() },
  });
  return scoredWithin(instances, days, new Date());
}

interface DatedAnswer {
  /** When the player got the survey. */
  created: Date;
  answer: number;
}

async function answersOf({ playerId, questionId }: AnswersTo, since: Date): Promise<DatedAnswer[]> {
  const instances = await surveyInstances.find({ playerId, complete: true, created: { $gt: since } });
  const created = new Map(instances.map((instance) => [instance._id, instance.created]));
  const answers = await responses.find({ playerId, questionId, surveyInstanceId: { $in: [...created.keys()] } });
  return answers.flatMap(({ surveyInstanceId, answer }) => {
    const of = created.get(surveyInstanceId);
    return of ? [{ created: of, answer }] : [];
  });
}

async function averageAnswer(question: AnswersTo, days: number): Promise<number | null> {
  const end = question.startOfToday ?? startOfToday();
  return averageWithin(await answersOf(question, daysBefore(end, days)), end, days);
}

function averageWithin(answers: readonly DatedAnswer[], end: Date, days: number): number | null {
  const within = answers.filter(({ created }) => created > daysBefore(end, days) && created < end);
  return within.length > 0 ? mean(within.map(({ answer }) => answer)) : null;
}

/** Ascending; what is not known comes last. */
function ascending(a: number | undefined, b: number | undefined): number {
  const [first, second] = [a, b].map((value) => (value === undefined || Number.isNaN(value) ? Infinity : value));
  return first === second ? 0 : Number(first) - Number(second);
}

const mostDays = number.int().min(1).max(400);

export const playerScoresMethods = methods({
  getPlayerAverages: { args: [id], may: (playerId) => coachOfPlayer({ playerId }), run: getPlayerAverages },
  rankPlayers: {
    args: { teamId: id, playerId: id },
    may: coachesPlayerOfTeam,
    run: PlayerScores.rankPlayers,
    again: true,
  },
  updateAllPlayerAverages: {
    args: [optional(id)],
    may: (coachId) => signedIn() && isCaller(coachId),
    run: () => PlayerScores.updateAllPlayerAverages(callerId() ?? ''),
  },
  getPlayerChangeForDays: {
    args: [id, mostDays],
    may: (playerId) => coachOfPlayer({ playerId }),
    run: PlayerScores.getPlayerChangeForDays,
    again: true,
  },
  getPlayerGroupScores: {
    args: {
      teamId: optional(id),
      playerId: id,
      groupType: optional(text),
      includeDaysBeforeNow: optional(mostDays),
      reportDate: optional(date),
    },
    may: coachesPlayerOfTeam,
    run: PlayerScores.getPlayerGroupScores,
    again: true,
  },
  getSevenDayChronicAcuteNumbers: {
    args: { playerId: id, questionId: id },
    may: coachOfPlayer,
    run: PlayerScores.getSevenDayChronicAcuteNumbers,
    again: true,
  },
});
