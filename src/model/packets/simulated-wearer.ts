import { Dice } from '../../platform/dice';
import { newId } from '../../platform/ids';
import { partsOf } from '../../platform/parts';
import { sum } from '../../platform/statistics';
import type { StoragePacket } from './packet';
import { type FlatTransmitterPacketRecord, TransmitterData } from './transmitter-data';

/** A part of a training. */
export interface SimulatedDrill {
  from: Date;
  to: Date;
  /** From 0, standing about, to 1, a game. */
  effort: number;
  /** Jumps a minute. */
  jumps?: number;
}

/** What a player did in a second, in the transmitter's units. */
interface Second {
  at: number;
  speed: number;
  /** Of the speed; below 0 the player slows down. */
  change: number;
  /** Its height, 0 for none. */
  jump: number;
  load: number;
  heart: number;
  muscles: number;
}

/**
 * A player who wears a transmitter, for demonstrations, tests and measurements: it jogs and sprints, jumps, gets out of
 * breath and tires as people do. Two with the same seed move alike. Packets are made of it as phones make them.
 */
export class SimulatedWearer {
  private readonly dice: Dice;
  private readonly data = new TransmitterData();
  private readonly topSpeed: number;
  /** How much stronger the right leg is. */
  private readonly lean: number;

  private speed = 0;
  private heart = 75;
  /** An hour's game brings it to about 1. */
  private tired = 0;
  private pace = 0;
  /** Seconds of it that are left. */
  private sprint = 0;
  private lastMoved = 0;

  constructor(
    readonly transmitterId: string,
    seed: number,
  ) {
    this.dice = new Dice(seed);
    this.topSpeed = 680 + 80 * this.dice.spread();
    this.lean = 1 + 0.1 * this.dice.spread();
  }

  /** One packet a second. */
  packets(drill: SimulatedDrill): StoragePacket[] {
    return this.readings(drill).map((reading) => this.data.formatPacketFromFlatSchema(reading));
  }

  /** The same as the transmitter itself says it. */
  readings(drill: SimulatedDrill): FlatTransmitterPacketRecord[] {
    return this.seconds(drill).map((second) => this.readingOf([second]));
  }

  /**
   * The same drill in a thirtieth of the packets, for the weeks behind a demonstration: a minute of quiet seconds is one.
   * What it all adds up to stays, the numbers of hard movements and the active time included.
   */
  fewPackets(drill: SimulatedDrill): StoragePacket[] {
    const seconds = this.seconds(drill);
    const isHard = ({ speed, change }: Second) => speed >= 480 || Math.abs(change) >= 150;
    const hard = seconds.filter(isHard).map((second) => [second]);
    const quiet = seconds.filter((second) => !isHard(second));
    const active = inMinutes(quiet.filter(({ load }) => load > 3));
    const resting = inMinutes(quiet.filter(({ load }) => load <= 3));
    // So many seconds of rest would seem active together, so what little load they have goes to the others.
    const left = sum(resting.flat().map(({ load }) => load));
    const [first] = [...active, ...hard, ...resting];
    return [...active, ...hard, ...resting].map((part) => {
      const own = resting.includes(part) ? 0 : sum(part.map(({ load }) => load));
      return this.data.formatPacketFromFlatSchema(this.readingOf(part, own + (part === first ? left : 0)));
    });
  }

  private seconds(drill: SimulatedDrill): Second[] {
    if (drill.from.getTime() - this.lastMoved > 3_600_000) this.rest();
    this.lastMoved = drill.to.getTime();
    const length = Math.ceil((drill.to.getTime() - drill.from.getTime()) / 1000);
    return Array.from({ length }, (_, index) => this.move(drill.from.getTime() + index * 1000, drill));
  }

  private rest(): void {
    this.speed = 0;
    this.pace = 0;
    this.heart = 75;
    this.tired = 0;
  }

  private move(at: number, { effort, jumps = 0 }: SimulatedDrill): Second {
    const { dice } = this;
    if (this.sprint > 0) this.sprint--;
    else if (dice.next() < effort * effort * 0.006) this.sprint = 3 + Math.floor(dice.next() * 3);
    else if (dice.next() < 0.1) this.pace = effort * 450 * dice.next();

    const isCutting = dice.next() < effort * 0.015;
    const quickest = this.sprint > 0 || isCutting || this.speed > 450 ? 190 + 260 * dice.next() : 120 * dice.next();
    const wanted = this.sprint > 0 ? this.topSpeed : isCutting ? this.speed * dice.next() : this.pace;
    const change = Math.round(Math.min(quickest, Math.max(-quickest, wanted - this.speed)));
    this.speed = Math.max(0, this.speed + change);

    const jump = dice.next() < jumps / 60 ? Math.round(380 + 130 * dice.spread()) : 0;
    const work = this.speed / 100 + Math.abs(change) / 120 + (jump && 6);
    this.heart += (75 + Math.min(115, 24 * work + 20 * this.tired) - this.heart) / 25;
    this.tired += work / 12_000;
    return {
      at,
      speed: this.speed,
      change,
      jump,
      load: Math.round(1.8 * work * (0.8 + 0.4 * dice.next())),
      heart: this.heart,
      muscles: (2 + 4 * work) * (1 + 0.4 * this.tired) * (0.8 + 0.4 * dice.next()),
    };
  }

