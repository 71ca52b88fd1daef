import { date, id, optional, text } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { log } from '../../platform/log.server';
import { settings } from '../../platform/settings.server';
import { addDays, dayOf, endOfDay, startOfDay } from '../../platform/time/zones';
import { periodOfTeam } from '../biometrics/team-period.server';
import { getTeamSessionData, shownTags } from '../results/session-totals.server';
import { players, teams } from '../roster/records.server';
import type { PlayerDoc } from '../roster/roster';
import { seenPlayers } from '../roster/seen.server';
import { getTimezoneForCoach, headCoachZone } from '../roster/zones.server';
import { TeamSessionType } from '../sessions/sessions';
import { sessionOf } from '../sessions/stored-session.server';
import { tagTeamSession } from '../sessions/tagging.server';
import { viewerZone } from '../surveys/survey-zones.server';
import { contextOf, idsOf } from '../wellness/team-context.server';
import { TeamStats } from '../wellness/team-stats.server';
import { colorsOf } from '../wellness/team-summary.server';
import { ownReports, readerOf } from './access.server';
import { changesSince } from './biometric-changes';
import {
  type BiometricReport,
  biometricReportPath,
  getBiometricFormType,
  getReportText,
  type MeasuredPlayer,
  type ReportPage,
  type ReportsBiometricDataDoc,
} from './biometric-report';
import { biometricReports, storeReport } from './records.server';
import { type DayOrInstant, dayMeant, dayOrInstant } from './report-days.server';
import { reportedPlayer } from './reported-player';
import { biometricColor } from './status-colors';
import { inGroups, teamStatusOf } from './team-in-groups.server';

