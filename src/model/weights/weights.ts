import type { Doc } from '../../platform/store/documents';

/** One weigh-in record of a player, before and after practice or once a day. Pounds. */
export interface PlayerWeightDoc extends Doc {
  /** Made by the device that adds the record; edits name the record by it. */
  uuid: string;
  playerId: string;
  preWeight: number | null;
  dailyWeight: number;
  postWeight: number | null;
  difference: number | null;
  date: Date;
}
