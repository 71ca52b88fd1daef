import { Failure } from '../../platform/failure';
import type { IntervalGraphsRecord } from '../biometrics/interval-series.server';
import type { IntervalPointRecord } from '../biometrics/intervals.server';
import type { PeriodStatsRecord } from '../biometrics/period-stats.server';
import type { GroupDoc, TeamDoc } from '../people/roster';
import { type Zone, ZoneTimes } from '../people/time-utils';
import type { TeamSessionOverviewRecord } from '../results/session-totals.server';
import { pathOf, ROUTES } from '../routes';
import type { TeamBreakdownRecord } from '../wellness/breakdowns';
import type { LoadsById } from '../wellness/player-loads.server';
import type { ReportedPlayer } from './reported-player';
import type { StoredReport } from './stored-report';

/** What a team's sensors say of one session or of one day of its coach, as the printed report shows it. */

/** A player with packets in the session or on the day. Of who has left the team since there is only the name. */
export interface MeasuredPlayer extends Partial<ReportedPlayer> {
  _id: string;
  biometricData: PeriodStatsRecord;
  /** Absent where nothing is known of the player's health. */
  playerHealthColor?: string;
}

/** The players whom no group has stand in one of their own, without a coach. */
interface MeasuredGroup extends Omit<GroupDoc, 'players' | 'coachId'> {
  coachId?: string;
  players: MeasuredPlayer[];
}

/** By how much a player changed since the record before: 0.1 is 10 per cent more. */
export interface PlayerChangeRecord {
  avgSpeedPercentChange: number;
  totalDistancePercentChange: number;
  loadPercentChange?: number;
}

/** By the type of session. */
type ByType<T> = Record<string, T>;

/** The comparisons are there once the team has an earlier record. From 0 a change is infinite, or no number. */
export interface Changes {
  accPercentChange: number;
  decPercentChange: number;
  teamLoadPercentChange: number;
  allPlayerPercentChangeData: Record<string, ByType<PlayerChangeRecord>>;
  /** Absent for a team without groups. */
  teamGroupsPercentChangeData?: Record<string, ByType<{ loadPercentChange: number }>>;
}

/** Distances are in miles, speeds in metres per second, times in seconds, loads as people know them. */
export interface ReportsBiometricDataDoc
  extends StoredReport,
    TeamBreakdownRecord,
    IntervalGraphsRecord,
    PeriodStatsRecord,
    Partial<Changes> {
  teamId: string;
  /** `null` in the record of a day. */
  teamSessionId: string | null;
  /** The start of the coach's local day, or of the session. */
  reportDate: Date;
  avgPlayerDistance: number;
  /** The type of session for which the loads were computed. */
  biometricReportType: string;
  /** Absent where the team isn't asked how hard practice is. */
  teamChronicLoad?: number;
  currentTeamLoad: number;
  /** The mean load of a player, every five minutes. */
  teamRpeLoadArray: IntervalPointRecord[];
  /** Not a number where nothing is known of anybody's health. */
  teamStatus: number;
  teamStatusColor: string;
  teamPlayersLoad?: LoadsById;
  teamGroupsLoad?: LoadsById;
  allPlayerDocsWithBiometricData: MeasuredPlayer[];
  teamGroupsWithPlayerDocs: MeasuredGroup[];
}

/** The record as it is read. */
export interface BiometricReport extends ReportsBiometricDataDoc {
  timezone: string | null;
  teamMetrics: TeamDoc['metrics'];
  /** Of a session's record. */
  teamSessionTagData?: TeamSessionOverviewRecord;
}

type BiometricForm = 'Calyxa' | 'Halvex';

export const getBiometricFormType = (form?: number): BiometricForm => (form === 1 ? 'Halvex' : 'Calyxa');

export interface ReportPage {
  reportType?: BiometricForm;
  reportDate: Date;
  /** Whose clock tells the day. */
  timezone: Zone;
  coachId: string;
  teamId: string;
  teamName: string;
  teamSessionId?: string | undefined;
  isWeekly?: boolean;
}

/** The path of the printed page. */
export function biometricReportPath({ reportType = 'Calyxa', isWeekly = false, ...page }: ReportPage): string {
  const { reportDate, coachId, teamId, teamName, teamSessionId } = page;
  demand('getReportUrl', { reportDate, coachId, teamId, teamName });
  const pattern = isWeekly ? ROUTES.GENERATED_TEAM_BIOMETRIC_WEEKLY_REPORTS : ROUTES.GENERATED_TEAM_BIOMETRIC_REPORTS;
  return pathOf(pattern, { reportType, reportDate: dayIn(page), userId: coachId, teamId, teamName, teamSessionId });
}

interface ReportMail {
  reportType?: BiometricForm;
  lastName: string;
  teamName: string;
  reportDate: Date;
  /** Whose clock tells the day. */
  timezone: Zone;
  isWeekly?: boolean;
  /** The text is HTML then, with a link to `reportUrl` in place of an attachment. */
  includeLink?: boolean;
  reportUrl?: string;
}

export interface ReportTextRecord {
  subject: string;
  text: string;
}

/** What the mail says that brings the report. */
export function getReportText({ reportType = 'Calyxa', isWeekly = false, includeLink = false, ...mail }: ReportMail) {
  const { lastName, teamName, reportDate, reportUrl = '' } = mail;
  demand('getReportText', { lastName, teamName, reportDate });
  const name = `${isWeekly ? 'weekly ' : ''}${reportType} report for`;
  const link = inHtml(reportUrl);
  const lines = includeLink
    ? [
        `Coach ${inHtml(lastName)},`,
        '<br/><br/>',
        `Below is a link to your ${name} ${inHtml(teamName)}:`,
        '<br/><br/>',
        `<a href="${link}">${link}</a>`,
        '<br/><br/>',
        'Regards,<br/>',
        'The Brovik Team',
      ]
    : [`Coach ${lastName},`, '', `Attached is a copy of your ${name} ${teamName}.`, '', 'Regards,', 'The Brovik Team'];
  const indent = ' '.repeat(isWeekly ? 12 : 10);
  const record: ReportTextRecord = {
    subject: `${teamName} - ${isWeekly ? 'Weekly ' : ''}${reportType} Report for ${dayIn(mail)}`,
    text: lines.map((line) => `\n${line && indent + line}`).join(''),
  };
  return record;
}

const dayIn = ({ reportDate, timezone }: { reportDate: Date; timezone: Zone }): string =>
  ZoneTimes.getDateStringForTimezone({ timezone, dateObj: reportDate, dateFormatStr: 'YYYY-MM-DD' });

function demand(operation: string, given: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(given)) {
    if (!value) throw new Failure(`ReportsBiometricData.${operation} ${name} is a required parameter`);
  }
}

const entities: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

const inHtml = (text: string): string => text.replace(/[&<>"]/g, (sign) => entities[sign] ?? sign);
