import type { Doc, FindOptions, Selector } from '../../platform/store/documents';
import { daysAgo, hoursAgo } from '../../platform/time/spans';

/** One reaction-time test issued to one player. */
export interface ReactionTimeDoc extends Doc {
  coachId: string;
  playerId: string;
  created: Date;
  completeByDate: Date;
  completed: boolean;
  recordedDate: Date | null;
  averageMs: number;
  betterThanLastAverageMs?: boolean;
}

/** When a team's players get tests. `dayOfWeek` is 0 to 6 from Sunday, or 7 for every day. */
export interface ReactionTimeTestDoc extends Doc {
  coachId: string;
  teamId: string;
  enableReactionTimeTesting: boolean;
  dayOfWeek: number;
  timeOfDay?: Date | null;
  /** On the clocks of the coach's zone, such as "18:00". Without it there are no tests. */
  localTimeOfDay?: string | null;
  /** The name of the recurring job, for as long as there is the schedule. */
  deliveryJob: string;
}

const newest = { sort: { created: -1 }, limit: 11 } as const;

export const hoursToComplete = 3;

/** How the outbox calls a result that the server doesn't have yet. */
export const reactionResult = 'reaction-time';

/** The player's tests of the last three weeks. */
export const recentTests = (playerId: string): Selector<ReactionTimeDoc> => ({
  playerId,
  created: { $gt: daysAgo(21) },
});

/** The lists of tests, asked of the server's store or of the client's cache, the newest first. */
export const reactionTimeLists = <Found>(
  find: (which: Selector<ReactionTimeDoc>, options: FindOptions<ReactionTimeDoc>) => Found,
) => ({
  getReactionTimesForUser: ({ playerId }: { playerId: string }) => find(recentTests(playerId), newest),
  getIncompleteReactionTimesForUser: ({ playerId }: { playerId: string }) =>
    find({ playerId, completed: false, created: { $gt: hoursAgo(hoursToComplete) } }, newest),
});
