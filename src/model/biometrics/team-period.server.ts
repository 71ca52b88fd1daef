import { mean } from '../../platform/statistics';
import { summedPackets } from '../packets/packet-figures.server';
import { teams } from '../people/records.server';
import { graphsOf, type IntervalGraphsRecord, intervalFigures } from './interval-series.server';
import { type IntervalPointRecord, intervalOf } from './intervals.server';
import { zoneFigures } from './main-metrics.server';
import { loadFigures, meanLoadsOf } from './mean-loads.server';
import { type PeriodStatsRecord, statsOf, topSpeeds } from './period-stats.server';
import { internalLoad } from './readings.server';

/** What a session or a day adds up to for a team and each of its players, and how it went: all players are summed at once. */
interface TeamPeriod {
  team: PeriodStatsRecord;
  players: Map<string, PeriodStatsRecord>;
  intervals: IntervalGraphsRecord;
  /** Of all packets of the time, those outside the session too. */
  loads: IntervalPointRecord[];
}

interface AskedPeriod {
  teamId: string;
  playerIds: readonly string[];
  from: Date;
  to: Date;
  /** Only the packets of this session count. */
  teamSessionId?: string | null;
  /** Whose clock tells when something was. */
  timezone: string;
}

/** `undefined` without packets. */
export async function periodOfTeam(asked: AskedPeriod): Promise<TeamPeriod | undefined> {
  const { teamId, teamSessionId, timezone, playerIds, from, to } = asked;
  const sums = { ...zoneFigures(await teams.get(teamId)), internalLoad };
  const all = await summedPackets({
    of: { playerIds, from, to },
    by: { playerId: '"playerId"', interval: intervalOf(5), teamSessionId: '"teamSessionId"' },
    figures: { ...sums, ...intervalFigures, ...loadFigures },
  });
  const counting = teamSessionId ? all.where((key) => key.teamSessionId === teamSessionId) : all;
  const [total] = counting.of(sums).by();
  if (!total) return undefined;
  const tops = await topSpeeds({ playerIds, from, to, teamSessionId: teamSessionId ?? undefined });
  const rows = counting.of(sums).by('playerId');
  const statsOfPlayers = rows.map(({ key, figures }): [string, PeriodStatsRecord] => {
    const playerId = String(key.playerId);
    return [playerId, statsOf(figures, tops.get(playerId) ?? 0, teamSessionId ? figures.internalLoad : 0)];
  });
  return {
    team: statsOf(total.figures, mean([...tops.values()]), 0),
    players: new Map(statsOfPlayers),
    intervals: graphsOf(counting.of(intervalFigures).by('interval'), timezone),
    loads: meanLoadsOf(all.of(loadFigures).by('interval'), timezone),
  };
}
