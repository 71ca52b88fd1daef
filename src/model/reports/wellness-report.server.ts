import { date, id, optional, text } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { log } from '../../platform/log.server';
import { averageOf, rounded, sum } from '../../platform/statistics';
import { addDays, dayOf, endOfDay, startOfDay } from '../../platform/time/zones';
import { SurveyComments } from '../messages/survey-comments.server';
import { maySeeTeam } from '../roster/access';
import { Group } from '../roster/group.server';
import { players, teams, users } from '../roster/records.server';
import type { PlayerDoc } from '../roster/roster';
import { type SeenPlayers, seenPlayers } from '../roster/seen.server';
import { playersAgainstTeam } from '../roster/team';
import { viewerZone } from '../surveys/survey-zones.server';
import { groupScoresOfPlayers } from '../wellness/player-group-scores.server';
import { contextOf, idsOf } from '../wellness/team-context.server';
import { bodyAndMindOf, colorsOf, completionOf } from '../wellness/team-summary.server';
import { rangeOfZScores } from '../wellness/team-z-scores.server';
import { ownReports, readerOf } from './access.server';
import { haveAnswered } from './answered-days.server';
import { storeReport, wellnessReports } from './records.server';
import { type DayOrInstant, dayMeant, dayOrInstant, zoneForReport } from './report-days.server';
import { reportedPlayer } from './reported-player';
import { wellnessColor } from './status-colors';
import { inGroups, teamStatusOf } from './team-in-groups.server';
import type { AverageStats, ReportsDataDoc, WellnessPlayer, WellnessReports } from './wellness-report';

interface AskedRecord {
  teamId: string;
  /** Whose day it is. */
  userId: string;
  reportDate: Date;
  /** Without it the figures of a week begin six days before the report's. */
  startingFrom?: Date | undefined;
}

interface AskedReading extends Omit<AskedRecord, 'reportDate' | 'startingFrom'> {
  reportDate: DayOrInstant;
  /** The assistant for whose groups it is printed. */
  ocId?: string | undefined;
  /** Who reads it; the caller unless named. */
  readerId?: string | undefined;
}

export const ReportsData = {
  /** Answers the record's id; nothing when nobody has completed a survey that day. */
  async createTeamDailyReportData({ teamId, userId, reportDate, ...asked }: AskedRecord): Promise<string | undefined> {
    const [team, roster, timezone] = await Promise.all([
      teams.get(teamId),
      players.find({ teams: teamId }),
      zoneForReport(userId, 'reportsData.createTeamDailyReportData'),
    ]);
    const day = dayOf(reportDate, timezone);
    const start = startOfDay(day, timezone);
    if (!team || !(await haveAnswered(idsOf(roster), start, endOfDay(day, timezone)))) {
      log.error(`Nobody of the team ${teamId} has completed a survey on the day that began at ${start.toISOString()}`);
      return undefined;
    }
    const startingFrom = asked.startingFrom ?? startOfDay(addDays(day, -6), timezone);
    const ofCoach = { teamId, coachId: team.coachId };
    const since = { ...ofCoach, startingFrom };
    const context = await contextOf(ofCoach);
    const [teamBreakdown, mentalVsPhysical, completion, recentTeamComments, scores, zScores] = await Promise.all([
      colorsOf(context, since),
      bodyAndMindOf(context, since),
      completionOf(context, since),
      SurveyComments.getRecentTeamComments({ ...ofCoach, daysBackwards: 1 }),
      groupScoresOfPlayers(roster, { includeDaysBeforeNow: 7, reportDate }),
      // A day's figure is there at its end.
      rangeOfZScores({ teamId, startDate: endOfDay(dayOf(startingFrom, timezone), timezone), numDays: 7 }),
    ]);
    const reported = roster.map((player): WellnessPlayer => {
      const comment = recentTeamComments?.find(({ playerId }) => playerId === player._id)?.comment;
      return {
        ...reportedPlayer(player),
        playerScoresArr: (scores.get(player._id) ?? []).flatMap((score) =>
          score.questionTotal ? { ...score, questionColor: wellnessColor(score.questionTotal / 5) } : [],
        ),
        ...(comment && { playerComment: comment }),
        playerColor: wellnessColor(player.playerHealth),
      };
    });
    const teamStatus = teamStatusOf(roster);
    const groups = await inGroups(teamId, reported);
    return storeReport(
      wellnessReports,
      // The same instant can be on another day where another coach is.
      { teamId, reportDate, timezone },
      {
        teamId,
        reportDate,
        timezone,
        teamStats: { teamStatus, teamStatusColor: wellnessColor(teamStatus), ...averagesOf(roster) },
        teamGroupsWithPlayerDocs: groups.map((group) => ({
          ...group,
          players: group.players.map(inGroup),
          ...(group.coachId && { groupStats: averagesOf(group.players) }),
        })),
        teamPlayerDocsWithMoreStats: reported,
        playersVsTeamScatterPlotData: playersAgainstTeam(reported, { has: () => true }),
        groupsVsTeamScatterPlotData: [
          {
            key: 'groups-vs-team',
            color: '#000',
            values: groups.filter(({ coachId }) => coachId).map((group) => middleOf(reported, idsOf(group.players))),
          },
        ],
        ...zScores,
        teamBreakdown,
        mentalVsPhysical,
        surveyCompletion: { ...completion, incompleteSiDocs: completion.incompleteSiDocs.map(reportedPlayer) },
        recentTeamComments,
      },
    );
  },

  /** The day's records as the reader may see them. */
  async getTeamDailyReportData({ teamId, userId, reportDate, ocId, readerId }: AskedReading): Promise<WellnessReports> {
    const timezone = await viewerZone({ teamId, coachId: userId });
    const day = dayMeant(reportDate, timezone);
    const [found, seen, groupsForCoach] = await Promise.all([
      wellnessReports.find(
        { teamId, reportDate: { $gte: startOfDay(day, timezone), $lte: endOfDay(day, timezone) } },
        { sort: { reportDate: -1 } },
      ),
      seenPlayers({ teamId, coachId: readerId }),
      ocId ? groupsOf(ocId, teamId) : undefined,
    ]);
    // For a coach far away the same instant can belong to another day.
    const ofDay = found.filter((report) => dayOf(report.reportDate, report.timezone) === day);
    const data = ofDay.map((report) => shownReport(report, seen));
    return { timezone, data: data.map((report, place) => ({ ...report, ...(place === 0 && { groupsForCoach }) })) };
  },
};

