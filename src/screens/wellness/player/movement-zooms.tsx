/*
 * Draws three zoomed pages about a player's movement: distance, speed and jumps. Each takes the
 * same two optional inputs, a summary of single figures and zones, and lists of points over time.
 * Figures pass through small helpers that round them, turn distances and speeds into the team's
 * units and drop zeros, and then land in tiles. Points become a single blue series for the trend
 * graphs. Nothing is loaded or kept here, so a page without inputs still draws its tiles and
 * graphs, just without figures.
 */
import type { ReactNode } from 'react';
import { BiometricsConversion } from '../../../model/biometrics/conversion.client';
import {
  LivePlayerDataPlayerAccelerationGraph,
  LivePlayerDataPlayerJumpHeightGraph,
  LivePlayerDataPlayerSpeedGraph,
} from '../../../ui/charts/live/player-data-graphs';
import { DistanceGraph } from '../../../ui/charts/player/distance-graph';
import { ZonesGraph } from '../../../ui/charts/player/zones-graph';
import { colors } from '../../../ui/colors';
import { Tile, TileGroup, TilePage } from '../../../ui/tiles';
import './player-level-two.css';

/** How a player moved in one period. What wasn't measured counts as 0, which has a name and a unit but no figure. */

type Zones = Readonly<Record<string, number>>;

interface BiometricSummary {
  /** Miles. */
  distance?: number;
  /**
   * Shares of the distance, not miles: the distance page multiplies them by the total. The order
   * of the keys counts there, since the values are read by position.
   */
  distanceZones?: Zones;
  /** Metres per second. */
  maxSpeed?: number;
  averageSpeed?: number;
  /** Seconds in each zone. */
  speedZones?: Zones;
  /**
   * Seconds over all zones, by which each zone's time is divided.
   */
  totalSpeedTime?: number;
  maxAcceleration?: number;
  avgAcceleration?: number;
  numAccelerations?: number;
  /** Inches. */
  maxJumpHeight?: number;
  averageJumpHeight?: number;
  numberOfJumps?: number;
  /**
   * Read by the keys zoneOne to zoneFive; other keys are ignored.
   */
  jumpZones?: Zones;
}

interface IntervalPoint {
  /**
   * Null and undefined are both drawn at 0.
   */
  value?: number | null;
  label?: string;
}

interface IntervalGraphs {
  speedIntervalGraphArray?: readonly IntervalPoint[];
  accAvgIntervalGraphArray?: readonly IntervalPoint[];
  jumpIntervalGraphArray?: readonly IntervalPoint[];
}

/**
 * Both parts may be missing: TeamPlayerLevelTwoView renders these pages without props, so the
 * defaults in every destructuring below are in use and can't be dropped.
 */
export interface MovementInputs {
  summary?: BiometricSummary;
  intervals?: IntervalGraphs;
}

/**
 * Works on numbers and on numeric text alike, and gives the value back as it came. 0, '0.0' and
 * anything that isn't a number become undefined, so callers that calculate further have to put the
 * 0 back.
 */
const unlessZero = (value: number | string) => (Number(value) ? value : undefined);
/**
 * 3.14 becomes 31.4, then 31, then 3.1. The default covers undefined but not null.
 */
const oneDecimal = (value = 0) => Math.round(10 * value) / 10;

/**
 * The unit survives even where the figure is dropped, so a tile can still show it. The value is
 * undefined for a zero, never 0.
 */
const inTeamUnits = (metricType: 'distance' | 'speed', metricValue = 0) => {
  const converted = BiometricsConversion.convertToTeamUnits({ metricType, metricValue });
  return { value: unlessZero(converted?.value ?? 0), units: converted?.unitsShorthand };
};

/**
 * One series in a list, as the graphs take it. The position in the list becomes x, so points must
 * come in order of time; x and y are set after the spread and win over fields of the same name in
 * the point.
 */
const series = (key: string, points: readonly IntervalPoint[]) => [
  { key, color: colors.blue, values: points.map((point, x) => ({ ...point, x, y: point.value ?? 0 })) },
];

const Graph = ({ title, children }: { title: string; children: ReactNode }) => (
  <Tile
    content={
      <>
        <h2 className="tile__header large-tile__header-text">{title}</h2>
        {children}
      </>
    }
  />
);

