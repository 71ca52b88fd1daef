import { remote } from '../../platform/server.client';
import type { reactionTimeTestMethods } from './reaction-time-tests.server';

const server = remote<typeof reactionTimeTestMethods>();

type Schedule = Parameters<typeof server.addCoachReactionTimeTest>[0];

/** When a team's players get reaction-time tests. */
export const ReactionTimeTests = {
  add: server.addCoachReactionTimeTest,
  /** The whole schedule: a time that is left out is cleared. */
  update: (id: string, { timeOfDay = null, localTimeOfDay = null, ...schedule }: Schedule) =>
    server.updateCoachReactionTimeTest(id, { ...schedule, timeOfDay, localTimeOfDay }),
  remove: server.removeCoachReactionTimeTest,
  enable: server.enableCoachReactionTimeTest,
  disable: server.disableCoachReactionTimeTest,
  getOtherReactionTimeTests: server.getOtherReactionTimeTests,
  getReactionTimeTestForTeam: server.getReactionTimeTestForTeam,
};