const periods = ['oneDayAverage', 'threeDayAverage', 'sevenDayAverage', 'twentyOneDayAverage'] as const;

function averagesOf(of: readonly Pick<PlayerDoc, 'scoreDetail'>[]): AverageStats {
  const averages = periods.map((period) => {
    const shares = of.flatMap(({ scoreDetail }) => scoreDetail?.[period]?.scorePercent ?? []);
    return [period, rounded(averageOf([{ total: sum(shares), count: shares.length }]), 2)] as const;
  });
  return Object.fromEntries(
    averages.flatMap(([period, average]) => [
      [period, average],
      [`${period}Color`, wellnessColor(average)],
    ]),
  ) as unknown as AverageStats;
}

const inGroup = ({ _id, playerHealth, lastName, scoreDetail, coachWarning, ...player }: WellnessPlayer) => ({
  _id,
  playerHealth,
  lastName,
  scoreDetail,
  coachWarning,
  playerScoresArr: player.playerScoresArr,
  playerComment: player.playerComment,
  playerColor: player.playerColor,
});

/** The mean of the players' points; no number where none of them has one. */
function middleOf(team: readonly WellnessPlayer[], playerIds: readonly string[]) {
  const points = playersAgainstTeam(team, { has: (playerId) => playerIds.includes(playerId) })[0]?.values ?? [];
  const mean = (of: 'x' | 'y') => averageOf([{ total: sum(points.map((point) => point[of])), count: points.length }]);
  return { x: mean('x'), y: mean('y'), size: 1, shape: 'circle' } as const;
}

async function groupsOf(assistantId: string, teamId: string): Promise<string[]> {
  const [user, team] = await Promise.all([users.get(assistantId), teams.get(teamId)]);
  if (!user || !team || !maySeeTeam(user, team)) throw new Failure(403, 'The coach has no access to the team');
  return idsOf(await Group.getMyGroups(assistantId, teamId));
}

/** Without the players whom the reader isn't to see. What is said of the team and its groups stays. */
const shownReport = (report: ReportsDataDoc, seen: SeenPlayers): ReportsDataDoc => {
  const shown = report.teamPlayerDocsWithMoreStats.filter(({ _id }) => seen.has(_id));
  const { surveyCompletion } = report;
  return {
    ...report,
    teamPlayerDocsWithMoreStats: shown,
    teamGroupsWithPlayerDocs: report.teamGroupsWithPlayerDocs.map((group) => ({
      ...group,
      players: group.players.filter(({ _id }) => seen.has(_id)),
    })),
    playersVsTeamScatterPlotData: playersAgainstTeam(report.teamPlayerDocsWithMoreStats, seen),
    surveyCompletion: {
      ...surveyCompletion,
      incompletePlayerIds: surveyCompletion.incompletePlayerIds.filter(seen.has),
      incompleteSiDocs: surveyCompletion.incompleteSiDocs.filter(({ _id }) => seen.has(_id)),
    },
    recentTeamComments: report.recentTeamComments?.filter(({ playerId }) => seen.has(playerId)) ?? null,
  };
};

const whose = ({ teamId, userId, pdfSig }: { teamId: string; userId: string; pdfSig?: string | undefined }) => ({
  teamId,
  coachId: userId,
  pdfSig,
});

export const wellnessReportMethods = methods({
  createTeamDailyReportData: {
    args: { teamId: id, userId: id, reportDate: date, startingFrom: optional(date) },
    may: (asked) => ownReports(whose(asked)),
    run: ReportsData.createTeamDailyReportData,
    unblock: true,
    again: true,
  },
  getTeamDailyReportData: {
    args: { teamId: id, userId: id, reportDate: dayOrInstant, ocId: optional(id), pdfSig: optional(text) },
    may: async (asked) => (await readerOf(whose(asked))) !== undefined,
    run: async (asked) => ReportsData.getTeamDailyReportData({ ...asked, readerId: await readerOf(whose(asked)) }),
    unblock: true,
    again: true,
  },
});
