/*
 * Turns a team’s sessions into CSV output in two ways: as one table for the whole team, with a
 * line for each session or for each player in it, or as one export after another. The single
 * exports share a loop that lists the sessions and hands each id to a writer. The team tables
 * gather their lines in memory and are written at the end.
 */
import { log } from '../../platform/log.server';
import { exportTeamBiometricsToCSV } from '../biometrics/raw-export.server';
import { TimeUtils } from '../people/time-utils.server';
import { headCoachZone } from '../people/zones.server';
import { asText } from './player-tables.server';
import { getTeamSessionsForTeam } from './session-lists.server';
import { getStatsPerPlayerForSession, getStatsPerPlayerForSessionByTag } from './session-tables.server';

/** Files about many sessions, for whoever runs the server. */

interface AskedSummary {
  teamId: string;
  includeSessionData?: boolean;
  forceUpdate?: boolean;
  mode?: string;
}

const without = { playerData: 0 } as const;

export async function exportAllTeamSessionsSummary({ mode = 'localfile', ...asked }: AskedSummary): Promise<void> {
  const { teamId } = asked;
  // Figures are asked for whatever the caller has set, since the lines are made from them.
  const sessions = await getTeamSessionsForTeam({ ...asked, includeSessionData: true, fields: without });
  const timezone = await headCoachZone(teamId);
  const lines = sessions.map(({ _id, date, type, actualTotalDurationSecs: duration, sessionData }) => {
    // A session without figures still gets its line, with zeros. Duration is in seconds and active
    // time in milliseconds: a load of 300 in 3600 seconds is 5 per minute, and an active load of
    // 200 in 1,200,000 milliseconds is 10 per active minute.
    const { avgLoad = 0, avgActiveLoad = 0, avgActiveTime = 0 } = sessionData ?? {};
    return {
      teamSessionId: _id,
      date: TimeUtils.getDateStringForTimezone({ timezone, dateObj: date, dateFormatStr: 'MM/DD/YY' }),
      type,
      duration,
      avgLoad,
      loadPerMinute: avgLoad && duration ? avgLoad / (duration / 60) : 0,
      loadPerActiveMinute: avgActiveTime ? avgActiveLoad / (avgActiveTime / 60_000) : 0,
    };
  });
  // In another mode the sessions are read, but nothing is written.
  if (mode !== 'localfile') return;
  const fields = ['teamSessionId', 'date', 'type', 'duration', 'avgLoad', 'loadPerMinute', 'loadPerActiveMinute'];
  await asText({ fields, lines }, mode, `${teamId}-all-sessions-summary-info.csv`);
}

export async function exportAllTeamSessionsSummaryByPlayer({ teamId, ...asked }: AskedSummary): Promise<void> {
  const timezone = await headCoachZone(teamId);
  const lines: Record<string, unknown>[] = [];
  let columns: string[] = [];
  for (const { _id: teamSessionId, date } of await getTeamSessionsForTeam({ ...asked, teamId, fields: without })) {
    const table = { teamId, teamSessionId, groupBy: '$playerId', includePlayerName: true, mode: 'JSON' } as const;
    const found = await getStatsPerPlayerForSession(table);
    // A session whose table has no fields adds no lines. The last one that has them sets the
    // columns of the whole file.
    if (typeof found !== 'object' || !found.fields) continue;
    columns = found.fields;
    const shown = TimeUtils.timeStampForCSVExportWithTz({ tz: timezone, dateObj: date });
    for (const line of found.lines) lines.push({ ...line, date: shown });
  }
  const file = `${teamId}-all-sessions-summary-by-player-info.csv`;
  await asText({ fields: ['date', ...columns], lines }, 'localfile', file);
}

interface AskedSessions {
  teamId: string;
  /** All of the team without it. */
  teamSessionIds?: readonly string[];
}

type Named = { teamId: string; teamSessionId: string };

/** One file a session, one after the other. */
const forEachSession =
  (write: (of: Named) => Promise<unknown>) =>
  async ({ teamId, teamSessionIds }: AskedSessions): Promise<void> => {
    for (const { _id } of await getTeamSessionsForTeam({ teamId, fields: without })) {
      // An empty list exports nothing, while a missing one exports the whole team.
      if (teamSessionIds && !teamSessionIds.includes(_id)) continue;
      log.info(`going to export this session id ${_id}`);
      // A write that fails ends the loop, and the sessions after it are not exported.
      await write({ teamId, teamSessionId: _id });
    }
  };

export const exportMultipleSessionsToCSV = forEachSession(exportTeamBiometricsToCSV);

export const exportMultipleSessionsToSummaryCSV = forEachSession((of) =>
  getStatsPerPlayerForSession({ ...of, groupBy: '$playerId', includePlayerName: true }),
);

export const exportMultipleSessionsToSummaryWithTagsCSV = forEachSession((of) =>
  getStatsPerPlayerForSessionByTag({ ...of, includePlayerName: true }),
);
