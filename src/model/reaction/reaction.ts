import type { Doc } from '../../platform/store/documents';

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
  localTimeOfDay?: string | null;
  deliveryJob?: string;
}
