/*
 * Turns packets into the rows of a CSV table. A table is built from one list of columns, each a
 * name with a function that reads its cell from a packet, so names and cells keep the same order.
 * The full table first takes the team's threshold, the roster's curves and the clock, and its
 * columns then use them for packet after packet. The short table needs only the time zone and
 * passes measured values on unconverted. Small helpers spread zones, muscles and strength classes
 * over several columns each.
 */
import { toCsv } from '../../platform/csv';
import { type Muscle, milesPerMetre, type PlayerBiometricsDoc, positionFields, type Zones } from '../packets/packet';
import type { PlayerDoc, TeamDoc } from '../people/roster';
import type { Zone } from '../people/time-utils';
import { TimeUtils } from '../people/time-utils.server';
import { activeThresholdOf } from '../roster/team';
import { speedBySteps } from './cadence';
import { BiometricsConversion } from './conversion.server';
import { strengths } from './readings.server';

/** The columns of exported packets. */
export interface PacketTable {
  names: readonly string[];
  /**
   * Gives one cell for each of `names`, in the same order. A cell is `undefined` where the packet
   * lacks the reading.
   */
  rowOf: (packet: PlayerBiometricsDoc) => unknown[];
}

type Column = readonly [name: string, read: (packet: PlayerBiometricsDoc) => unknown];

const tableOf = (columns: readonly Column[]): PacketTable => ({
  names: columns.map(([name]) => name),
  rowOf: (packet) => columns.map(([, read]) => read(packet)),
});

export const headerOf = ({ names }: PacketTable): string => toCsv([names]);

interface Readers {
  team: TeamDoc;
  /** For the curves by which their steps tell the speed. */
  roster: readonly PlayerDoc[];
  /**
   * The clock on which the times of a packet are written.
   */
  zone: Zone;
}

/** Everything that is known of a packet, in the units of the team and on its clock. */
export function fullTable({ team: teamDoc, roster, zone }: Readers): PacketTable {
  // Compared with `>` below: a packet whose load equals the threshold counts as inactive, with 0
  // for its active time and its load per active minute.
  const active = activeThresholdOf(teamDoc);
  // Built once for the table, so that a packet finds its player's curve without a search through
  // the roster. Players without biometrics have `undefined` here.
  const curves = new Map(roster.map(({ _id, biometrics }) => [_id, biometrics?.coefficients]));
  const shown = timeIn(zone);
  // A missing distance stays missing and is not converted. The zones pass no `roundTo`, the total
  // and the calculated distance do.
  const distanceOf = (distance: number | undefined, roundTo?: number) =>
    distance === undefined
      ? undefined
      : BiometricsConversion.convertToTeamUnits({ teamDoc, metricType: 'distance', metricValue: distance, roundTo })
          ?.value;
  const speedOf = (speed: number | undefined) =>
    BiometricsConversion.convertToTeamUnits({ teamDoc, metricType: 'speed', metricValue: speed })?.value;
  // A packet without load counts as 0, so the columns that divide the load give 0 and not NaN.
  const loadOf = ({ load }: PlayerBiometricsDoc) => load?.traditionalPlayerLoad ?? 0;
  // Metres per second by the player's own curve, whatever speed the transmitter sent. With one =
  // 100, two = 2, three = 0 and a cadence of 150 it is 100 + 300 = 400 centimetres, so 4. Without
  // a player, a curve or a cadence it is 0, as it is for a cadence out of bounds.
  const byStepsOf = ({ playerId = '', speed }: PlayerBiometricsDoc) => {
    const [curve, cadence] = [curves.get(playerId), speed?.cadence?.cadence];
    return curve && cadence ? speedBySteps(cadence, curve) : 0;
  };

  // The order here is the order in the file. `ms` has no value but keeps its place.
  // `postCalculateDistance` takes the speed by steps as the way of one second: 4 metres per second
  // count as 4 metres, which become miles before the conversion to the team's units.
  return tableOf([
    ['ms', () => undefined],
    ['receiverTime', ({ processedAt }) => shown(processedAt)],
    ['time', ({ reportTime }) => shown(reportTime)],
    ['transmitterTime', ({ dateStamp }) => shown(dateStamp)],
    ['storageTime', ({ storedAt }) => shown(storedAt)],
    ['transmitterId', ({ transmitterId }) => transmitterId],
    ['playerId', ({ playerId }) => playerId],
    ['totalDistance', ({ distance }) => distanceOf(distance?.totalDistance, -1)],
    ['traditionalPlayerLoad', loadOf],
    ['traditionalPlayerLoadPerMinute', (packet) => loadOf(packet) / 60],
    ['traditionalPlayerLoadPerActiveMinute', (packet) => (loadOf(packet) > active ? loadOf(packet) / 60 : 0)],
    ['numJumps', ({ jumps }) => jumps?.numJumps],
    ['maxJumpHeight', ({ jumps }) => jumps?.maxJumpHeight],
    ['avgJumpHeight', ({ jumps }) => jumps?.avgJumpHeight],
    ['numAccelerations', (packet) => accelerationOf(packet)?.numAccelerations],
    ['maxAcceleration', (packet) => accelerationOf(packet)?.maxAcceleration],
    ['avgAcceleration', (packet) => accelerationOf(packet)?.avgAcceleration],
    ...zones(['accelerationZone', digits], (packet) => accelerationOf(packet)?.accelerationZones),
    ['avgDeceleration', (packet) => decelerationOf(packet)?.avgDeceleration],
    ['maxDeceleration', (packet) => decelerationOf(packet)?.maxDeceleration],
    ['numDecelerations', (packet) => decelerationOf(packet)?.numDecelerations],
    ...zones(['decelerationZone', digits], (packet) => decelerationOf(packet)?.decelerationZones),
    ...classes('Acceleration', (packet) => accelerationOf(packet)?.avgAcceleration),
    ...classes('Deceleration', (packet) => decelerationOf(packet)?.avgDeceleration),
    ['maxSpeed', ({ speed }) => (speed ? speedOf(speed.maxSpeed) : 0)],
    ['avgSpeed', ({ speed }) => (speed ? speedOf(speed.avgSpeed) : 0)],
    ['cadenceBasedSpeed', ({ speed }) => (speed?.cadence ? speedOf(speed.cadence.avgSpeed) : 0)],
    ['postCalculatedSpeed', (packet) => speedOf(byStepsOf(packet))],
    ['postCalculateDistance', (packet) => distanceOf(byStepsOf(packet) * milesPerMetre, -1)],
    ['cadence', ({ speed }) => speed?.cadence?.cadence ?? 0],
    ...zones(['distanceZone', words], ({ distance }) => distance?.distanceZones, distanceOf),
    ...zones(['speedZone', words], ({ speed }) => speed?.speedZones),
    ['heartrate', ({ heart }) => heart?.bpm],
    ...muscles.map((name): Column => [name, ({ muscle }) => muscle?.[name]]),
    ...muscles.map((name): Column => [`${name}Frequency`, ({ muscle }) => muscle?.frequency?.[`${name}Frequency`]]),
    ...muscles.map(
      (name): Column => [`${name}MedianFrequency`, ({ muscle }) => muscle?.medianFrequency?.[`${name}MedianFrequency`]],
    ),
    ...positionFields.map((name): Column => [name, ({ gps }) => gps?.[name]]),
    ['totalTime', ({ totalTime }) => totalTime],
    ['totalActiveTime', (packet) => (loadOf(packet) > active ? packet.totalTime : 0)],
    ['sessionTag', ({ tag }) => tag?.teamSessionId],
    ['periodTag', ({ tag }) => tag?.tagName],
    ['sessionId', ({ sessionId }) => sessionId],
    ['sessionType', ({ tag }) => tag?.teamSessionType],
    ['timeSource', ({ timeSource }) => timeSource],
    ['batteryLife', ({ batteryLife }) => batteryLife],
    ['gatewayName', ({ gatewayName }) => gatewayName],
  ]);
}

