import type { TeamDoc } from '../people/roster';
import type { ReportedPlayer } from './reported-player';
import type { StoredReport } from './stored-report';

/** A team's load over the week up to one day, from its packets. Distances are in miles, loads as people know them. */

interface Totals {
  totalDistance: number;
  accZone4And5: number;
  decZone4And5: number;
  distanceZone4And5: number;
}

/** Which packets were summed. Both ends are included. */
interface Range {
  /** `null` stands for all, also those outside sessions. */
  teamSessionTypes: string[] | null;
  startDate: Date;
  endDate: Date;
}

/** Without packets of that kind the totals are absent. */
export interface WeekTotalsRecord extends Partial<Totals>, Range {
  hasStats: boolean;
  weeklyPlayerLoad?: number;
}

interface DayTotalsRecord extends Totals {
  /** Such as "3/9/26". */
  date: string;
  totalTeamLoad: number;
}

interface WeeksTotalsRecord extends Totals {
  /** The number of the week in the year. */
  week: string;
  totalTeamLoad: number;
}

interface PlayerTotalsRecord extends Totals {
  /** The player's id. */
  _id: string;
  traditionalPlayerLoad: number;
}

interface Ratio {
  /** Such as "03/09/2026". */
  formattedDate: string;
  /** 0 where the last three weeks had no load. */
  ratio: number;
}

interface DailyRatioRecord extends Ratio {
  acuteDaily: number;
  chronicDaily: number;
}

interface WeeklyRatioRecord extends Ratio {
  weekNumber: number;
  acuteWeekly: number;
  chronicWeekly: number;
}

export interface ReportsBiometricWeeklyDataDoc extends StoredReport {
  teamId: string;
  timezone: string;
  coachId: string;
  /** The start of the coach's local day. */
  reportDate: Date;
  practiceOnly: WeekTotalsRecord;
  practiceAndGame: WeekTotalsRecord;
  perPlayerData: { playerData: PlayerTotalsRecord[] } & Range;
  acuteChronicAverages: { ratios: DailyRatioRecord[] } & Range;
  acuteChronicWeeklyAverages: { ratios: WeeklyRatioRecord[] } & Range;
  teamByDayGraphData: DayTotalsRecord[];
  teamByWeekGraphData: WeeksTotalsRecord[];
  playerDocs: ReportedPlayer[];
}

/** The record as it is read. */
export interface BiometricWeeklyReport extends ReportsBiometricWeeklyDataDoc {
  teamMetrics: TeamDoc['metrics'];
}
