import { log } from '../../platform/log.server';
import { settings } from '../../platform/settings.server';
import { addDays, type Day, dayOf, endOfDay, startOfDay } from '../../platform/time/zones';
import { accessFor } from '../people/access';
import { getOtherCoaches } from '../people/assistants.server';
import { teams, users } from '../people/records.server';
import { mayHave } from '../reports/access.server';
import type { ReportTextRecord } from '../reports/biometric-report';
import { ReportsBiometricData } from '../reports/biometric-report.server';
import { ReportsBiometricWeeklyData } from '../reports/biometric-weekly-report.server';
import { ReportsData } from '../reports/wellness-report.server';
import { ReportsWeeklyData } from '../reports/wellness-weekly-report.server';
import { Group } from '../roster/group.server';
import { pathOf, ROUTES } from '../routes';
import { surveys } from '../surveys/records.server';
import { viewerZone } from '../surveys/survey-zones.server';
import { surveyExports } from '../wellness/survey-exports.server';
import { type Letter, letterFor } from './letters';
import type { MadeFile } from './made-files.server';
import { reportPageAt } from './printer.server';
import type { ReportToSend } from './report-mail.server';
import type { ReportKind } from './send-times';

/** Whose report is made, and the moment from which its day is counted. */
export interface Run {
  teamId: string;
  coachId: string;
  due: Date;
}

/** The same with what every report asks for. */
interface Known extends Run {
  teamName: string;
  lastName: string;
  /** The coach's, by whose days reports go. */
  timezone: string;
  /** The coach's last day that was over when the report was due. */
  yesterday: Day;
}

type Making = (known: Known) => Promise<ReportToSend | undefined>;

/**
 * How each kind of report is made. Its record is always built anew first, so that it is about the very day that the mail
 * names. Nothing comes of it where there is nothing to tell.
 */
export const reportOf: Readonly<Record<ReportKind, Making>> = {
  daily: (known) => dailyReport({ ...known, day: known.yesterday }),

  async weekly(known) {
    const { teamId, timezone, yesterday } = known;
    const made = await ReportsWeeklyData.createTeamWeeklyData({
      ...known,
      reportDate: startOfDay(yesterday, timezone),
    });
    if ((await surveys.count({ teamId, enableAutoSend: true })) === 0) {
      log.info(`surveys not enabled so no weekly report created for teamId: ${teamId}`);
      return undefined;
    }
    const path = pathOf(ROUTES.GENERATED_TEAM_WEEKLY_REPORTS, inAddress(known, yesterday));
    const letter = letterFor('weekly', { ...known, days: [addDays(yesterday, -7), yesterday] });
    return made ? printed(known, path, letter) : undefined;
  },

  biometric: (known) => biometricReport({ ...known, reportDate: startOfDay(known.yesterday, known.timezone) }),

  async biometricWeekly(known) {
    const of = { ...known, reportDate: startOfDay(known.yesterday, known.timezone), isWeekly: true };
    await ReportsBiometricWeeklyData.createTeamBiometricWeeklyData(of);
    return printed(known, await ReportsBiometricData.getReportUrl(of), ReportsBiometricData.getReportText(of));
  },

  async CSVWeeklyDump(known) {
    if (!settings().sendExternalEmail) {
      log.info('prevent sending on a non-production box');
      return undefined;
    }
    const { teamId, coachId, yesterday } = known;
    const file = await surveyExports.exportAllSurveyInstancesByDay({
      teamId,
      coachId,
      startDate: addDays(yesterday, -6),
      endDate: yesterday,
      includeNames: true,
    });
    return { coachId, ...letterFor('CSVWeeklyDump', { ...known, days: [yesterday] }), file };
  },

  surveyCompliance: (known) => complianceReport({ ...known, day: dayOf(known.due, known.timezone) }),
};

/** `undefined` when the coach no longer has the team, or one of them is gone. */
export async function knownOf(run: Run): Promise<Known | undefined> {
  const { teamId, coachId, due } = run;
  const [coach, team] = await Promise.all([users.get(coachId), teams.get(teamId)]);
  if (!coach || !team?.teamName || !(await mayHave(coach, run))) {
    log.info(`The coach ${coachId} gets no report of the team ${teamId}, which isn't the coach's`);
    return undefined;
  }
  const { teamName } = team;
  const timezone = await viewerZone(run);
  const lastName = coach.profile?.lastName || coach.username || teamName;
  return { teamId, coachId, due, teamName, lastName, timezone, yesterday: addDays(dayOf(due, timezone), -1) };
}

