import { transaction } from '../../platform/store/database.server';
import { addDays, dayOf, startOfDay } from '../../platform/time/zones';
import { players } from '../people/records.server';
import type { PlayerDoc, PlayerStats } from '../people/roster';
import { historyOf, type PlayerHistory, scoringPart, weighingPart } from './player-history.server';
import { healthOf, maximumScores, scoreDetailOf, statsOf } from './player-state';

type DatedStats = Required<Pick<PlayerDoc, 'stats' | 'statsUntil'>>;
type WellnessState = DatedStats & Required<Pick<PlayerDoc, 'scoreDetail' | 'playerHealth' | 'playerColor'>>;

/** The figures that every dashboard reads off the player's record. */
export function wellnessStateOf(history: PlayerHistory, now: Date): WellnessState {
  const { player, surveys, questions, instances } = weighingPart(scoringPart(history));
  const days = datedStats(history, now);
  const scoreDetail = scoreDetailOf(instances, maximumScores(surveys, questions), now);
  const health = healthOf(days.stats.sevenDayZScore, scoreDetail.sevenDayAverage, player.coachWarning);
  return { ...days, scoreDetail, ...health };
}

function datedStats(history: PlayerHistory, now: Date): DatedStats {
  const { instances, zone } = scoringPart(history);
  return dated(statsOf(instances, now, zone), now, zone);
}

/** Notes how long they hold. */
export function dated(stats: PlayerStats, now: Date, zone: string): DatedStats {
  const tomorrow = startOfDay(addDays(dayOf(now, zone), 1), zone);
  return { stats, statsUntil: stats.sevenDayZScore === 0 ? null : tomorrow };
}

/** Works out the player's averages, health and colour and keeps them on its record. */
export const getPlayerAverages = async (playerId: string): Promise<void> => {
  await keep(playerId, wellnessStateOf);
};

/** Keeps how unusual the player's last days were for the player, and returns it. */
export const updatePlayerStats = async ({
  playerId,
}: {
  playerId: string;
}): Promise<{ stats: PlayerStats } | undefined> => {
  const kept = await keep(playerId, datedStats);
  return kept && { stats: kept.stats };
};

/** `undefined` for an unknown player, or one without a team. */
const keep = <Figures extends DatedStats>(
  playerId: string,
  work: (history: PlayerHistory, now: Date) => Figures,
): Promise<Figures | undefined> =>
  transaction(async () => {
    // Of two at once, the later one works with all that the earlier one had.
    await players.getLocked(playerId);
    const now = new Date();
    const history = await historyOf(playerId, now);
    const figures = history && work(history, now);
    if (figures) await players.updateOne({ _id: playerId }, { $set: figures });
    return figures;
  });
