import type { Muscle } from '../packets/packet';
import { listedNameOf } from '../people/roster';

/**
 * What the packets of a session add up to: for the team, a drill, a player, or a player in a drill. Distances are in miles,
 * times in milliseconds, speeds in metres per second, and loads as people know them unless it says otherwise.
 */

/** Sums that every summary has. */
interface Sums {
  totalDistance: number;
  totalTime: number;
  /** Of the packets whose load reaches the team's threshold. */
  totalActiveTime: number;
  /** Without standing still. */
  averageSpeed: number | null;
  positiveAccelerationZoneFour: number;
  positiveAccelerationZoneFive: number;
  decelerationZoneFour: number;
  decelerationZoneFive: number;
  countJumps: number;
  traditionalPlayerLoad: number;
}

/** Packets by how hard they speed up or slow down. */
type MovementClasses = Record<`${'high' | 'medium' | 'low'}${'Accelerations' | 'Decelerations'}`, number>;

interface Extremes {
  explosiveMovements: number;
  highSpeedDistance: number;
  maxSpeed: number | null;
  maxAverageSpeed: number | null;
}

type Zone = 1 | 2 | 3;
type MuscleFigures = Record<`total${Capitalize<Muscle>}`, number> &
  Record<`avg${Capitalize<Muscle>}`, number | null> &
  /** Seconds by the muscle's frequency. */
  Record<`${Muscle}FrequencyZone${Zone}`, number>;

/** A session as a whole. */
export interface SessionSummaryRecord {
  avgLoad: number;
  /** In hundredths. */
  totalLoad: number;
  avgDistance: number;
  avgHighSpeedDistance: number;
  /** Transmitters with packets of the session. */
  numPlayers: number;
  /** In answers only: the players with packets, also those whom the caller doesn't see. One can wear two transmitters. */
  playerCount?: number;
  avgNumJumps: number;
  avgExplosiveMovements: number;
  totalActiveTime: number;
  totalTime: number;
  avgActiveTime: number;
  totalDistance: number;
  avgSpeed: number | null;
  totalJumps: number;
  totalExplosiveMovements: number;
  totalActiveLoad: number;
  avgActiveLoad: number;
  loadPerMinute?: number;
  /** Spelled as it is stored. */
  avgInteralLoad?: number;
  avgInteralLoadPerMinute?: number;
}

/** One run of a drill. `null` stands for the time outside drills. */
export interface SessionSummaryByTagRecord extends Sums, Extremes, MuscleFigures {
  _id: { tagName: string | null };
  internalLoad: number;
  /** In answers only, as that of the session. */
  playerCount?: number;
}

/** Names are there when anybody has known them: a player who leaves keeps them in old sessions. */
export interface OfPlayer {
  playerFirstName?: string;
  playerLastName?: string;
}

/** Who was removed before anybody asked for the figures has no name any more. */
export const playerNameOf = ({ playerFirstName, playerLastName }: OfPlayer, called = listedNameOf): string =>
  called({ firstName: playerFirstName, lastName: playerLastName }) || 'Removed player';

/** Here standing still counts for `averageSpeed`. */
export interface SessionSummaryByTagByPlayerRecord extends Sums, Extremes, MovementClasses, OfPlayer {
  _id: { tagName: string | null; playerId: string };
}

export interface SessionSummaryByPlayerRecord
  extends Sums,
    Extremes,
    MovementClasses,
    MuscleFigures,
    Record<`avg${Capitalize<Muscle>}Frequency`, number | null>,
    OfPlayer {
  _id: { playerId: string };
  playerId: string;
  loadPerMinute: number;
  loadPerActiveMinute: number;
  internalLoad: number;
}

/** What a player of the team does on a usual day: the mean of the 30 days before a session. */
export interface SessionNormRecord {
  _id: null;
  avgLoad: number | null;
  avgDistance: number | null;
  avgInternalLoad: number | null;
  avgHighSpeedDistance: number | null;
  avgExplosiveMovements: number | null;
}

/** How far a session was from the norm, in whole per cent. From a norm of 0 it is infinitely far. */
export interface NormalPercents {
  distance: number;
  load: number;
  explosiveMovements: number;
}

/** A drill while the session runs. Without id and sequence it is the time outside drills. */
export interface TagBiometricDataRecord extends Sums, MovementClasses {
  _id: string | null;
  sequence: number | null;
  playerIds: string[];
  highExplosiveMovements: number;
  mediumExplosiveMovements: number;
  lowExplosiveMovements: number;
}

/** A whole session, with loads in hundredths. */
export interface SessionTotalsRecord extends Sums {
  totalActiveLoad: number;
  explosiveMovements: number;
  highSpeedDistance: number;
}
