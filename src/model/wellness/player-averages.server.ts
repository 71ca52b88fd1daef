import { transaction } from '../../platform/store/database.server';
import { players } from '../roster/records.server';
import type { PlayerDoc, PlayerStats } from '../roster/roster';
import { historyOf, type PlayerHistory, scoringPart } from './player-history.server';
import { healthOf, maximumScores, scoreDetailOf, statsOf } from './player-scores';

type WellnessState = Required<Pick<PlayerDoc, 'stats' | 'scoreDetail' | 'playerHealth' | 'playerColor'>>;

/** The figures that every dashboard reads off the player's record. */
export function wellnessStateOf(history: PlayerHistory, now: Date): WellnessState {
  const { player, surveys, questions, instances } = scoringPart(history);
  const stats = statsOf(instances, now);
  const scoreDetail = scoreDetailOf(instances, maximumScores(surveys, questions), now);
  return { stats, scoreDetail, ...healthOf(stats.sevenDayZScore, scoreDetail.sevenDayAverage, player.coachWarning) };
}

/** Works out the player's averages, health and colour and keeps them on its record. */
export function getPlayerAverages(playerId: string): Promise<void> {
  return transaction(async () => {
    // Of two at once, the later one works with all that the earlier one had.
    await players.getLocked(playerId);
    const now = new Date();
    const history = await historyOf(playerId, now);
    if (history) await players.updateOne({ _id: playerId }, { $set: wellnessStateOf(history, now) });
  });
}

/** Keeps how unusual the player's last days were for the player, and answers it. */
export async function updatePlayerStats({
  playerId,
}: {
  playerId: string;
}): Promise<{ stats: PlayerStats } | undefined> {
  const now = new Date();
  const history = await historyOf(playerId, now);
  if (!history) return undefined;
  const stats = statsOf(scoringPart(history).instances, now);
  await players.updateOne({ _id: playerId }, { $set: { stats } });
  return { stats };
}
