import { rounded } from '../../platform/statistics';
import type { Doc, Selector } from '../../platform/store/documents';
import { daysAgo } from '../../platform/time/spans';

/** One weigh-in record of a player, before and after practice or once a day. Pounds. */
export interface PlayerWeightDoc extends Doc {
  /** Made by the device that adds the record; edits name the record by it. */
  uuid: string;
  playerId: string;
  preWeight: number | null;
  /** The latest weight of the record, whatever its kind. Empty when a coach has cleared it. */
  dailyWeight: number | null;
  postWeight: number | null;
  /** What the player lost in practice; without a weight after it, the one before. */
  difference: number | null;
  date: Date;
}

export type WeightType = 'preWeight' | 'postWeight' | 'daily';

/** A weight as somebody takes it. */
export interface WeighIn {
  uuid: string;
  playerId: string;
  weight: number;
  weightType: WeightType;
}

export type Weights = Pick<PlayerWeightDoc, 'preWeight' | 'dailyWeight' | 'postWeight'>;

/** Every weigh-in also counts as the day's. */
export const weightsOf = ({ weightType, weight }: Pick<WeighIn, 'weightType' | 'weight'>): Partial<Weights> => ({
  dailyWeight: weight,
  ...(weightType !== 'daily' && { [weightType]: weight }),
});

export const differenceOf = ({ preWeight, postWeight }: Pick<Weights, 'preWeight' | 'postWeight'>): number | null =>
  preWeight === null ? null : rounded(preWeight - (postWeight ?? 0), 2);

export const notWeighed = { preWeight: null, dailyWeight: null, postWeight: null, difference: null };

export interface DatesOfPlayer {
  playerId: string;
  /** Dates, or texts that a route holds. */
  startDate: Date | string;
  endDate: Date | string;
}

export const newestFirst = { sort: { date: -1 } } as const;

/** The player's records of the last days. */
export const ofLastDays = (playerId: string, days: number): Selector<PlayerWeightDoc> => ({
  playerId,
  date: { $gte: daysAgo(days) },
});

/** The player's records of a range, both ends included. */
export const ofRange = ({ playerId, startDate, endDate }: DatesOfPlayer): Selector<PlayerWeightDoc> => ({
  playerId,
  date: { $gte: new Date(startDate), $lte: new Date(endDate) },
});

/** The current day on this side's clock. */
export function today(): { start: Date; end: Date } {
  const now = new Date();
  return { start: new Date(now.setHours(0, 0, 0, 0)), end: new Date(now.setHours(23, 59, 59, 999)) };
}
