/*
 * Turns summed packet figures into the record that reports show. getStatsForTimePeriod gets one
 * row of sums together with the selection of packets behind it, takes top speeds from that same
 * selection, and passes both to statsOf, which does nothing but arithmetic. getStatsForCurrentDay
 * takes the same path for one player's day. Means and extremes that are null for lack of values
 * stay null in the record.
 */
import { groupBy } from '../../platform/group-by';
import { mean } from '../../platform/statistics';
import { packetFigures } from '../packets/packet-figures.server';
import type { PacketSelection } from '../packets/packet-selection.server';
import { players } from '../people/records.server';
import { TimeUtils } from '../people/time-utils.server';
import {
  type AskedMetrics,
  getMainMetricsAggregation,
  getZoneMetricsAggregation,
  type MainMetricsRecord,
  type ZoneMetricsRecord,
} from './main-metrics.server';
import { MathUtils } from './math-utils';
import { muscleLoadOf } from './session-loads.server';

/**
 * What a day, a period or a session adds up to, as reports show it: seconds, loads as people know them, and values for each
 * player.
 */
export type PeriodStatsRecord = ReturnType<typeof statsOf>;

/**
 * The graph lists are optional here, so that rows of either aggregation fit statsOf.
 */
type StatsSums = Omit<ZoneMetricsRecord, '_id'> & Partial<Pick<MainMetricsRecord, keyof typeof noGraphs>>;

/** Without `graphs` the lists of every packet's value stay empty: of a team's week they have millions. */
export async function getStatsForTimePeriod({
  graphs = true,
  ...asked
}: AskedMetrics & { graphs?: boolean }): Promise<PeriodStatsRecord | undefined> {
  // Both aggregations take the same question; they differ in whether the row carries the graph
  // lists. matchObj is kept so that the top speeds come from exactly the packets that were summed.
  const { res, matchObj } = await (graphs ? getMainMetricsAggregation : getZoneMetricsAggregation)(asked);
  // Only the first row is read, so the question should come without a groupBy that makes several.
  // When no packet matches there is no row, and the answer is undefined.
  const [row] = res;
  if (!row) return undefined;
  const { teamId, teamSessionId, playerId } = asked;
  // The internal load needs a team, a session and a player together; for any other question it is
  // 0.
  const [tops, internalLoad] = await Promise.all([
    topSpeeds(matchObj),
    teamId && teamSessionId && playerId ? muscleLoadOf({ teamId, teamSessionId, playerId }) : 0,
  ]);
  // Each player's top speed weighs the same in this mean, however many packets the player sent. It
  // takes the place of the row's own avgMaxSpeed, which is a mean over packets.
  return statsOf(row, mean([...tops.values()]), internalLoad);
}

/** Today, where the player's coach is. */
export async function getStatsForCurrentDay({
  playerId,
}: {
  playerId: string;
}): Promise<PeriodStatsRecord | undefined> {
  const coachId = (await players.get(playerId))?.coach;
  const today = await TimeUtils.getStartEndOfRangeForTimezone({ coachId });
  // No team or session is named, so internalLoad is 0 in this record.
  return getStatsForTimePeriod({ playerId, startDate: today.startOfRangeDateObj, endDate: today.endOfRangeDateObj });
}

/** The speed that each player passes in a tenth of the moving time. */
export async function topSpeeds(of: PacketSelection): Promise<Map<string, number>> {
  // Few different speeds stand for all the packets.
  const rows = await packetFigures({
    of,
    by: { playerId: '"playerId"', speed: 'case when "avgSpeed" > 0 then "avgSpeed" end' },
    figures: { packets: { count: 'true' } },
  });
  // Each row is one speed of one player with the number of packets that had it.
  const tops = [...groupBy(rows, ({ key }) => String(key.playerId))].map(([playerId, speeds]) => {
    // Speeds of zero or below and missing ones share the null key, and standing still would pull
    // the quantile down. A player who never moved is left with an empty list and a top speed of 0.
    const moving = speeds.filter(({ key }) => key.speed !== null);
    // Repeats each speed once per packet, so that the quantile is weighted by packets. Speed 2 in
    // three packets and 5 in one make 2, 2, 2, 5; the place is 3 × 0.9 = 2.7, and the result 2 ×
    // 0.3 + 5 × 0.7 = 4.1.
    const all = moving.flatMap(({ key, figures }) => new Array<number>(figures.packets).fill(Number(key.speed)));
    return [playerId, MathUtils.percentile(all, 0.9)] as const;
  });
  return new Map(tops);
}

/**
 * StatsSums takes its optional names from these keys, so a further graph list has to be added here
 * too. All calls share these arrays, but presentOf makes new ones, so no record holds them.
 */
const noGraphs = { speedGraphArray: [], averageJumpHeightGraphArray: [], positiveAccelerationTrendGraph: [] };

