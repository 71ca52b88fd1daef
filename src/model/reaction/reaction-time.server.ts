/*
 * Keeps the reaction tests issued to players and offers them to clients as methods and one live
 * publication. A coach adds a test as an open record; later the phone sends the result with the
 * test's id, and the record is marked as completed. Each entry names in `may` who can use it, and
 * where only a test's id is given, the record is read to find whose test it is. The lists come
 * from the same function as the client's, here over the store.
 */
import { toCsv } from '../../platform/csv';
import { date, flag, id, number, optional } from '../../platform/ddp/arguments.server';
import { methods, publications } from '../../platform/ddp/contract.server';
import { writeExport } from '../../platform/export-files.server';
import { log } from '../../platform/log.server';
import { atLatestNow } from '../../platform/time/spans';
import { toText } from '../../platform/values';
import { coachOfPlayer, isCaller, phoneOrCoach } from '../people/access.server';
import { reactionTimeLists, recentTests } from './reaction';
import { reactionTimes } from './records.server';

interface NewTest {
  playerId: string;
  coachId: string;
  completeByDate: Date;
}

interface Result {
  id: string;
  averageMs: number;
  betterThanLastAverageMs?: boolean | undefined;
  /** When the game ended, if that was earlier: a phone without a network sends it later. */
  recordedDate?: Date | undefined;
}

/** The tests that players get, each with its due time and, once the game is over, its result. */
export const ReactionTime = {
  add({ playerId, coachId, completeByDate }: NewTest): Promise<string> {
    log.info(`Adding new reaction time ${toText({ playerId, coachId, completeByDate })}`);
    // The result fields are filled from the start, so 0 ms is no result until `completed` is true.
    return reactionTimes.insert({
      playerId,
      coachId,
      completeByDate,
      created: new Date(),
      completed: false,
      recordedDate: null,
      averageMs: 0,
      betterThanLastAverageMs: false,
    });
  },

  async remove({ id: testId }: { id: string }): Promise<void> {
    await reactionTimes.remove({ _id: testId });
  },

  // Answers true without looking whether a record matched. A result sent again overwrites the
  // earlier one.
  async complete({ id: testId, averageMs, betterThanLastAverageMs = false, recordedDate }: Result): Promise<true> {
    const result = {
      averageMs,
      betterThanLastAverageMs,
      completed: true,
      recordedDate: atLatestNow(recordedDate),
    };
    await reactionTimes.updateOne({ _id: testId }, { $set: result });
    return true;
  },

  ...reactionTimeLists((which, options) => reactionTimes.find(which, options)),

  /** All tests of all clubs, for whoever runs the server. */
  async exportAllReactionTimes(): Promise<void> {
    // One list gives both the heading and the order of the cells, so the two can't drift apart.
    const columns = ['recordedDate', 'created', 'playerId', 'averageMs', 'completed', 'coachId'] as const;
    const tests = await reactionTimes.find({}, { sort: { created: 1 } });
    const rows = tests.map((test) => columns.map((column) => test[column]));
    await writeExport('allReactionTimes.csv', toCsv([columns, ...rows]));
  },
};

async function coachOfTested({ id: testId }: { id: string }): Promise<boolean> {
  const test = await reactionTimes.get(testId);
  // An id without a record gives false, so removing a test that is already gone is refused, not
  // reported as done.
  return test !== undefined && coachOfPlayer(test);
}

/**
 * Lets in the player's phone as well as a coach, since the phone is what sends the result.
 */
async function testedOrCoach({ id: testId }: { id: string }): Promise<boolean> {
  const test = await reactionTimes.get(testId);
  return test !== undefined && phoneOrCoach(test);
}

/** Players have no sign-in: their phones send the ids that they hold. */
export const reactionTimeMethods = methods({
  getReactionTimesForUser: {
    args: { playerId: id },
    may: phoneOrCoach,
    run: ReactionTime.getReactionTimesForUser,
    unblock: true,
    again: true,
  },
  markPlayerReactionTimeAsComplete: {
    args: {
      id,
      averageMs: number.nonnegative(),
      betterThanLastAverageMs: optional(flag),
      recordedDate: optional(date),
    },
    may: testedOrCoach,
    run: ReactionTime.complete,
    unblock: true,
    again: true,
  },
  addPlayerReactionTime: {
    args: { playerId: id, coachId: id, completeByDate: date },
    // Both are needed: without the first check, a coach of the player could issue a test in
    // another coach's name.
    may: async (test) => isCaller(test.coachId) && coachOfPlayer(test),
    run: ReactionTime.add,
    unblock: true,
  },
  removePlayerReactionTime: { args: { id }, may: coachOfTested, run: ReactionTime.remove, unblock: true, again: true },
});

export const reactionTimePublications = publications({
  getPlayerReactionTimes: {
    args: { playerId: id },
    may: phoneOrCoach,
    // Unlike the method's list, this has no limit of eleven. The three weeks are counted back from
    // the moment of the subscription.
    run: ({ playerId }) => reactionTimes.live(recentTests(playerId)),
  },
});
