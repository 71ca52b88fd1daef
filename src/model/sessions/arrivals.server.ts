import { whileCurrent } from '../../platform/store/reads.server';
import type { StampOf } from '../packets/upload.server';
import { teamSessions } from './records.server';
import type { TeamSessionDoc } from './sessions';
import { stretchesOf } from './stretches';

/** What arrives while its session runs gets its stamp at once: the later tagging finds nothing to change then. */

let running: Promise<TeamSessionDoc[]> | undefined;

/** Read once, and again when one of them changes, as packets come every second. */
function runningSessions(): Promise<TeamSessionDoc[]> {
  running ??= whileCurrent(
    () => teamSessions.find({ completedAt: null, startedAt: { $ne: null } }),
    () => {
      running = undefined;
    },
  ).then(
    ({ result }) => result,
    (error) => {
      running = undefined;
      throw error;
    },
  );
  return running;
}

export async function runningStamps(): Promise<StampOf> {
  const sessions = await runningSessions();
  return ({ reportTime, transmitterId = '' }, teamIds) => {
    const at = reportTime?.getTime() ?? 0;
    for (const session of sessions) {
      const { _id: teamSessionId, teamId, type, excludedTransmitters = [] } = session;
      if (!teamIds.includes(teamId) || excludedTransmitters.includes(transmitterId)) continue;
      const stretch = stretchesOf(session, at + 1).find(({ from, to }) => from <= at && at < to);
      if (!stretch) continue;
      const { drill } = stretch;
      return {
        teamId,
        tag: {
          teamSessionId,
          ...(type && { teamSessionType: type }),
          ...(drill && { tagId: drill._id, tagName: drill.name, tagSequence: drill.sequence ?? undefined }),
          ...(drill?.notes && { tagNotes: drill.notes }),
        },
      };
    }
    return undefined;
  };
}