/** Without graphs in the row their lists are empty. */
export function statsOf(sums: StatsSums, avgMaxSpeed: number, internalLoad: number) {
  // The sums come last, so that lists in the row replace the empty ones.
  const row = { ...noGraphs, ...sums };
  // Counts the players found in the packets, not the roster: who sent nothing doesn't lower the
  // team's averages. A summed load of 12000 from 4 players gives a traditionalPlayerLoad of 120
  // and a team average of 30, while teamRpeLoad stays 12000.
  const numPlayers = row.playerIds.length;
  return {
    totalDistance: row.totalDistance,
    teamRpeLoad: row.traditionalPlayerLoad,
    averageSpeed: row.averageSpeed,
    speedGraphArray: presentOf(row.speedGraphArray),
    maxSpeed: row.maxSpeed,
    avgMaxSpeed,
    totalTime: row.totalTime,
    distanceZoneOne: row.distanceZoneOne,
    distanceZoneTwo: row.distanceZoneTwo,
    distanceZoneThree: row.distanceZoneThree,
    distanceZoneFour: row.distanceZoneFour,
    distanceZoneFive: row.distanceZoneFive,
    totalSpeedTime:
      (row.speedZoneOne + row.speedZoneTwo + row.speedZoneThree + row.speedZoneFour + row.speedZoneFive) / 1000,
    speedZoneOne: row.speedZoneOne / 1000,
    speedZoneTwo: row.speedZoneTwo / 1000,
    speedZoneThree: row.speedZoneThree / 1000,
    speedZoneFour: row.speedZoneFour / 1000,
    speedZoneFive: row.speedZoneFive / 1000,
    averageJumpHeight: row.averageJumpHeight,
    maxJumpHeight: row.maxJumpHeight,
    averageJumpHeightGraphArray: presentOf(row.averageJumpHeightGraphArray),
    numJumps: row.numJumps,
    jumpZoneOne: row.jumpZoneOne / row.numJumps,
    jumpZoneTwo: row.jumpZoneTwo / row.numJumps,
    jumpZoneThree: row.jumpZoneThree / row.numJumps,
    jumpZoneFour: row.jumpZoneFour / row.numJumps,
    jumpZoneFive: row.jumpZoneFive / row.numJumps,
    numAccelerations: row.numAccelerations,
    avgNumAccelerations: row.avgNumAccelerations,
    avgNumDecelerations: row.avgNumDecelerations,
    avgAcceleration: inThousands(row.avgAcceleration),
    avgDeceleration: inThousands(row.avgDeceleration),
    maxAcceleration: inThousands(row.maxAcceleration),
    maxDeceleration: inThousands(row.maxDeceleration),
    positiveAccelerationTrendGraph: presentOf(row.positiveAccelerationTrendGraph).map((value) => value / 1000),
    positiveAccelerationZoneOne: row.positiveAccelerationZoneOne,
    positiveAccelerationZoneTwo: row.positiveAccelerationZoneTwo,
    positiveAccelerationZoneThree: row.positiveAccelerationZoneThree,
    positiveAccelerationZoneFour: row.positiveAccelerationZoneFour,
    positiveAccelerationZoneFive: row.positiveAccelerationZoneFive,
    decelerationZoneOne: row.decelerationZoneOne,
    decelerationZoneTwo: row.decelerationZoneTwo,
    decelerationZoneThree: row.decelerationZoneThree,
    decelerationZoneFour: row.decelerationZoneFour,
    decelerationZoneFive: row.decelerationZoneFive,
    traditionalPlayerLoad: row.traditionalPlayerLoad / 100,
    traditionalPlayerLoadTeamAvg: row.traditionalPlayerLoad / numPlayers / 100,
    avgTeamAccelerationZ45: (row.positiveAccelerationZoneFour + row.positiveAccelerationZoneFive) / numPlayers,
    avgTeamDecelerationsZ45: (row.decelerationZoneFour + row.decelerationZoneFive) / numPlayers,
    avgTeamDistanceZ45: (row.distanceZoneFour + row.distanceZoneFive) / numPlayers,
    highAccelerations: row.highAccelerations,
    mediumAccelerations: row.mediumAccelerations,
    lowAccelerations: row.lowAccelerations,
    highDecelerations: row.highDecelerations,
    mediumDecelerations: row.mediumDecelerations,
    lowDecelerations: row.lowDecelerations,
    totalHighAccelDecel: row.highAccelerations + row.highDecelerations,
    totalMediumAccelDecel: row.mediumAccelerations + row.mediumDecelerations,
    totalLowAccelDecel: row.lowAccelerations + row.lowDecelerations,
    internalLoad,
  };
}

/**
 * Packets without a value are dropped, so a list can be shorter than the number of packets, and
 * places in two lists needn't belong to the same packet.
 */
const presentOf = (values: readonly (number | null)[]): number[] => values.filter((value) => value !== null);

/**
 * Null stays null instead of turning into 0, and a real 0 stays 0; -2500 becomes -2.5.
 */
const inThousands = (value: number | null): number | null => value && value / 1000;
