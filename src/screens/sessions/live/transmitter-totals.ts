import { precisionRound } from '../../../model/biometrics/team-units';
import { type Muscle, muscles } from '../../../model/packets/packet';
import type { LivePacket } from '../../../model/sensors/packet-feed.client';

/** What decides how a packet counts. */
export interface CountingRules {
  /** With more load than this, as it is stored, its time counts as active. */
  activeTimePlayerLoad: number;
  /** From this change of speed on it holds a low movement. */
  lowMovement: number;
}

/** What the server has summed of the packets that it keeps. Muscles aren't in it. */
export type RecordedTotals = Pick<
  LiveTransmitterTotalsRecord,
  | 'totalActiveTime'
  | 'totalDistance'
  | 'distanceSpeed345'
  | 'traditionalPlayerLoad'
  | 'numJumps'
  | 'maxSpeed'
  | 'numHighMovement'
  | 'numMediumMovement'
  | 'numLowMovement'
>;

const muscleFields = {
  rightQuad: ['rightQuadLoad', 'lastRightQuad'],
  leftQuad: ['leftQuadLoad', 'lastLeftQuad'],
  rightHamstring: ['rightHamstringLoad', 'lastRightHamstring'],
  leftHamstring: ['leftHamstringLoad', 'lastLeftHamstring'],
  rightGlute: ['rightGluteLoad', 'lastRightGlute'],
  leftGlute: ['leftGluteLoad', 'lastLeftGlute'],
} as const satisfies Record<Muscle, readonly [sum: string, last: string]>;

/** As many as the chart of all muscles shows. */
const muscleMeansKept = 30;

/**
 * What one transmitter has measured so far. It changes in place with each packet; `revision` tells that it has. Distances
 * are in miles, speeds in metres per second, times in milliseconds, loads as they are shown.
 */
export class LiveTransmitterTotalsRecord {
  revision = 0;
  playerName: string | undefined;
  playerId: string | undefined;
  /** Absent until it sends while somebody watches. */
  lastUpdate: Date | undefined;

  totalActiveTime = 0;
  totalDistance = 0;
  distanceSpeed345 = 0;
  traditionalPlayerLoad = 0;
  numJumps = 0;
  maxSpeed = 0;
  numHighMovement = 0;
  numMediumMovement = 0;
  numLowMovement = 0;
  /** Inches, the newest first. */
  prevJumps: readonly number[] = [];

  leftQuadLoad = 0;
  rightQuadLoad = 0;
  leftHamstringLoad = 0;
  rightHamstringLoad = 0;
  leftGluteLoad = 0;
  rightGluteLoad = 0;
  lastLeftQuad: number | undefined;
  lastRightQuad: number | undefined;
  lastLeftHamstring: number | undefined;
  lastRightHamstring: number | undefined;
  lastLeftGlute: number | undefined;
  lastRightGlute: number | undefined;
  /** The mean of all muscles in each of the last packets. */
  avgMuscleArray: readonly number[] = [];

  constructor(readonly transmitterId: string) {}

  get totalNumberExplosiveMovements(): number {
    return this.numHighMovement + this.numMediumMovement + this.numLowMovement;
  }

  get highMovePercent(): number {
    return percent(this.numHighMovement, this.totalNumberExplosiveMovements);
  }

  get mediumMovePercent(): number {
    return percent(this.numMediumMovement, this.totalNumberExplosiveMovements);
  }

  get lowMovePercent(): number {
    return percent(this.numLowMovement, this.totalNumberExplosiveMovements);
  }

  get percentQuad(): number | undefined {
    return this.shareOf(this.leftQuadLoad, this.rightQuadLoad);
  }

  get percentHamstring(): number | undefined {
    return this.shareOf(this.leftHamstringLoad, this.rightHamstringLoad);
  }

  get percentGlute(): number | undefined {
    return this.shareOf(this.leftGluteLoad, this.rightGluteLoad);
  }

  get percentLeftMuscle(): number | undefined {
    return this.shareOf(this.leftQuadLoad, this.leftHamstringLoad, this.leftGluteLoad);
  }

