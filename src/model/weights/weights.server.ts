import { z } from 'zod';
import { countWeightOf } from '../../platform/accounts/guesses.server';
import { date, id, ids, number, optional } from '../../platform/ddp/arguments.server';
import { methods, publications } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { newId } from '../../platform/ids';
import { mean } from '../../platform/statistics';
import { transaction } from '../../platform/store/database.server';
import type { Selector } from '../../platform/store/documents';
import { atLatestNow, daysAfter, daysAgo } from '../../platform/time/spans';
import { administrator, coachOfPlayer, coachOfPlayers, signedIn } from '../people/access.server';
import { players } from '../people/records.server';
import { playerWeights } from './records.server';
import {
  type DatesOfPlayer,
  differenceOf,
  newestFirst,
  notWeighed,
  ofLastDays,
  ofRange,
  type PlayerWeightDoc,
  today,
  type WeighIn,
  type Weights,
  weightsOf,
} from './weights';

interface OfPlayer {
  playerId: string;
}

interface NewWeight extends WeighIn {
  /** When it was taken, if that was earlier: a device without a network sends it later. */
  date?: Date | undefined;
}

interface DayOfPlayers {
  playerIds: string[];
  startDate: Date;
  end?: Date | undefined;
}

interface DailyWeight extends OfPlayer {
  uuid: string;
  dailyWeight: number | null;
  /** The day on the clock of whoever weighs. */
  start?: Date | undefined;
  end?: Date | undefined;
}

/** What players weigh, by day and around practice. */
export const PlayerWeights = {
  /** Returns the new record. A weight after practice makes none: it completes the one from before, if there is one. */
  addPlayerWeight({ date: taken, ...weighIn }: NewWeight): Promise<PlayerWeightDoc | null | undefined> {
    const at = atLatestNow(taken);
    return weighIn.weightType === 'postWeight' ? completeLatest(weighIn, at) : addRecord(weighIn, at);
  },

  /** Returns whether the record is still there. */
  editPlayerWeight: ({ uuid, playerId, ...given }: WeighIn): Promise<boolean> =>
    change({ uuid, playerId }, weightsOf(given)),

  async removePlayerWeight({ uuid }: { uuid: string }): Promise<true> {
    await playerWeights.remove({ uuid });
    return true;
  },

  getPlayerWeights: ({ playerId }: OfPlayer) => playerWeights.find(ofLastDays(playerId, 30), newestFirst),

  findByDateRange: (range: DatesOfPlayer) => playerWeights.find(ofRange(range), newestFirst),

  /** Before and after practice, over the last seven days; `undefined` when the player wasn't weighed. */
  async getWeeklyWeightAverage({ playerId }: OfPlayer) {
    const recent = await playerWeights.find(ofLastDays(playerId, 7));
    if (recent.length === 0) return undefined;
    return {
      preAverageWeight: average(recent.map(({ preWeight }) => preWeight)),
      postAverageWeight: average(recent.map(({ postWeight }) => postWeight)),
    };
  },

  /** Sets the day's weight in the player's record of that day, or in a new one. */
  async updatePlayerDailyWeight(of: DailyWeight): Promise<true> {
    const { uuid, playerId, dailyWeight, start = today().start, end = today().end } = of;
    // A call can arrive when its day is over.
    const time = Math.min(Math.max(Date.now(), start.getTime()), end.getTime() - 1);
    await playerWeights.upsert(
      { playerId, date: { $gte: start, $lt: end } },
      { $set: { dailyWeight }, $setOnInsert: { ...notWeighed, uuid, date: new Date(time) } },
    );
    return true;
  },

  getPlayerWeightsSinceToday: ({
    playerId,
    startDate,
    end = today().end,
  }: OfPlayer & { startDate: Date; end?: Date | undefined }) =>
    playerWeights.findOne({ playerId, date: { $gte: startDate, $lt: end } }),

  /** The same of many players: what each one that was weighed weighs. */
  async getDailyWeightsSinceToday({ playerIds, startDate, end = today().end }: DayOfPlayers) {
    const found = await playerWeights.find({ playerId: { $in: playerIds }, date: { $gte: startDate, $lt: end } });
    // The first one of a player is the one that a new weight of the day changes.
    return [
      ...new Map(found.reverse().map(({ playerId, dailyWeight }) => [playerId, { playerId, dailyWeight }])).values(),
    ];
  },
};

/** A device that sends its record again gets the stored one. */
async function addRecord({ uuid, playerId, ...given }: WeighIn, date: Date): Promise<PlayerWeightDoc | undefined> {
  const weighed = { ...notWeighed, ...weightsOf(given) };
  const { id: recordId } = await playerWeights.upsert(
    { uuid, playerId },
    { $setOnInsert: { ...weighed, difference: differenceOf(weighed), date } },
  );
  return playerWeights.get(recordId);
}