interface OfDay extends Known {
  day: Day;
  /** It has only the tables of the groups that an assistant looks after. */
  isOfGroups?: boolean | undefined;
  indent?: Letter['indent'];
}

async function dailyReport({ day, isOfGroups = false, indent, ...known }: OfDay) {
  const { teamId, coachId: userId, timezone } = known;
  // A day has one record, also when the coach has it sent at several hours of it.
  const made = await ReportsData.createTeamDailyReportData({ teamId, userId, reportDate: endOfDay(day, timezone) });
  if (!made) {
    log.info('No recent data from [reportsData.createTeamDailyReportData]');
    return undefined;
  }
  const query = isOfGroups ? { groupOnly: 'true', ocId: userId } : {};
  const path = pathOf(ROUTES.GENERATED_TEAM_DAILY_WELLNESS_REPORTS, inAddress(known, day), query);
  return printed(known, path, letterFor('daily', { ...known, days: [day], indent }));
}

/** Of a session, or of the day that begins at `reportDate`. */
export async function biometricReport(known: Known & { reportDate: Date; teamSessionId?: string | undefined }) {
  const { teamId, coachId: userId, reportDate, teamSessionId } = known;
  const made = await ReportsBiometricData.createTeamBiometricReportData({ teamId, userId, reportDate, teamSessionId });
  if (!made) return undefined;
  return printed(known, await ReportsBiometricData.getReportUrl(known), ReportsBiometricData.getReportText(known));
}

/** Who has answered the surveys of the day, and who hasn't; early in the morning those of the day before. */
export async function complianceReport({ day: asked, ...known }: Known & { day: Day }): Promise<ReportToSend> {
  const { teamId, coachId, teamName } = known;
  const { day, data } = await surveyExports.exportComplianceOfDay({ teamId, coachId, day: asked });
  const letter = letterFor('surveyCompliance', { ...known, days: [day], indent: [4, 0] });
  return { coachId, ...letter, file: { filename: `${teamName}_surveyCompliance_${day.slice(5)}.csv`, data } };
}

/** The letter that belongs to a report which a coach has sent at once. */
export function letterOf(known: Known, { kind, day: at }: Pick<MadeFile, 'kind' | 'day'>): ReportTextRecord {
  const { timezone } = known;
  const day = typeof at === 'string' ? at : dayOf(at, timezone);
  switch (kind) {
    case 'biometric':
    case 'biometricWeekly':
      return ReportsBiometricData.getReportText({
        ...known,
        reportDate: startOfDay(day, timezone),
        isWeekly: kind === 'biometricWeekly',
      });
    case 'weekly':
      return letterFor(kind, { ...known, days: [addDays(day, -7), day] });
    default:
      return letterFor(kind, { ...known, days: [day], indent: [6, 2] });
  }
}

interface OfToday {
  teamId: string;
  coachId: string;
  isOfGroups?: boolean;
}

/** The wellness reports that the coaches of a team get together: the head coach's, and those of the groups of assistants. */
export async function reportsOfToday({ teamId, createdBy }: { teamId: string; createdBy: string }): Promise<OfToday[]> {
  const assistants = (await getOtherCoaches({ adminCoachId: createdBy, teamId })) ?? [];
  const reports: OfToday[] = [{ teamId, coachId: createdBy }];
  for (const coach of assistants) {
    if (accessFor(coach, teamId)?.playerAccess !== 'player_groups') continue;
    const hasGroups = (await Group.getMyGroups(coach._id, teamId)).length > 0;
    if (hasGroups) reports.push({ teamId, coachId: coach._id, isOfGroups: true });
  }
  return reports;
}

export async function reportOfToday({ isOfGroups, ...of }: OfToday): Promise<ReportToSend | undefined> {
  const due = new Date();
  const known = await knownOf({ ...of, due });
  return known && dailyReport({ ...known, day: dayOf(due, known.timezone), isOfGroups, indent: [6, 0] });
}

const inAddress = ({ coachId: userId, teamId, teamName }: Known, reportDate: Day) => ({
  userId,
  teamId,
  teamName,
  reportDate,
});

function printed({ coachId }: Known, address: string, letter: ReportTextRecord): ReportToSend {
  const page = reportPageAt(address);
  if (!page) throw new Error('No report has this address');
  return { coachId, ...letter, page };
}
