/*
 * Gives out the daily wellness records and declares the two methods by which clients build and
 * read them. Reading turns the asked day into bounds on the viewer's clock, finds the team's
 * records between them and drops those that belong to another day where they were built. Each
 * remaining record then passes through `shownReport`, which takes out the players hidden from the
 * reader. The stored record is complete, so this filtering has to happen at every reading.
 */
import { date, id, optional, text } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { dayOf, endOfDay, startOfDay } from '../../platform/time/zones';
import { maySeeTeam } from '../people/access';
import { teams, users } from '../people/records.server';
import { type SeenPlayers, seenPlayers } from '../people/seen.server';
import { Group } from '../roster/group.server';
import { playersAgainstTeam } from '../roster/team';
import { viewerZone } from '../surveys/survey-zones.server';
import { idsOf } from '../wellness/team-context.server';
import { ownReports, readerOf, reportOf } from './access.server';
import { wellnessReports } from './records.server';
import { type DayOrInstant, dayMeant, dayOrInstant } from './report-days.server';
import { buildDailyRecord } from './wellness-record.server';
import type { ReportsDataDoc, WellnessReports } from './wellness-report';

interface AskedReading {
  teamId: string;
  /** Whose day it is. */
  userId: string;
  /**
   * A day or an instant; `dayMeant` makes a day of either, on the viewer's clock.
   */
  reportDate: DayOrInstant;
  /** The assistant for whose groups it is printed. */
  ocId?: string | undefined;
  /** Who reads it; the caller unless named. */
  readerId?: string | undefined;
}

export const ReportsData = {
  createTeamDailyReportData: buildDailyRecord,

  /** The day's records as the reader may see them. */
  async getTeamDailyReportData({ teamId, userId, reportDate, ocId, readerId }: AskedReading): Promise<WellnessReports> {
    const timezone = await viewerZone({ teamId, coachId: userId });
    const day = dayMeant(reportDate, timezone);
    // A refusal in `groupsOf` fails the whole reading, so no records are given out beside it.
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
    // Sorted with the latest first, the record in place 0 is the latest, and it alone carries the
    // groups. For the others `false` is spread, which adds nothing.
    return { timezone, data: data.map((report, place) => ({ ...report, ...(place === 0 && { groupsForCoach }) })) };
  },
};

async function groupsOf(assistantId: string, teamId: string): Promise<string[]> {
  const [user, team] = await Promise.all([users.get(assistantId), teams.get(teamId)]);
  // An unknown user or team gets the same answer as a missing right.
  if (!user || !team || !maySeeTeam(user, team)) throw new Failure(403, 'The coach has no access to the team');
  return idsOf(await Group.getMyGroups(assistantId, teamId));
}

/** Without the players whom the reader isn't to see. What is said of the team and its groups stays. */
const shownReport = (report: ReportsDataDoc, seen: SeenPlayers): ReportsDataDoc => {
  const shown = report.teamPlayerDocsWithMoreStats.filter(({ _id }) => seen.has(_id));
  const { surveyCompletion } = report;
  // The spread passes on whatever isn't named below, so a new field that tells of single players
  // needs its own filter here. The scatter plot is worked out again from all players, with `seen`
  // only picking the points, so that the distances are still those from the whole team. `seen.has`
  // is handed over bare, which the `has` of a plain `Set` would not survive.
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

export const wellnessReportMethods = methods({
  createTeamDailyReportData: {
    args: { teamId: id, userId: id, reportDate: date, startingFrom: optional(date) },
    // Building is checked by `ownReports`, reading by `readerOf`, which also tells who the reader
    // is.
    may: (asked) => ownReports(reportOf(asked)),
    run: ReportsData.createTeamDailyReportData,
    unblock: true,
    again: true,
  },
  getTeamDailyReportData: {
    args: { teamId: id, userId: id, reportDate: dayOrInstant, ocId: optional(id), pdfSig: optional(text) },
    may: async (asked) => (await readerOf(reportOf(asked))) !== undefined,
    // `may` only answers yes or no, so the reader is worked out again here. It decides which
    // players stay in the answer.
    run: async (asked) => ReportsData.getTeamDailyReportData({ ...asked, readerId: await readerOf(reportOf(asked)) }),
    unblock: true,
    again: true,
  },
});
