import { mean, rounded, sum } from '../../../platform/statistics';

/** What a phone makes of the speeds that an older module says in two seconds. */
export interface SpeedPacket {
  speed: { avgSpeed: number; maxSpeed: number; speedZones: SpeedZones };
  distance: { totalDistance: number; distanceZones: SpeedZones };
  jumps: Record<string, never>;
  processedAt: Date;
  totalTime: number;
  bufferLength: number;
}

type SpeedZones = Record<(typeof zones)[number]['name'], number>;

/** Up to which share of the highest speed each of them reaches. */
const zones = [
  { name: 'one', to: 0.4 },
  { name: 'two', to: 0.6 },
  { name: 'three', to: 0.8 },
  { name: 'four', to: Number.POSITIVE_INFINITY },
] as const;

/** Milliseconds for which each speed stands. */
const sampleTime = 50;
/** In that time, at a speed per hour. */
const distanceAt = (speed: number) => (speed * (sampleTime / 1000)) / 3600;

/** The time and the distance in each zone. */
export function processSpeedZones(speeds: readonly number[], maxSpeed: number) {
  const inZones = (figure: (speed: number) => number): SpeedZones => {
    const sums: SpeedZones = { one: 0, two: 0, three: 0, four: 0 };
    for (const speed of speeds) {
      const { name } = zones.find(({ to }) => speed / maxSpeed <= to) ?? zones[3];
      sums[name] += figure(speed);
    }
    return sums;
  };
  return { speedZones: inZones(() => sampleTime), distanceZones: inZones(distanceAt) };
}

/** `highest` is the highest speed before these. */
export function packetOfSpeeds(speeds: readonly number[], highest: number, processedAt = new Date()): SpeedPacket {
  const maxSpeed = Math.max(highest, ...speeds);
  const { speedZones, distanceZones } = processSpeedZones(speeds, maxSpeed);
  return {
    speed: { avgSpeed: rounded(mean(speeds), 2) || 0, maxSpeed, speedZones },
    distance: { totalDistance: sum(speeds.map(distanceAt)), distanceZones },
    jumps: {},
    processedAt,
    totalTime: sampleTime * speeds.length,
    bufferLength: speeds.length,
  };
}
