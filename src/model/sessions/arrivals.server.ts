import { query } from '../../platform/store/database.server';
import { noteRead, whileCurrent } from '../../platform/store/reads.server';
import { dayLength, daysAgo } from '../../platform/time/spans';
import { fromText, toText } from '../../platform/values';
import type { Stretch } from '../packets/stamping.server';
import type { StampOf } from '../packets/upload.server';
import { chosenPlayers } from './chosen-players.server';
import { teamSessions } from './records.server';
import type { TeamSessionDoc } from './sessions';
import { stretchesOf } from './stretches';

/** What arrives while its session runs gets its stamp at once: the later tagging finds nothing to change then. */

interface Running {
  session: TeamSessionDoc;
  /** Who counts, if a coach has chosen them. */
  chosen: readonly string[] | undefined;
  stretches: readonly Stretch[];
}

let running: Promise<Running[]> | undefined;

/** Read once, and again when one of them changes, as packets come every second. */
function runningSessions(): Promise<Running[]> {
  running ??= whileCurrent(readRunning, () => {
    running = undefined;
  }).then(
    ({ result }) => result,
    (error) => {
      running = undefined;
      throw error;
    },
  );
  return running;
}

/**
 * Those of all clubs, so never more of them than there is room for: a few of each team, and none of unusual size. What is left
 * out gets its stamps later. The latest come first, as an earlier one that still runs was mostly forgotten.
 */
async function readRunning(): Promise<Running[]> {
  noteRead<TeamSessionDoc>({ collection: teamSessions, selector: { completedAt: null, startedAt: { $ne: null } } });
  const rows = await query<{ doc: string }>(
    `select doc from (
       select _id, row_number() over (partition by "teamId" order by "startedAt" desc) as nth from "teamSessions"
       where ("completedAt" is null or "completedAt" = 'null') and "startedAt" > $1::jsonb
     ) as running, lateral (select doc from "teamSessions" where _id = running._id offset 0) as found
     where nth <= 3 and length(doc::text) < 100000 order by nth limit 1000`,
    [toText(daysAgo(1))],
  );
  const sessions = rows.map(({ doc }) => fromText(doc) as TeamSessionDoc);
  sessions.sort((one, other) => Number(other.startedAt) - Number(one.startedAt));
  const choices = await chosenPlayers.find({ _id: { $in: sessions.map(({ _id }) => _id) } });
  const chosenFor = new Map(choices.map(({ _id, playerIds }) => [_id, playerIds]));
  return sessions.map((session) => {
    // As they will be if nothing changes for a day.
    const begun = [session, ...(session.tags ?? [])].flatMap(({ startedAt }) => startedAt?.getTime() ?? []);
    return {
      session,
      chosen: chosenFor.get(session._id),
      stretches: stretchesOf(session, Math.min(...begun) + dayLength - 1),
    };
  });
}

export async function runningStamps(): Promise<StampOf> {
  const sessions = await runningSessions();
  return ({ reportTime, transmitterId = '' }, wearer) => {
    const at = reportTime?.getTime() ?? 0;
    for (const { session, chosen, stretches } of sessions) {
      const { _id: teamSessionId, teamId, type, excludedTransmitters = [] } = session;
      if (!wearer.teams.includes(teamId) || excludedTransmitters.includes(transmitterId)) continue;
      if (chosen && !chosen.includes(wearer._id)) continue;
      const stretch = stretches.find(({ from, to }) => from <= at && at < to);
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