interface AskedRecord {
  teamId: string;
  /** Whose day it is. */
  userId: string;
  reportDate: Date;
  /** Under which the loads stand in the record. */
  sessionType?: string | undefined;
  /** In place of the day. */
  teamSessionId?: string | null | undefined;
}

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
    biometricReportPath({ ...page, timezone: page.coachId && (await getTimezoneForCoach(page.coachId)) }),

  /** Answers the record's id; nothing without packets. */
  async createTeamBiometricReportData({
    sessionType: biometricReportType = TeamSessionType.PRACTICE,
    ...asked
  }: AskedRecord): Promise<string | undefined> {
    const { teamId } = asked;
    const [team, roster, span] = await Promise.all([teams.get(teamId), players.find({ teams: teamId }), spanOf(asked)]);
    if (!team || !span) return undefined;
    const { from, to, timezone, teamSessionId } = span;
    const period = await periodOfTeam({ ...span, teamId, playerIds: idsOf(roster) });
    if (!period) {
      log.info(`no biometric data for start: ${from.toISOString()}, end: ${to.toISOString()}`);
      return undefined;
    }
    const measured = roster.flatMap((player): MeasuredPlayer | [] => {
      const biometricData = period.players.get(player._id);
      return biometricData ? { ...reportedPlayer(player), biometricData, ...healthColorOf(player) } : [];
    });
    const loads = { teamId, sessionType: biometricReportType, sessionDate: from, daysBackwards: 7 };
    const context = await contextOf({ teamId, coachId: team.coachId });
    const [teamBreakdown, teamChronicLoad, teamPlayersLoad, teamGroupsLoad, groups, earlier] = await Promise.all([
      colorsOf(context, { ...context, startingFrom: startOfDay(addDays(dayOf(from, timezone), -7), timezone) }),
      TeamStats.calculateChronicTeamLoad({ teamId, sessionDate: from, daysBackwards: 21 }),
      TeamStats.calculateTeamPlayersLoad(loads),
      TeamStats.calculateTeamGroupsLoad(loads),
      inGroups(teamId, measured),
      biometricReports.findOne(
        { teamId, biometricReportType, reportDate: { $lt: from } },
        { sort: { reportDate: -1 } },
      ),
    ]);
    const teamStatus = teamStatusOf(roster);
    const report: Omit<ReportsBiometricDataDoc, '_id'> = {
      teamId,
      teamSessionId,
      reportDate: from,
      avgPlayerDistance: period.team.totalDistance / measured.length,
      biometricReportType,
      teamChronicLoad,
      currentTeamLoad: Math.round(period.team.traditionalPlayerLoad),
      teamRpeLoadArray: period.loads,
      teamStatus,
      teamStatusColor: biometricColor(teamStatus),
      teamPlayersLoad,
      teamGroupsLoad,
      allPlayerDocsWithBiometricData: measured,
      // Without groups the players stand in one list.
      teamGroupsWithPlayerDocs: groups.some(({ coachId }) => coachId) ? groups : [],
      ...teamBreakdown,
      ...period.intervals,
      ...period.team,
    };
    const key = teamSessionId ? { teamSessionId } : { teamSessionId, reportDate: from };
    return storeReport(
      biometricReports,
      { teamId, biometricReportType, ...key },
      { ...report, ...(earlier && changesSince(earlier, report)) },
    );
  },

  /** The newest record of the session, or that of the day, as the reader may see it. */
  async getTeamBiometricReportData(asked: AskedReading): Promise<BiometricReport | undefined> {
    const { teamId, userId, reportDate, teamSessionId = null, readerId } = asked;
    const timezone = await viewerZone({ teamId, coachId: userId });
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
    const teamSessionTagData = await shownTags(teamId, session, readerId);
    const ofSeen = <T>(byPlayer: Record<string, T>) =>
      Object.fromEntries(Object.entries(byPlayer).filter(([playerId]) => seen.has(playerId)));
    const { teamPlayersLoad, allPlayerPercentChangeData } = report;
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

/** The coach's day, or the time of the session; nothing for one that hasn't begun. */
async function spanOf({ teamId, userId, reportDate, teamSessionId }: AskedRecord) {
  if (!teamSessionId) {
    const timezone = await viewerZone({ teamId, coachId: userId });
    const day = dayOf(reportDate, timezone);
    return { from: startOfDay(day, timezone), to: endOfDay(day, timezone), timezone, teamSessionId: null };
  }
  const [session, timezone] = await Promise.all([sessionOf({ teamId, teamSessionId }), headCoachZone(teamId)]);
  if (!session?.startedAt) return undefined;
  // Right after the end its packets are still being stamped.
  await tagTeamSession({ teamId, teamSessionId, retag: false });
  return { from: session.startedAt, to: session.completedAt ?? new Date(), timezone, teamSessionId };
}

/** A health that is known to be none counts as 0. */
const healthColorOf = ({ playerHealth }: PlayerDoc): Pick<MeasuredPlayer, 'playerHealthColor'> =>
  playerHealth === undefined || Number(playerHealth) < 0 ? {} : { playerHealthColor: biometricColor(playerHealth) };

const ofTeam = { teamId: id, userId: id };

const whose = ({ teamId, userId, pdfSig }: { teamId: string; userId: string; pdfSig?: string | undefined }) => ({
  teamId,
  coachId: userId,
  pdfSig,
});

export const biometricReportMethods = methods({
  createTeamBiometricReportData: {
    args: { ...ofTeam, reportDate: date, sessionType: optional(id), teamSessionId: optional(id) },
    may: (asked) => ownReports(whose(asked)),
    run: ReportsBiometricData.createTeamBiometricReportData,
    unblock: true,
    again: true,
  },
  getTeamBiometricReportData: {
    args: { ...ofTeam, reportDate: dayOrInstant, teamSessionId: optional(id), pdfSig: optional(text) },
    may: async (asked) => (await readerOf(whose(asked))) !== undefined,
    run: async (asked) =>
      ReportsBiometricData.getTeamBiometricReportData({ ...asked, readerId: await readerOf(whose(asked)) }),
    unblock: true,
    again: true,
  },
});
