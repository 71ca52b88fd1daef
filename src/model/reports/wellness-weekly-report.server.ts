/*
 * Builds, stores and reads the weekly wellness report of a team. The coach's clock decides which
 * day ends the week and the instant under which the record is kept, while the figures worked out
 * day by day follow the team's calendar. Building stops without a record when nobody has answered
 * or no z-scores come back. Reading works out the same end of day again and looks for exactly that
 * instant.
 */
import { date, id, optional, text } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { log } from '../../platform/log.server';
import { addDays, type Day, dayOf, endOfDay, startOfDay } from '../../platform/time/zones';
import { players, teams } from '../people/records.server';
import { surveyZoneOfTeam, viewerZone } from '../surveys/survey-zones.server';
import { GroupScores } from '../wellness/group-scores.server';
import { idsOf } from '../wellness/team-context.server';
import { type CorrelationRecord, TeamForecast } from '../wellness/team-forecast.server';
import { TeamScores } from '../wellness/team-scores.server';
import { TeamStats } from '../wellness/team-stats.server';
import { weeksUpTo } from '../wellness/two-weeks';
import { ownReports, readerOf } from './access.server';
import { haveAnswered } from './answered-days.server';
import { storeReport, wellnessWeeklyReports } from './records.server';
import { type DayOrInstant, dayMeant, dayOrInstant, zoneForReport } from './report-days.server';
import { weeklyColor } from './status-colors';
import type { WellnessWeeklyReport } from './wellness-weekly-report';

interface AskedWeek {
  teamId: string;
  /** Whose day ends the week. */
  coachId: string;
  reportDate: Date;
}

export const ReportsWeeklyData = {
  /** Returns the record's id, or `undefined` when nobody has completed a survey in the week. */
  async createTeamWeeklyData({ teamId, coachId, reportDate }: AskedWeek): Promise<string | undefined> {
    // Only the ids of the players are fetched, as the roster serves just to see whether anybody
    // has answered.
    const [team, roster, timezone, teamZone] = await Promise.all([
      teams.get(teamId),
      players.find({ teams: teamId }, { fields: { _id: 1 } }),
      zoneForReport(coachId, 'reportsData.createTeamWeeklyData'),
      surveyZoneOfTeam(teamId),
    ]);
    const day = dayOf(reportDate, timezone);
    // `end` is more than a bound: it becomes the `reportDate` by which `getTeamWeeklyData` finds
    // the record.
    const [weekStart, end] = [startOfDay(addDays(day, -7), timezone), endOfDay(day, timezone)];
    if (!team || !(await haveAnswered(idsOf(roster), weekStart, end))) {
      log.error(
        `Nobody of the team ${teamId} has completed a survey from ${weekStart.toISOString()} to ${end.toISOString()}`,
      );
      return undefined;
    }
    // As in the daily record, the figures are those of the team's own coach, whoever asks.
    const ofCoach = { teamId, coachId: team.coachId };
    // What is worked out day by day goes by the team's calendar.
    const weeks = weeksUpTo(day, teamZone);
    // The correlations start from the day after the report's and cover the seven days before it:
    // for 10 March they start from 11 March and tell of 4 to 10 March. The calls don't depend on
    // one another, and a failure of one fails the build.
    const [correlations, { reportZscores }, { teamBreakdown }, participation, teamStatus, groups] = await Promise.all([
      TeamForecast.getTeamCorrelationsForCoachWeeklyReport({
        teamId,
        startingFrom: startOfDay(addDays(day, 1), teamZone),
        days: 7,
      }),
      TeamStats.getZscoresForCoachWeeklyReport({ teamId, startDate: startOfDay(addDays(day, -7), teamZone), weeks }),
      TeamScores.getTeamSummaryData({ ...ofCoach, startingFrom: weekStart, day }),
      TeamScores.getParticipationInWeek({ ...ofCoach, weeks }),
      TeamScores.getTeamStatus({ teamId, day }),
      GroupScores.getKeyScoresForAllGroups({ teamId, week: weeks.current }),
    ]);
    // Somebody has answered, but there may still be no scores to tell of. Then nothing is stored,
    // and the caller gets `undefined` as above.
    if (reportZscores.length === 0) {
      log.error(`The team ${teamId} has no scores of the questions that its weekly report tells of`);
      return undefined;
    }
    // Keyed by team and end of day alone, so coaches whose days end at the same instant share one
    // record. At most four correlations are kept. Without a team status the colour is red, since
    // `weeklyColor` takes what is missing as 0.
    return storeReport(
      wellnessWeeklyReports,
      { teamId, reportDate: end },
      {
        teamId,
        reportDate: end,
        timezone: teamZone,
        analysisGraphsArr: correlations.slice(0, 4).map(datedFrom(addDays(day, -6), teamZone)),
        reportZscores,
        teamBreakdown,
        ...participation,
        teamStatus,
        teamStatusColor: weeklyColor(teamStatus[0]?.teamAVG),
        positionalAnalysisGroups: groups ?? [],
      },
    );
  },

  /** Only the record of the very week. Without one the answer is empty. */
  async getTeamWeeklyData({
    teamId,
    coachId,
    reportDate,
  }: Omit<AskedWeek, 'reportDate'> & { reportDate: DayOrInstant }): Promise<WellnessWeeklyReport> {
    const timezone = await viewerZone({ teamId, coachId });
    // The match is on one exact instant, so this has to come out as it did when the record was
    // built. In New York 10 March 2026 ends just before 04:00 UTC on the 11th; a record built for
    // a day that ended elsewhere isn't found.
    const end = endOfDay(dayMeant(reportDate, timezone), timezone);
    return (await wellnessWeeklyReports.findOne({ teamId, reportDate: end })) ?? {};
  },
};

/** The points of a correlation are numbered from the week's first day on, and not from when it was asked for. */
function datedFrom(first: Day, zone: string): (record: CorrelationRecord) => CorrelationRecord {
  // A point's place is its distance in days from the first, so the points have to come one for
  // each day, oldest first.
  const dated = (points: CorrelationRecord['questionAGraphData']) =>
    points.map((point, place) => {
      // Counted in calendar days and not in steps of 24 hours, because a day on which the clocks
      // change has 23 or 25. From 4 March, place 2 is the start of 6 March.
      const at = startOfDay(addDays(first, place), zone);
      return { ...point, date: at, numDate: at.getTime() };
    });
  // Both questions are dated in the same way, so that points in the same place fall on the same
  // day.
  return (record) => ({
    ...record,
    questionAGraphData: dated(record.questionAGraphData),
    questionBGraphData: dated(record.questionBGraphData),
  });
}

export const wellnessWeeklyReportMethods = methods({
  createTeamWeeklyData: {
    args: { teamId: id, coachId: id, reportDate: date },
    may: ownReports,
    run: ReportsWeeklyData.createTeamWeeklyData,
    unblock: true,
    again: true,
  },
  getTeamWeeklyData: {
    args: { teamId: id, coachId: id, reportDate: dayOrInstant, pdfSig: optional(text) },
    // `readerOf` gets all the arguments, `pdfSig` among them, and reading is allowed as soon as it
    // names somebody.
    may: async (asked) => (await readerOf(asked)) !== undefined,
    run: ReportsWeeklyData.getTeamWeeklyData,
    unblock: true,
    again: true,
  },
});