/** What tells how a transmitter works, in the units of the store. */
export const shortTable = (zone: Zone): PacketTable =>
  tableOf([
    ['transmitterId', ({ transmitterId }) => transmitterId],
    ['timestamp', ({ reportTime }) => timeIn(zone)(reportTime)],
    ['avgSpeed', ({ speed }) => speed?.avgSpeed],
    ['distance', ({ distance }) => distance?.totalDistance],
    ['avgAcceleration', (packet) => accelerationOf(packet)?.avgAcceleration],
    ['maxAcceleration', (packet) => accelerationOf(packet)?.maxAcceleration],
    ['avgDeceleration', (packet) => decelerationOf(packet)?.avgDeceleration],
    ['maxDeceleration', (packet) => decelerationOf(packet)?.maxDeceleration],
    ['totalTime', ({ totalTime }) => totalTime],
  ]);

/**
 * Takes the zone first, so that one formatter serves several columns. A missing date stays
 * `undefined` and is not formatted. Like the other constants below, it is set when the module has
 * loaded, so the tables must not be built while it loads.
 */
const timeIn = (tz: Zone) => (dateObj: Date | undefined) =>
  dateObj && TimeUtils.timeStampForCSVExportWithTz({ tz, dateObj });

const accelerationOf = ({ acceleration }: PlayerBiometricsDoc) => acceleration?.positiveAcceleration;
const decelerationOf = ({ acceleration }: PlayerBiometricsDoc) => acceleration?.deceleration;

/**
 * Sets the order of three groups of columns: the readings, their frequencies and their median
 * frequencies. The names are also the keys by which a packet is read.
 */
const muscles: readonly Muscle[] = [
  'leftQuad',
  'rightQuad',
  'leftHamstring',
  'rightHamstring',
  'leftGlute',
  'rightGlute',
];

/**
 * Endings of the column names, matched by position with the zones `one` to `five`: the third
 * column is `accelerationZone3` here and `speedZoneThree` with the words below.
 */
const digits = ['1', '2', '3', '4', '5'] as const;
const words = ['One', 'Two', 'Three', 'Four', 'Five'] as const;

/**
 * Makes five columns, also for packets that have no zones or only some of them: `shown` then gets
 * `undefined`. Without a `shown` the value stays as it is stored; distances hand in their
 * conversion.
 */
const zones = (
  [name, endings]: readonly [string, readonly string[]],
  zonesOf: (packet: PlayerBiometricsDoc) => Partial<Zones> | undefined,
  shown: (value: number | undefined) => unknown = (value) => value,
): Column[] =>
  (['one', 'two', 'three', 'four', 'five'] as const).map((zone, index) => [
    `${name}${endings[index]}`,
    (packet) => shown(zonesOf(packet)?.[zone]),
  ]);

/** Which of the three classes the packet's average is in. */
const classes = (name: string, averageOf: (packet: PlayerBiometricsDoc) => number | undefined): Column[] =>
  Object.entries({ high: strengths.high, med: strengths.medium, low: strengths.low }).map(
    ([label, { from, below }]) => [
      `${label}${name}`,
      (packet) => {
        // A packet without an average is classed as one of 0.
        const average = averageOf(packet) ?? 0;
        // The lower limit belongs to the class and the upper one does not, so a value on the
        // border of two adjoining classes is counted once.
        return average >= from && average < below ? 1 : 0;
      },
    ],
  );
