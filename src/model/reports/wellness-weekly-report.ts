import type { ParticipationRecord, TeamBreakdownRecord } from '../wellness/breakdowns';
import type { GroupKeyScoresRecord } from '../wellness/group-scores.server';
import type { CorrelationRecord } from '../wellness/team-forecast.server';
import type { ReportZScore } from '../wellness/weekly-z-scores.server';
import type { StoredReport } from './stored-report';

/** What a team has answered in the week that ends with one day of its coach. It names no player. */
export interface ReportsWeeklyDataDoc extends StoredReport, ParticipationRecord {
  teamId: string;
  /** The end of the coach's local day. */
  reportDate: Date;
  /** Whose calendar tells the days of the graphs. */
  timezone: string;
  /** The four pairs of questions that moved together most. */
  analysisGraphsArr: CorrelationRecord[];
  reportZscores: ReportZScore[];
  teamBreakdown: TeamBreakdownRecord;
  teamStatus: { _id: null; teamAVG: number | null }[];
  teamStatusColor: string;
  positionalAnalysisGroups: GroupKeyScoresRecord[];
}

/** Empty where there is no record. */
export type WellnessWeeklyReport = Partial<ReportsWeeklyDataDoc>;
