import type { PlayerDoc, TeamDoc } from '../people/roster';

/** What a team's record says of its players' load, or what holds for every team that doesn't say. */

/** Stored player load, a hundredfold, from which the time of a packet counts as active. */
export const activeThresholdOf = (team: TeamDoc | undefined): number => team?.thresholds?.activeTimePlayerLoad || 3;

/** Inches. Higher jumps are left out of maxima. */
export const maxJumpHeightOf = (team: TeamDoc | undefined): number => team?.thresholds?.teamMaxJumpHeight || 44;

/** Metres per second. */
export const highSpeedThreshold = 4.8;

export const byTeamOrder = { sort: { teamOrder: 1 } } as const;

/** One series of a scatter chart. */
export interface PlayersVsTeamSeriesRecord {
  key: 'players-vs-team';
  color: string;
  values: { x: number; y: number; label: string; size: number; shape: 'circle' }[];
}

/** How far each shown player's last seven days (x) and three days (y) are from the team's last three weeks. */
export function playersAgainstTeam(
  players: readonly Pick<PlayerDoc, '_id' | 'scoreDetail' | 'playerNumber'>[],
  shown: { has(playerId: string): boolean },
): PlayersVsTeamSeriesRecord[] {
  const usual = players.flatMap(({ scoreDetail }) => scoreDetail?.twentyOneDayAverage?.scorePercent ?? []);
  const level = inHundredths(usual.reduce((sum, percent) => sum + percent, 0) / usual.length);
  const seen = players.filter(({ _id }) => shown.has(_id));
  const values = seen.flatMap(({ scoreDetail, playerNumber }) => {
    const week = scoreDetail?.sevenDayAverage?.scorePercent;
    const days = scoreDetail?.threeDayAverage?.scorePercent;
    if (!week || !days) return [];
    const [x, y] = [inHundredths(week - level), inHundredths(days - level)];
    return x && y ? [{ x, y, label: playerNumber ?? '', size: 1, shape: 'circle' as const }] : [];
  });
  return [{ key: 'players-vs-team', color: '#000', values }];
}

const inHundredths = (value: number): number => Math.round(value * 100) / 100;
