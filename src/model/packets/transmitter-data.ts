/*
 * Turns one flat, decoded read into the nested packet that is stored, converting speeds, distances
 * and jump heights on the way. The numbered zone and channel fields are gathered into groups, and
 * the totals of distance, jumps, accelerations and decelerations are summed from their zones, as
 * the read has no field for them. Nothing is validated: a missing number passes through as
 * undefined, or becomes NaN where it is calculated with.
 */
import {
  type Muscle,
  milesPerMetre,
  muscles,
  type PositionField,
  positionFields,
  type Sent,
  type StoragePacket,
  type Zones,
} from './packet';

/**
 * Channels count from 1 but the list of muscles from 0, so the muscle at index 5 gets channel 6.
 * The order of that list therefore decides whose load a number is.
 */
type Channel = 1 | 2 | 3 | 4 | 5 | 6;
type ZoneNumber = 1 | 2 | 3 | 4 | 5;
type ZoneField = 'speedZone' | 'distanceZone' | 'jumpZone' | 'accelerationZone' | 'decelerationZone';
type ChannelField = 'emgLoad' | 'emgMeanFrequency' | 'emgMedianFrequency';

type MeasuredField =
  | `${ZoneField}${ZoneNumber}`
  | `${ChannelField}${Channel}`
  | 'epochSeconds'
  | 'milliseconds'
  | 'avgSpeed'
  | 'maxSpeed'
  | 'cadence'
  | 'cadenceBasedSpeed'
  | 'avgJump'
  | 'maxJump'
  | 'avgAcceleration'
  | 'maxAcceleration'
  | 'avgDeceleration'
  | 'maxDeceleration'
  | 'traditionalPlayerLoad'
  | 'heartRate'
  | 'packetDuration';

/** What a phone decodes from one read of a transmitter, in the transmitter's own units: centimetres, metres, millimetres. */
export type FlatTransmitterPacketRecord = Record<MeasuredField, number> &
  Record<PositionField | 'timeSource' | 'sessionId', Sent> & {
    gatewayName?: string;
    transmitterId: string;
    clientId: string;
    /**
     * Missing and 0 both end up as -1 in the packet, so a stored -1 means that no charge is known.
     */
    batteryLife?: number;
  };

const millimetresPerInch = 25.4;

/**
 * Keeps no state between calls, so one instance can format the packets of any number of
 * transmitters.
 */
export class TransmitterData {
  formatPacketFromFlatSchema(flat: FlatTransmitterPacketRecord): StoragePacket {
    // The field name is put together from prefix and digit, so 'jumpZone' reads jumpZone1 to
    // jumpZone5.
    const zones = (field: ZoneField): Zones => ({
      one: flat[`${field}1`],
      two: flat[`${field}2`],
      three: flat[`${field}3`],
      four: flat[`${field}4`],
      five: flat[`${field}5`],
    });
    // These four are held in variables because each is used twice, as zones and for a total. The
    // speed zones have no total and are read in place.
    const [metres, jumpZones] = [zones('distanceZone'), zones('jumpZone')];
    const [accelerationZones, decelerationZones] = [zones('accelerationZone'), zones('decelerationZone')];
    // Seconds and milliseconds make one time: 1,772,704,800 s and 250 ms give 1,772,704,800,250.
    // dateStamp and reportTime share this Date object, so changing one in place would change the
    // other.
    const measuredAt = new Date(Math.trunc(flat.epochSeconds * 1000 + flat.milliseconds));

    // Only some numbers change their unit: an avgSpeed of 350 becomes 3.5, while cadenceBasedSpeed
    // stays 350 and accelerations keep their scale and sign.
    return {
      speed: {
        avgSpeed: flat.avgSpeed / 100,
        maxSpeed: flat.maxSpeed / 100,
        speedZones: zones('speedZone'),
        cadence: { avgSpeed: flat.cadenceBasedSpeed, maxSpeed: 0, cadence: flat.cadence },
      },
      distance: {
        totalDistance: milesPerMetre * sumOf(metres),
        distanceZones: {
          one: milesPerMetre * metres.one,
          two: milesPerMetre * metres.two,
          three: milesPerMetre * metres.three,
          four: milesPerMetre * metres.four,
          five: milesPerMetre * metres.five,
        },
      },
      jumps: {
        avgJumpHeight: flat.avgJump / millimetresPerInch,
        maxJumpHeight: flat.maxJump / millimetresPerInch,
        numJumps: sumOf(jumpZones),
        jumpZones,
      },
      acceleration: {
        positiveAcceleration: {
          accelerationZones,
          maxAcceleration: flat.maxAcceleration,
          avgAcceleration: flat.avgAcceleration,
          numAccelerations: sumOf(accelerationZones),
        },
        deceleration: {
          decelerationZones,
          avgDeceleration: flat.avgDeceleration,
          maxDeceleration: flat.maxDeceleration,
          numDecelerations: sumOf(decelerationZones),
        },
      },
      load: { traditionalPlayerLoad: flat.traditionalPlayerLoad },
      heart: { bpm: flat.heartRate },
      muscle: {
        ...channels(flat, 'emgLoad', ''),
        frequency: channels(flat, 'emgMeanFrequency', 'Frequency'),
        medianFrequency: channels(flat, 'emgMedianFrequency', 'MedianFrequency'),
      },
      gps: Object.fromEntries(positionFields.map((field) => [field, flat[field]])) as StoragePacket['gps'],
      processedAt: new Date(),
      totalTime: flat.packetDuration,
      bufferLength: 0,
      dateStamp: measuredAt,
      reportTime: measuredAt,
      timeSource: flat.timeSource,
      batteryLife: flat.batteryLife || -1,
      sessionId: flat.sessionId,
      gatewayName: flat.gatewayName || 'unknown',
      clientId: flat.clientId,
      transmitterId: flat.transmitterId,
    };
  }
}

/**
 * One undefined zone makes the whole sum NaN, so all five must be present, with 0 for an empty
 * one.
 */
const sumOf = ({ one, two, three, four, five }: Zones): number => one + two + three + four + five;

/** A value of each of the six channels, under the name of its muscle. */
const channels = <Ending extends string>(flat: FlatTransmitterPacketRecord, field: ChannelField, ending: Ending) =>
  Object.fromEntries(
    muscles.map((muscle, index) => [`${muscle}${ending}`, flat[`${field}${(index + 1) as Channel}`]]),
  ) as Record<`${Muscle}${Ending}`, number>;
