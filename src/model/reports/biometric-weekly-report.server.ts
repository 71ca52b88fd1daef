/*
 * Builds and reads the record of a team's load in the week up to a coach's day. Building turns the
 * instant asked for into a day by the coach's clock, has `weeksOfTeam` sum the packets of the
 * present roster and hands the figures to `storeReport`. Reading finds the day's record again by
 * the same start of day, then cuts the lists of players down to those the reader may see. Both
 * paths need the coach's timezone and fail without one.
 */
import { date, id, optional, text } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { dayOf, startOfDay } from '../../platform/time/zones';
import { weeksOfTeam } from '../biometrics/team-weeks.server';
import { players, teams } from '../people/records.server';
import { seenPlayers } from '../people/seen.server';
import { idsOf } from '../wellness/team-context.server';
import { ownReports, readerOf } from './access.server';
import type { BiometricWeeklyReport } from './biometric-weekly-report';
import { biometricWeeklyReports, storeReport } from './records.server';
import { type DayOrInstant, dayMeant, dayOrInstant, zoneForReport } from './report-days.server';
import { reportedPlayer } from './reported-player';

interface AskedWeek {
  teamId: string;
  /** Whose day ends the week. */
  coachId: string;
  reportDate: Date;
}

interface AskedReading extends Omit<AskedWeek, 'reportDate'> {
  reportDate: DayOrInstant;
  /** Who reads it; the caller unless named. */
  readerId?: string | undefined;
}

export const ReportsBiometricWeeklyData = {
  /** Returns the record's id: there is one also of a week without packets. */
  async createTeamBiometricWeeklyData({ teamId, coachId, reportDate: at }: AskedWeek): Promise<string | undefined> {
    // None of the three depends on another. A coach without a timezone makes the whole call fail,
    // even where the team doesn't exist; a missing team alone gives `undefined`.
    const [team, roster, timezone] = await Promise.all([
      teams.get(teamId),
      players.find({ teams: teamId }),
      zoneForReport(coachId, 'reportsBiometricWeeklyData.createTeamBiometricWeeklyData'),
    ]);
    if (!team) return undefined;
    const day = dayOf(at, timezone);
    // Asked at 02:00 UTC on 10 March 2026 for a coach in New York, the day is "2026-03-09" and the
    // key holds 04:00 UTC on the 9th. Building again on that day thus replaces the coach's record
    // instead of adding one.
    const key = { teamId, coachId, reportDate: startOfDay(day, timezone) };
    const weeks = await weeksOfTeam({ teamId, playerIds: idsOf(roster), day });
    return storeReport(biometricWeeklyReports, key, {
      ...key,
      timezone,
      ...weeks,
      playerDocs: roster.map(reportedPlayer),
    });
  },

  /** The day's newest record, whichever coach of the team has had it built, as the reader may see it. */
  async getTeamBiometricWeeklyData(asked: AskedReading): Promise<BiometricWeeklyReport | undefined> {
    const { teamId, coachId, reportDate, readerId } = asked;
    const timezone = await zoneForReport(coachId, 'reportsBiometricWeeklyData.getTeamBiometricWeeklyData');
    // `coachId` only gives the timezone here and isn't part of the selector, which is why records
    // of other coaches match, provided that their day starts at the same instant.
    const [report, team, seen] = await Promise.all([
      biometricWeeklyReports.findOne(
        { teamId, reportDate: startOfDay(dayMeant(reportDate, timezone), timezone) },
        { sort: { builtAt: -1 } },
      ),
      teams.get(teamId),
      seenPlayers({ teamId, coachId: readerId }),
    ]);
    if (!report || !team) return undefined;
    const { perPlayerData, playerDocs } = report;
    // Only the two lists by player are filtered. The totals and graphs of the team still count the
    // players who are left out.
    const isSeen = ({ _id }: { _id: string }) => seen.has(_id);
    return {
      ...report,
      perPlayerData: { ...perPlayerData, playerData: perPlayerData.playerData.filter(isSeen) },
      playerDocs: playerDocs.filter(isSeen),
      teamMetrics: team.metrics,
    };
  },
};

const ofWeek = { teamId: id, coachId: id };

export const biometricWeeklyReportMethods = methods({
  createTeamBiometricWeeklyData: {
    args: { ...ofWeek, reportDate: date },
    may: ownReports,
    run: ReportsBiometricWeeklyData.createTeamBiometricWeeklyData,
    unblock: true,
    again: true,
  },
  getTeamBiometricWeeklyData: {
    args: { ...ofWeek, reportDate: dayOrInstant, pdfSig: optional(text) },
    // `readerOf` answers twice: here whether anybody may read, and in `run` whose view of the
    // players applies.
    may: async (asked) => (await readerOf(asked)) !== undefined,
    run: async (asked) =>
      ReportsBiometricWeeklyData.getTeamBiometricWeeklyData({ ...asked, readerId: await readerOf(asked) }),
    unblock: true,
    again: true,
  },
});
