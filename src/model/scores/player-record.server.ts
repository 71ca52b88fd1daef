import { transaction } from '../../platform/store/database.server';
import type { Modifier } from '../../platform/store/documents';
import type { Day } from '../../platform/time/zones';
import { players } from '../people/records.server';
import type { PlayerDoc, PlayerStats } from '../people/roster';
import { healthOf } from './player-state';
import { type Wellness, wellnessOf } from './player-state.server';

/** What players' records say of how they are: as worked out now and kept, or as it was after a day that is over. */

/** A warning shows in health and colour. */
const figuresOf = ({ scoreDetail, stats, wellnessUntil }: Wellness, coachWarning?: string) => ({
  scoreDetail,
  stats,
  wellnessUntil,
  ...healthOf(stats.sevenDayZScore, scoreDetail.sevenDayAverage, coachWarning),
});

/** What every dashboard reads off the player's record, as a change of it. */
export const wellnessFields = (
  wellness: Wellness,
  coachWarning?: string,
): NonNullable<Modifier<PlayerDoc>['$set']> => ({
  ...figuresOf(wellness, coachWarning),
  ...Object.fromEntries(
    Object.entries(wellness.latestScores).map(([surveyId, scores]) => [`latestSurveyScores.${surveyId}`, scores]),
  ),
});

/** The players as they stood when that day of their team was over. Warnings are of its answers. */
export async function playersAfter(day: Day, of: readonly PlayerDoc[]): Promise<PlayerDoc[]> {
  const states = await wellnessOf(of, { after: day });
  return of.map(({ coachWarning, ...player }) => {
    const wellness = states.get(player._id);
    if (!wellness) return player;
    const { low, latestScores } = wellness;
    return {
      ...player,
      ...figuresOf(wellness, low),
      latestSurveyScores: { ...player.latestSurveyScores, ...latestScores },
      ...(low && { coachWarning: low }),
    };
  });
}

/**
 * Works out the player's averages, health and colour and keeps them on its record. `undefined` for an unknown player, or one
 * without a team.
 */
const keepWellness = (playerId: string): Promise<Wellness | undefined> =>
  transaction(async () => {
    // Of two at once, the later one works with all that the earlier one had.
    const player = await players.getLocked(playerId);
    const wellness = player?.teams?.[0] ? (await wellnessOf([player])).get(playerId) : undefined;
    if (wellness) await players.updateOne({ _id: playerId }, { $set: wellnessFields(wellness, player?.coachWarning) });
    return wellness;
  });

export const getPlayerAverages = async (playerId: string): Promise<void> => {
  await keepWellness(playerId);
};

/** Returns how unusual the player's last days were for the player. */
export const updatePlayerStats = async ({
  playerId,
}: {
  playerId: string;
}): Promise<{ stats: PlayerStats } | undefined> => {
  const kept = await keepWellness(playerId);
  return kept && { stats: kept.stats };
};
