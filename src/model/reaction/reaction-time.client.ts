import { documents, remote } from '../../platform/server.client';
import { type ReactionTimeDoc, reactionTimeLists } from './reaction';
import type { reactionTimeMethods } from './reaction-time.server';

const server = remote<typeof reactionTimeMethods>();

/** The tests that players get, read from what the server has sent of them. */
export const ReactionTime = {
  add: server.addPlayerReactionTime,
  remove: server.removePlayerReactionTime,
  complete: server.markPlayerReactionTimeAsComplete,
  ...reactionTimeLists((which, options) => documents<ReactionTimeDoc>('reactiontimes').find(which, options)),
};
