/*
 * Gathers the wellness figures of players in one object and offers some of them as remote methods.
 * Figures over a number of days start from the surveys that score the player, go through
 * `completedWithin` for the completed ones, and end in means or in changes against the player's
 * usual. The remote methods add what the plain functions lack: a check of the arguments and of
 * whether the caller may ask. Code on the server that calls the object directly passes neither
 * check.
 */
import { date, id, number, optional, text } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods } from '../../platform/ddp/contract.server';
import { mean } from '../../platform/statistics';
import { coachOfPlayer, isCaller, signedIn } from '../people/access.server';
import { players } from '../people/records.server';
import { Player } from '../roster/player.server';
import { acuteAverage, chronicAverage, weekOfAnswers } from '../scores/answers-of-player.server';
import { completedBefore, scoringSurveysOf } from '../scores/completed-surveys.server';
import { recordLatestSurveyReponses } from '../scores/latest-responses.server';
import { changesOf, type PlayerChangeRecord } from '../scores/player-change';
import { playerGroupScores } from '../scores/player-group-scores.server';
import { getPlayerAverages, updatePlayerStats } from '../scores/player-record.server';
import { averageZScore, meansOf, type PeriodMeans } from '../scores/player-state';
import { coachesPlayerOfTeam } from './access.server';
import { exportTools } from './export-tools.server';
import { surveyExports } from './survey-exports.server';

/**
 * A player without a 3-day average has no ranking, but still learns how many others have one.
 */
export interface PlayerRankRecord {
  /** How many players of the team have a 3-day average. */
  numPlayers: number;
  /** 1 for the highest. */
  playerRanking?: number;
}

/** Each player's wellness, as worked out from completed surveys. */
export const PlayerScores = {
  ...surveyExports,
  ...exportTools,
  getPlayerAverages,
  updatePlayerStats,
  recordLatestSurveyReponses,

  async getSurveysForPlayer(playerId: string) {
    const player = await players.get(playerId);
    // An unknown player gives undefined, while a known one without scoring surveys gives empty
    // lists.
    const surveyDocs = player && (await scoringSurveysOf(player));
    return surveyDocs && { surveyDocs, surveyIds: surveyDocs.map(({ _id }) => _id) };
  },

  // An unknown player counts as one without surveys here, because `completedWithin` falls back to
  // an empty list.
  async getPlayerAverageForDays(playerId: string, days: number): Promise<PeriodMeans | undefined> {
    return meansOf((await completedWithin(playerId, days)).completed);
  },

  async updateAllPlayerAverages(coachId: string): Promise<void> {
    // One player after the other, so a failure stops the loop and leaves the remaining players as
    // they were.
    for (const { _id } of await Player.getMyPlayers(coachId)) await getPlayerAverages(_id);
  },

  async rankPlayers({ teamId, playerId }: { teamId: string; playerId: string }): Promise<PlayerRankRecord> {
    // The filter keeps players without an average out of both the count and the order. Only ids
    // are needed, as the place follows from the sort.
    const ranked = await players.find(
      { teams: teamId, 'scoreDetail.threeDayAverage.scoreAverage': { $exists: true } },
      { sort: { 'scoreDetail.threeDayAverage.scoreAverage': -1 }, fields: { _id: 1 } },
    );
    // Players with equal averages still get different places, because the place is the position in
    // the list.
    const place = ranked.findIndex(({ _id }) => _id === playerId);
    // The first position, 0, becomes rank 1. A player who is not in the list has position -1, and
    // the ranking is then left out rather than set to 0.
    return { numPlayers: ranked.length, ...(place >= 0 && { playerRanking: place + 1 }) };
  },

  getQuestionAcuteScoreForPlayer: acuteAverage,
  getQuestionChronicScoreForPlayer: chronicAverage,
  getSevenDayChronicAcuteNumbers: weekOfAnswers,
  getAverageOfArray: (values: readonly number[]): number => mean(values),
  getAverageZScore: averageZScore,
  getPlayerGroupScores: playerGroupScores,

  // Compares the completed surveys of these days with the player's own 21-day average, which may
  // not be there yet.
  async getPlayerChangeForDays(playerId: string, days: number): Promise<PlayerChangeRecord | undefined> {
    const player = await players.get(playerId);
    if (!player) return undefined;
    const { completed, zone } = await completedWithin(playerId, days);
    return changesOf(completed, player.scoreDetail?.twentyOneDayAverage, zone);
  },
};

/** Of the surveys that score the player. */
const completedWithin = async (playerId: string, days: number) =>
  completedBefore(playerId, (await PlayerScores.getSurveysForPlayer(playerId))?.surveyDocs ?? [], days);

/**
 * Bounds the days that a client may ask for, and so how far back one call can read; fractions are
 * refused.
 */
const mostDays = number.int().min(1).max(400);

export const playerScoresMethods = methods({
  getPlayerAverages: {
    args: [id],
    // The arguments come by position here, so the id is wrapped in the object that the check
    // takes.
    may: (playerId) => coachOfPlayer({ playerId }),
    run: getPlayerAverages,
    again: true,
  },
  rankPlayers: {
    args: { teamId: id, playerId: id },
    may: coachesPlayerOfTeam,
    run: PlayerScores.rankPlayers,
    again: true,
  },
  updateAllPlayerAverages: {
    args: [optional(id)],
    may: (coachId) => signedIn() && isCaller(coachId),
    // The coach is taken from the caller, not from the argument, which serves the permission check
    // alone.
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