  private readingOf(
    seconds: readonly Second[],
    load = sum(seconds.map((second) => second.load)),
  ): FlatTransmitterPacketRecord {
    const mean = (of: (second: Second) => number) => sum(seconds.map(of)) / seconds.length;
    const meanOf = (values: readonly number[]) => (values.length > 0 ? Math.round(sum(values) / values.length) : 0);
    const jumps = seconds.flatMap(({ jump }) => jump || []);
    const gains = seconds.flatMap(({ change }) => (change > 0 ? change : []));
    const losses = seconds.flatMap(({ change }) => (change < 0 ? -change : []));
    const speeds = seconds.map(({ speed }) => speed);
    const at = seconds[0]?.at ?? 0;
    const speed = Math.round(mean((second) => second.speed));
    const cadence = speed < 60 ? 0 : Math.round(Math.min(210, 90 + speed / 6));
    // Internal load grows with the squares.
    const muscles = Math.sqrt(sum(seconds.map(({ muscles }) => muscles ** 2)));
    const [right, left] = [muscles * this.lean, muscles / this.lean];
    const frequency = () => Math.round(140 - 25 * this.tired + 45 * this.dice.spread());

    return {
      transmitterId: this.transmitterId,
      clientId: newId(),
      gatewayName: 'Simulation',
      batteryLife: Math.max(5, Math.round(95 - 20 * this.tired)),
      epochSeconds: Math.floor(at / 1000),
      milliseconds: at % 1000,
      packetDuration: seconds.length * 1000,
      avgSpeed: speed,
      maxSpeed: Math.max(...speeds),
      cadence,
      cadenceBasedSpeed: speed,
      ...speedZones(speeds),
      ...distanceZones(speeds),
      ...jumpZones(jumps),
      avgJump: meanOf(jumps),
      maxJump: Math.max(0, ...jumps),
      ...accelerationZones(gains),
      avgAcceleration: meanOf(gains),
      maxAcceleration: Math.max(0, ...gains),
      ...decelerationZones(losses),
      avgDeceleration: meanOf(losses),
      maxDeceleration: -Math.max(0, ...losses),
      traditionalPlayerLoad: load,
      heartRate: Math.round(mean(({ heart }) => heart)),
      emgLoad1: Math.round(right),
      emgLoad2: Math.round(left),
      emgLoad3: Math.round(0.8 * right),
      emgLoad4: Math.round(0.8 * left),
      emgLoad5: Math.round(0.7 * right),
      emgLoad6: Math.round(0.7 * left),
      emgMeanFrequency1: frequency(),
      emgMeanFrequency2: frequency(),
      emgMeanFrequency3: frequency(),
      emgMeanFrequency4: frequency(),
      emgMeanFrequency5: frequency(),
      emgMeanFrequency6: frequency(),
      emgMedianFrequency1: frequency(),
      emgMedianFrequency2: frequency(),
      emgMedianFrequency3: frequency(),
      emgMedianFrequency4: frequency(),
      emgMedianFrequency5: frequency(),
      emgMedianFrequency6: frequency(),
      gpsSpeed: undefined,
      gpsDistance: undefined,
      gpsAccuracy: undefined,
      lat: undefined,
      long: undefined,
      gpsAltitude: undefined,
      gpsHorizontalAccuracy: undefined,
      gpsNumSat: undefined,
      gpsLock: undefined,
      timeSource: 0,
      sessionId: undefined,
    };
  }
}

const inMinutes = (seconds: readonly Second[]): Second[][] => [...partsOf(seconds, 60)];

type Zoned<Name extends string> = Record<`${Name}${1 | 2 | 3 | 4 | 5}`, number>;

/** Adds what each value counts for to its zone. Four limits divide five zones. */
function zonesOf<Name extends string>(name: Name, limits: readonly number[], weight = (_value: number) => 1) {
  const fields = ([1, 2, 3, 4, 5] as const).map((zone): keyof Zoned<Name> => `${name}${zone}`);
  const none = Object.fromEntries(fields.map((field) => [field, 0])) as Zoned<Name>;
  return (values: readonly number[]): Zoned<Name> => {
    const zones = { ...none };
    for (const value of values) {
      const field = fields[limits.filter((limit) => value >= limit).length];
      if (field) zones[field] += weight(value);
    }
    return zones;
  };
}

const speedZones = zonesOf('speedZone', [200, 400, 550, 700], () => 1000);
const distanceZones = zonesOf('distanceZone', [200, 400, 550, 700], (speed) => speed / 100);
const jumpZones = zonesOf('jumpZone', [250, 350, 450, 550]);
const accelerationZones = zonesOf('accelerationZone', [100, 150, 250, 350]);
const decelerationZones = zonesOf('decelerationZone', [100, 150, 250, 350]);