  get percentRightMuscle(): number | undefined {
    return this.shareOf(this.rightQuadLoad, this.rightHamstringLoad, this.rightGluteLoad);
  }

  /** Returns what the packet adds to the figures that the server has, too. */
  add(packet: LivePacket, rules: CountingRules): RecordedTotals {
    const { jumps, muscle, dateStamp } = packet;
    const counted = countedOf(packet, rules);
    this.count(counted);
    this.lastUpdate = dateStamp;
    if (muscle) this.addMuscles(muscle);
    const height = jumps?.avgJumpHeight ?? 0;
    if (height > 0) this.prevJumps = [precisionRound(height, 1), ...this.prevJumps].slice(0, 3);
    this.revision++;
    return counted;
  }

  /** Takes over what the server has summed, and adds the packets that it hadn't counted yet. */
  goOnFrom(recorded: RecordedTotals, uncounted: readonly RecordedTotals[]): void {
    for (const name of summedNames) this[name] = recorded[name];
    // The server knows the highest mean of a packet, not the highest speed in it.
    this.maxSpeed = Math.max(this.maxSpeed, recorded.maxSpeed);
    for (const counted of uncounted) this.count(counted);
    this.revision++;
  }

  wornBy(playerName: string | undefined, playerId: string | undefined): void {
    this.playerName = playerName;
    this.playerId = playerId;
    this.revision++;
  }

  private count(counted: RecordedTotals): void {
    for (const name of summedNames) this[name] += counted[name];
    this.maxSpeed = Math.max(this.maxSpeed, counted.maxSpeed);
  }

  private addMuscles(readings: Partial<Record<Muscle, number>>): void {
    let all = 0;
    for (const muscle of muscles) {
      const [sum, last] = muscleFields[muscle];
      const reading = readings[muscle] ?? 0;
      this[sum] += reading;
      this[last] = reading;
      all += reading;
    }
    this.avgMuscleArray = [...this.avgMuscleArray, all / muscles.length].slice(-muscleMeansKept);
  }

  /** None until the muscles have been heard of. */
  private shareOf(...loads: readonly number[]): number | undefined {
    if (this.avgMuscleArray.length === 0) return undefined;
    return percent(sumOf(loads), sumOf(muscles.map((muscle) => this[muscleFields[muscle][0]])));
  }
}

const summedNames = [
  'totalActiveTime',
  'totalDistance',
  'distanceSpeed345',
  'traditionalPlayerLoad',
  'numJumps',
  'numHighMovement',
  'numMediumMovement',
  'numLowMovement',
] as const satisfies readonly (keyof RecordedTotals)[];

function countedOf(packet: LivePacket, { activeTimePlayerLoad, lowMovement }: CountingRules): RecordedTotals {
  const { load, distance, jumps, speed, acceleration, totalTime = 0 } = packet;
  const { traditionalPlayerLoad = 0 } = load ?? {};
  const { three = 0, four = 0, five = 0 } = distance?.distanceZones ?? {};
  /** By how much the player speeds up and slows down. */
  const changes = [acceleration?.positiveAcceleration?.avgAcceleration, acceleration?.deceleration?.avgDeceleration];
  const movements = (holds: (change: number) => boolean) => changes.filter((change = 0) => holds(change)).length;
  return {
    totalActiveTime: traditionalPlayerLoad > activeTimePlayerLoad ? totalTime : 0,
    totalDistance: distance?.totalDistance ?? 0,
    distanceSpeed345: five + four + three,
    traditionalPlayerLoad: traditionalPlayerLoad / 100,
    numJumps: jumps?.numJumps ?? 0,
    maxSpeed: speed?.maxSpeed ?? 0,
    numHighMovement: movements((change) => change > 350),
    numMediumMovement: movements((change) => change > 250 && change <= 350),
    numLowMovement: movements((change) => change >= lowMovement && change <= 250),
  };
}

const sumOf = (values: readonly number[]): number => values.reduce((sum, value) => sum + value, 0);

/** Whole per cent; 0 of nothing. */
const percent = (part: number, whole: number): number => (whole > 0 ? Math.round((100 * part) / whole) : 0);