/** The record may be of an earlier practice, when the weight arrives late: a later practice has its own. */
async function completeLatest({ playerId, ...given }: WeighIn, at: Date): Promise<null | undefined> {
  const before = { playerId, date: { $gte: daysAfter(at, -1), $lte: at }, preWeight: { $ne: null } };
  const latest = await playerWeights.findOne(before, newestFirst);
  return latest && (await change({ _id: latest._id }, weightsOf(given))) ? null : undefined;
}

const change = (which: Selector<PlayerWeightDoc>, given: Partial<Weights>): Promise<boolean> =>
  transaction(async () => {
    // This write holds the record, so that the difference is that of what is stored in the end.
    await playerWeights.updateOne(which, { $set: given });
    const record = await playerWeights.findOne(which);
    if (record) await playerWeights.updateOne({ _id: record._id }, { $set: { difference: differenceOf(record) } });
    return record !== undefined;
  });

function average(values: readonly (number | null)[]): number | null {
  const present = values.filter((value) => value !== null);
  return present.length > 0 ? mean(present) : null;
}

/** Fifty records to try things with, one a day back from today. */
async function dummyDatesNWeights(playerId: string): Promise<void> {
  const days = Array.from({ length: 50 }, (_, index) => index);
  await playerWeights.insertMany(
    days.map((back) => {
      const weighed = { preWeight: 180 + (back % 7), postWeight: 177 + (back % 5) };
      return {
        uuid: newId(),
        playerId,
        ...weighed,
        dailyWeight: weighed.postWeight,
        difference: differenceOf(weighed),
        date: daysAgo(back),
      };
    }),
  );
}

/** Players have no sign-in: their phones send the id that they hold. A signed-in caller has to be the player's coach. */
const playerOrCoach = async ({ playerId }: OfPlayer): Promise<boolean> =>
  signedIn() ? coachOfPlayer({ playerId }) : (await players.get(playerId)) !== undefined;

async function mayAdd(of: OfPlayer): Promise<boolean> {
  if (signedIn() && !(await players.get(of.playerId))) throw new Failure(404, "This player doesn't exist any more.");
  return playerOrCoach(of);
}

/** Whoever holds a player's id can add to its records, but not fill the store with them. */
const adding =
  <A extends OfPlayer, R>(add: (given: A) => R) =>
  (given: A): R => {
    if (!signedIn()) countWeightOf(given.playerId);
    return add(given);
  };

async function mayRemove({ uuid }: { uuid: string }): Promise<boolean> {
  const records = await playerWeights.find({ uuid });
  return (await Promise.all(records.map(playerOrCoach))).every(Boolean);
}

const weight = number.positive();
const weighIn = { uuid: id, playerId: id, weight, weightType: z.enum(['preWeight', 'postWeight', 'daily']) };
/** A date, or its text as a route holds it. */
const instant = z.union([
  date,
  z
    .string()
    .max(100)
    .transform((text) => new Date(text))
    .pipe(date),
]);
const range = { playerId: id, startDate: instant, endDate: instant };

export const weightMethods = methods({
  addPlayerWeight: {
    args: { ...weighIn, date: optional(date) },
    may: mayAdd,
    run: adding(PlayerWeights.addPlayerWeight),
    again: true,
  },
  editPlayerWeight: {
    args: weighIn,
    may: playerOrCoach,
    run: PlayerWeights.editPlayerWeight,
    again: 'unless answered',
  },
  removePlayerWeight: { args: { uuid: id }, may: mayRemove, run: PlayerWeights.removePlayerWeight, again: true },
  findByDateRange: { args: range, may: playerOrCoach, run: PlayerWeights.findByDateRange, again: true },
  getWeeklyWeightAverage: {
    args: { playerId: id },
    may: playerOrCoach,
    run: PlayerWeights.getWeeklyWeightAverage,
    again: true,
  },
  updatePlayerDailyWeight: {
    args: {
      uuid: id,
      playerId: id,
      dailyWeight: weight.nullish().transform((value) => value ?? null),
      start: optional(date),
      end: optional(date),
    },
    may: playerOrCoach,
    run: adding(PlayerWeights.updatePlayerDailyWeight),
    again: 'unless answered',
  },
  getPlayerWeightsSinceToday: {
    args: { playerId: id, startDate: instant, end: optional(instant) },
    may: playerOrCoach,
    run: PlayerWeights.getPlayerWeightsSinceToday,
    again: true,
  },
  getDailyWeightsSinceToday: {
    args: { playerIds: ids, startDate: instant, end: optional(instant) },
    may: ({ playerIds }) => coachOfPlayers(playerIds),
    run: PlayerWeights.getDailyWeightsSinceToday,
    unblock: true,
    again: true,
  },
  dummyDatesNWeights: { args: [id], may: administrator, run: dummyDatesNWeights },
});

export const weightPublications = publications({
  getPlayerWeights: {
    args: { playerId: id },
    may: playerOrCoach,
    run: ({ playerId }) => playerWeights.live(ofLastDays(playerId, 30)),
  },
  findByDateRange: { args: range, may: playerOrCoach, run: (asked) => playerWeights.live(ofRange(asked)) },
});
