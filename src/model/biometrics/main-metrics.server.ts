import { type Expression, literal, numeral } from '../expressions.server';
import { storedWithin } from '../packets/packet';
import { type Figure, type Figures, packetFigures } from '../packets/packet-figures.server';
import type { PacketSelection } from '../packets/packet-selection.server';
import { teams } from '../people/records.server';
import type { TeamDoc } from '../people/roster';
import { activeThresholdOf, maxJumpHeightOf } from '../roster/team';
import { movementClasses, present, zoneSums } from './readings.server';
import { type AskedPackets, type GroupBy, groupingOf, selectionOf } from './selections.server';

/**
 * The figures of external load, from which most others are made: of a player or a team, over a period or a session, in
 * one row or by a key. Distances are in miles, speeds in metres per second, loads in hundredths, times in milliseconds.
 */
export interface AskedMetrics extends AskedPackets {
  groupBy?: GroupBy;
}

/** A key, and the figures in the order of their table. */
export type MetricsRow<F> = { _id: string | number | Record<string, string | number | null> | null } & Figures<F>;

interface Metrics<Row> {
  res: Row[];
  /** Which packets it was. */
  matchObj: PacketSelection;
}

type MainFigures = ReturnType<typeof mainFigures>;
type ZoneFigures = Omit<MainFigures, `${string}Graph${string}`>;
type ExpressFigures = Omit<ZoneFigures, `${string}Zone${string}`>;

export type MainMetricsRecord = MetricsRow<MainFigures>;
/** Without the lists of every packet's value, which are long. */
export type ZoneMetricsRecord = MetricsRow<ZoneFigures>;
type LiveMetricsRecord = ZoneMetricsRecord & { latestPackets: string[] };
/** Without sums by zone, either. */
type ExpressMetricsRecord = MetricsRow<ExpressFigures>;

export const getMainMetricsAggregation = (asked: AskedMetrics): Promise<Metrics<MainMetricsRecord>> =>
  metricsOf(asked, mainFigures);

export const getZoneMetricsAggregation = (asked: AskedMetrics): Promise<Metrics<ZoneMetricsRecord>> =>
  metricsOf(asked, zoneFigures);

/** With the ids of the latest packets in each row, by which whoever hears them live knows which ones are counted. */
export const getLiveMetricsAggregation = (asked: AskedMetrics): Promise<Metrics<LiveMetricsRecord>> => {
  // Half of it for how long the question has taken to get here.
  const since = new Date(Date.now() - 2 * storedWithin).toISOString();
  const latestPackets = { idsWhere: `"storedAt" > ${literal(since)}` };
  return metricsOf(asked, (team) => ({ ...zoneFigures(team), latestPackets }));
};

export const getExpressMainMetricsAggregation = (asked: AskedMetrics): Promise<Metrics<ExpressMetricsRecord>> =>
  metricsOf(asked, (team): ExpressFigures => without(/Graph|Zone/, mainFigures(team)));

async function metricsOf<F extends Record<string, Figure>>(
  { groupBy, ...asked }: AskedMetrics,
  figuresFor: (team: TeamDoc | undefined) => F,
): Promise<Metrics<MetricsRow<F>>> {
  const [matchObj, team] = await Promise.all([selectionOf(asked), asked.teamId ? teams.get(asked.teamId) : undefined]);
  const { by, idOf } = groupingOf(groupBy);
  const rows = await packetFigures({ of: matchObj, by, figures: figuresFor(team) });
  return { res: rows.map(({ key, figures }) => ({ _id: idOf(key), ...figures })), matchObj };
}

export const zoneFigures = (team: TeamDoc | undefined): ZoneFigures => without(/Graph/, mainFigures(team));

const mainFigures = (team: TeamDoc | undefined) => ({
  playerIds: { distinct: '"playerId"' },
  transmitterIds: { distinct: '"transmitterId"' },
  totalDistance: { sum: '"totalDistance"' },
  ...zoneSums('distanceZone'),
  averageSpeed: { mean: present('avgSpeed') },
  speedGraphArray: { each: present('avgSpeed') },
  maxSpeed: { max: present('avgSpeed') },
  avgMaxSpeed: { mean: present('maxSpeed') },
  ...zoneSums('speedZone'),
  totalTime: { sum: '"totalTime"' },
  totalActiveTime: { sum: activeTime(team) },
  averageJumpHeight: { mean: present('avgJumpHeight') },
  averageJumpHeightGraphArray: { each: present('avgJumpHeight') },
  maxJumpHeight: { max: believableJump(team) },
  numJumps: { sum: '"numJumps"' },
  ...zoneSums('jumpZone'),
  avgAcceleration: { mean: present('avgAcceleration') },
  numAccelerations: { sum: '"numAccelerations"' },
  avgNumAccelerations: { mean: present('numAccelerations') },
  avgNumDecelerations: { mean: present('numDecelerations') },
  avgDeceleration: { mean: present('avgDeceleration') },
  maxAcceleration: { max: '"maxAcceleration"' },
  // As stored, the hardest deceleration is the lowest.
  maxDeceleration: { min: '"maxDeceleration"' },
  positiveAccelerationTrendGraph: { each: present('avgAcceleration') },
  ...zoneSums('positiveAccelerationZone'),
  ...zoneSums('decelerationZone'),
  traditionalPlayerLoad: { sum: '"traditionalPlayerLoad"' },
  ...movementClasses,
  avgHeartRate: { mean: present('bpm') },
  totalRightQuad: { sum: '"rightQuad"' },
  totalLeftQuad: { sum: '"leftQuad"' },
  totalRightHamstring: { sum: '"rightHamstring"' },
  totalLeftHamstring: { sum: '"leftHamstring"' },
  totalRightGlute: { sum: '"rightGlute"' },
  totalLeftGlute: { sum: '"leftGlute"' },
  avgRightHamstring: { mean: '"rightHamstring"' },
  avgLeftHamstring: { mean: '"leftHamstring"' },
  avgRightQuad: { mean: '"rightQuad"' },
  avgLeftQuad: { mean: '"leftQuad"' },
  avgRightGlute: { mean: '"rightGlute"' },
  avgLeftGlute: { mean: '"leftGlute"' },
});

const activeTime = (team: TeamDoc | undefined): Expression =>
  `case when "traditionalPlayerLoad" > ${numeral(activeThresholdOf(team))} then "totalTime" end`;

/** Higher jumps than the team's players can jump are mistakes of the transmitter. */
const believableJump = (team: TeamDoc | undefined): Expression =>
  `case when "maxJumpHeight" > ${numeral(maxJumpHeightOf(team))} then 0 else "maxJumpHeight" end`;

function without<F extends Record<string, Figure>, Left extends Partial<F>>(names: RegExp, figures: F): Left {
  return Object.fromEntries(Object.entries(figures).filter(([name]) => !names.test(name))) as Left;
}
