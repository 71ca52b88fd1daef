/*
 * Offers the biometric report to callers on the server and, through the methods, to clients.
 * Building is handed on to the record builder; reading finds a stored record and cuts it down to
 * the players the reader may see. Both sides work out the day in the zone of the coach in
 * `userId`, so that the start of the day matches exactly. The methods check the right to the
 * report first, and the read passes on who is reading.
 */
import { date, id, optional, text } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { settings } from '../../platform/settings.server';
import { startOfDay } from '../../platform/time/zones';
import { teams } from '../people/records.server';
import { seenPlayers } from '../people/seen.server';
import { getTeamSessionData, withoutUnseenPlayers } from '../results/session-totals.server';
import { viewerZone } from '../surveys/survey-zones.server';
import { ownReports, readerOf, reportOf } from './access.server';
import { buildBiometricRecord } from './biometric-record.server';
import {
  type BiometricReport,
  biometricReportPath,
  getBiometricFormType,
  getReportText,
  type ReportPage,
} from './biometric-report';
import { biometricReports } from './records.server';
import { type DayOrInstant, dayMeant, dayOrInstant } from './report-days.server';

/**
 * `userId` tells whose day and record are meant, `readerId` whose view of the players applies;
 * they can be two people.
 */
interface AskedReading {
  teamId: string;
  userId: string;
  reportDate: DayOrInstant;
  teamSessionId?: string | null | undefined;
  /** Who reads it; the caller unless named. */
  readerId?: string | undefined;
}

export const ReportsBiometricData = {
  getBiometricFormType,
  getReportText,

  /** The address of the printed page. */
  getReportUrl: async (page: Omit<ReportPage, 'timezone'>): Promise<string> =>
    settings().rootUrl +
    biometricReportPath({ ...page, timezone: page.coachId && page.teamId && (await viewerZone(page)) }),

  createTeamBiometricReportData: buildBiometricRecord,

  /** The newest record of the session, or that of the day, as the reader may see it. */
  async getTeamBiometricReportData(asked: AskedReading): Promise<BiometricReport | undefined> {
    // A missing session becomes `null`, the value that records of a day are stored with. Without
    // it the search for a day could not tell them from those of sessions.
    const { teamId, userId, reportDate, teamSessionId = null, readerId } = asked;
    const timezone = await viewerZone({ teamId, coachId: userId });
    // The record is searched by equality, so this must be the same midnight that the builder
    // stored as `reportDate`.
    const day = startOfDay(dayMeant(reportDate, timezone), timezone);
    const [report, team, seen] = await Promise.all([
      biometricReports.findOne(
        { teamId, teamSessionId, ...(!teamSessionId && { reportDate: day }) },
        { sort: { reportDate: -1 } },
      ),
      teams.get(teamId),
      seenPlayers({ teamId, coachId: readerId }),
    ]);
    if (!report || !team) return undefined;
    const session = teamSessionId ? await getTeamSessionData({ teamId, teamSessionId }) : undefined;
    const teamSessionTagData = await withoutUnseenPlayers(teamId, session, readerId);
    // Keeps the entries of a record keyed by player id whose player the reader sees. The lists of
    // players are filtered by `_id` below.
    const ofSeen = <T>(byPlayer: Record<string, T>) =>
      Object.fromEntries(Object.entries(byPlayer).filter(([playerId]) => seen.has(playerId)));
    const { teamPlayersLoad, allPlayerPercentChangeData } = report;
    // Players stand in four places: the list, the groups, the loads and the changes. A new field
    // that holds players has to be filtered here too. A group stays even when none of its players
    // is left.
    return {
      ...report,
      allPlayerDocsWithBiometricData: report.allPlayerDocsWithBiometricData.filter(({ _id }) => seen.has(_id)),
      teamGroupsWithPlayerDocs: report.teamGroupsWithPlayerDocs.map((group) => ({
        ...group,
        players: group.players.filter(({ _id }) => seen.has(_id)),
      })),
      ...(teamPlayersLoad && { teamPlayersLoad: ofSeen(teamPlayersLoad) }),
      ...(allPlayerPercentChangeData && { allPlayerPercentChangeData: ofSeen(allPlayerPercentChangeData) }),
      timezone,
      teamMetrics: team.metrics,
      ...(teamSessionTagData && { teamSessionTagData }),
    };
  },
};

const ofTeam = { teamId: id, userId: id };

export const biometricReportMethods = methods({
  createTeamBiometricReportData: {
    args: { ...ofTeam, reportDate: date, sessionType: optional(id), teamSessionId: optional(id) },
    may: (asked) => ownReports(reportOf(asked)),
    run: ReportsBiometricData.createTeamBiometricReportData,
    unblock: true,
    again: true,
  },
  getTeamBiometricReportData: {
    args: { ...ofTeam, reportDate: dayOrInstant, teamSessionId: optional(id), pdfSig: optional(text) },
    // Without a reader the call is refused, so `run` starts with somebody to filter for.
    may: async (asked) => (await readerOf(reportOf(asked))) !== undefined,
    // The reader is worked out from the request again and set last, so it doesn't come from the
    // arguments.
    run: async (asked) =>
      ReportsBiometricData.getTeamBiometricReportData({ ...asked, readerId: await readerOf(reportOf(asked)) }),
    unblock: true,
    again: true,
  },
});
