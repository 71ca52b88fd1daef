import { dayLength } from '../../platform/time/spans';

/**
 * A transmitter's summary of a short interval, mostly a second: how its wearer moved, the heart and the muscles. It is what
 * phones build and upload and what the server keeps. Speeds are in metres per second, distances in miles, jump heights
 * in inches, load in hundredths, times in milliseconds.
 */
export interface StoragePacket {
  speed: {
    avgSpeed: number;
    maxSpeed: number;
    speedZones: Zones;
    /** `avgSpeed` is in centimetres per second. */
    cadence: { avgSpeed: number; maxSpeed: number; cadence: number };
  };
  distance: { totalDistance: number; distanceZones: Zones };
  jumps: { avgJumpHeight: number; maxJumpHeight: number; numJumps: number; jumpZones: Zones };
  acceleration: {
    positiveAcceleration: {
      accelerationZones: Zones;
      maxAcceleration: number;
      avgAcceleration: number;
      numAccelerations: number;
    };
    deceleration: {
      decelerationZones: Zones;
      avgDeceleration: number;
      maxDeceleration: number;
      numDecelerations: number;
    };
  };
  load: { traditionalPlayerLoad: number };
  heart: { bpm: number };
  muscle: Record<Muscle, number> & {
    frequency: Record<`${Muscle}Frequency`, number>;
    medianFrequency: Record<`${Muscle}MedianFrequency`, number>;
  };
  gps: Record<PositionField, Sent>;
  /** When a phone built the packet. */
  processedAt: Date;
  totalTime: number;
  bufferLength: number;
  /** The transmitter's own time, kept also where `reportTime` is mended. */
  dateStamp: Date;
  /** The time that counts. */
  reportTime: Date;
  timeSource: Sent;
  /** -1 where the transmitter didn't tell. */
  batteryLife: number;
  sessionId: Sent;
  gatewayName: string;
  /** Random: it makes a packet that is sent twice one packet. */
  clientId: string;
  transmitterId: string;
}

/** The `totalTime` that a transmitter sends when it has nothing to say. */
export const junkTime = 65_535;

/**
 * Milliseconds. A phone shows a packet at once and brings it to the store a little later, mostly within seconds: what is older
 * is there.
 */
export const storedWithin = 20_000;

/** Before this no packet was measured: the transmitter didn't know the time yet. */
export const firstTime = new Date('2000-01-01T00:00:00Z');

/** Whether its transmitter's clock is wrong: it counts for nobody. Those of a day's difference may only have another zone's time. */
export const isAhead = ({ reportTime }: { reportTime?: Date | undefined }): boolean =>
  reportTime !== undefined && reportTime.getTime() > Date.now() + dayLength;

export const milesPerMetre = 0.00062137;

export interface Zones {
  one: number;
  two: number;
  three: number;
  four: number;
  five: number;
}

/** In the order of the transmitter's channels. */
export const muscles = ['rightQuad', 'leftQuad', 'rightHamstring', 'leftHamstring', 'rightGlute', 'leftGlute'] as const;
export type Muscle = (typeof muscles)[number];

/** A muscle inside the name of a figure, such as "totalLeftQuad". */
export const capitalized = (muscle: Muscle): string => `${muscle.charAt(0).toUpperCase()}${muscle.slice(1)}`;

export const positionFields = [
  'gpsSpeed',
  'gpsDistance',
  'gpsAccuracy',
  'lat',
  'long',
  'gpsAltitude',
  'gpsHorizontalAccuracy',
  'gpsNumSat',
  'gpsLock',
] as const;
export type PositionField = (typeof positionFields)[number];

/** What the transmitter says and nobody interprets. */
export type Sent = number | string | boolean | undefined;

/** The session, and the drill in it, in which a packet was measured. */
interface PacketTag {
  teamSessionId: string;
  teamSessionType?: string;
  tagId?: string;
  tagName?: string;
  tagSequence?: number;
  tagNotes?: string;
}

/** Packets of old phones and other gateways lack whole groups. */
type Partially<T> = { [K in keyof T]?: T[K] extends Date | Sent ? T[K] : Partially<T[K]> };

/** A packet as the server keeps it. `_id` is its `clientId`. */
export interface PlayerBiometricsDoc extends Partially<Omit<StoragePacket, 'clientId'>> {
  _id: string;
  clientId: string;
  storedAt: Date;
  /** Who wore the transmitter, when that is known. */
  playerId?: string;
  /**
   * Of a packet that is nobody's: the user whose phone sent it, or the organisation whose gateway did. Only their teams may
   * believe it. Where it is empty, several clubs said that they have the transmitter: nobody may as long as they do.
   */
  senderId?: string;
  /** The team whose session it belongs to. */
  teamId?: string;
  tag?: PacketTag;
  /** Leaves it out of the days with load outside sessions. */
  hideData?: boolean;
}