export function ZoomPlayerDistanceDetailsView({ summary: { distance = 0, distanceZones = {} } = {} }: MovementInputs) {
  // In the order of the keys. A share of 0.25 of 4 miles is labelled "1.0 mi".
  const shares = Object.values(distanceZones);
  // By position, so a different order of keys would turn the directions around. With fewer than
  // four shares the rest are undefined.
  const [forward, back, left, right] = shares;
  return (
    <TilePage className="zoom">
      <Tile header="Total Distance" {...inTeamUnits('distance', distance)} />
      <Graph title="Distance Zones Breakdown">
        <ZonesGraph values={shares} subHeaderValues={shares.map((share) => `${(share * distance).toFixed(1)} mi`)} />
      </Graph>
      <Graph title="Direction Breakdown">
        <DistanceGraph forward={forward} back={back} left={left} right={right} />
      </Graph>
    </TilePage>
  );
}

export function ZoomPlayerSpeedDetailsView({ summary = {}, intervals = {} }: MovementInputs) {
  const { maxSpeed, averageSpeed, maxAcceleration, avgAcceleration, numAccelerations = 0 } = summary;
  const { speedZones = {}, totalSpeedTime = 0 } = summary;
  // With 200 of 600 seconds in a zone, the share is 0.333, rounded to 0.3, and the label says "3
  // min". A total of 0 gives shares of 0 instead of a division by zero.
  const seconds = Object.values(speedZones);
  const top = inTeamUnits('speed', maxSpeed);
  // Converted point by point, so that the line and the maximum handed to the same graph are in one
  // unit. A zero comes back from the conversion as undefined and is made 0 again here.
  const speeds = (intervals.speedIntervalGraphArray ?? []).map((point) => ({
    ...point,
    value: Number(inTeamUnits('speed', point.value ?? 0).value ?? 0),
  }));
  return (
    <TilePage className="zoom">
      <TileGroup>
        <Tile size="medium" header="Max Speed" {...top} />
        <Tile size="medium" header="Average Speed" {...inTeamUnits('speed', averageSpeed)} />
      </TileGroup>
      <TileGroup>
        <Tile size="small" header="Top Acceleration" value={unlessZero(oneDecimal(maxAcceleration))} units="m/s²" />
        <Tile size="small" header="# of Accelerations" value={unlessZero(Math.trunc(numAccelerations))} />
        <Tile size="small" header="Average Acceleration" value={unlessZero(oneDecimal(avgAcceleration))} units="m/s²" />
      </TileGroup>
      <Graph title="Speed Zones Breakdown">
        <ZonesGraph
          values={seconds.map((time) => (totalSpeedTime ? oneDecimal(time / totalSpeedTime) : 0))}
          subHeaderValues={seconds.map((time) => `${(time / 60).toFixed(0)} min`)}
        />
      </Graph>
      <Graph title="Speed Trend">
        <LivePlayerDataPlayerSpeedGraph
          isPlayerDetail
          graphData={series('speed-trend', speeds)}
          maxSpeedData={Number(top.value ?? 0)}
        />
      </Graph>
      <Graph title="Acceleration Trend">
        <LivePlayerDataPlayerAccelerationGraph
          isPlayerDetail
          graphData={series('accel-trend', intervals.accAvgIntervalGraphArray ?? [])}
          topAccelerationData={oneDecimal(maxAcceleration)}
        />
      </Graph>
    </TilePage>
  );
}

export function ZoomPlayerJumpDetailsView({ summary = {}, intervals = {} }: MovementInputs) {
  const { maxJumpHeight = 0, numberOfJumps = 0, averageJumpHeight = 0, jumpZones = {} } = summary;
  // Named one by one, so there are five values in a fixed order whatever the record holds; a zone
  // that is missing counts as 0.
  const zones = ['zoneOne', 'zoneTwo', 'zoneThree', 'zoneFour', 'zoneFive'].map((zone) => jumpZones[zone] ?? 0);
  // Intervals without a jump are left out before the points are numbered, so the gaps close:
  // heights of 12, 0 and 15 are drawn at x 0 and 1.
  const jumps = (intervals.jumpIntervalGraphArray ?? []).filter(({ value }) => value);
  return (
    <TilePage className="zoom">
      <TileGroup>
        <Tile size="small" header="Top Jump" value={unlessZero(Math.trunc(maxJumpHeight))} units={'"'} />
        <Tile size="small" header="# of Jumps" value={unlessZero(Math.trunc(numberOfJumps))} />
        <Tile size="small" header="Average Jump" value={unlessZero(Math.trunc(averageJumpHeight))} units={'"'} />
      </TileGroup>
      <Graph title="Jump Zones Breakdown">
        <ZonesGraph values={zones} />
      </Graph>
      <Graph title="Jump Trend">
        <LivePlayerDataPlayerJumpHeightGraph isPlayerDetail height={250} graphData={series('jump-trend', jumps)} />
      </Graph>
    </TilePage>
  );
}
