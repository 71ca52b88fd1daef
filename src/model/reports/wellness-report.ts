import type { RecentCommentRecord } from '../messages/survey-comments.server';
import type { GroupDoc } from '../people/roster';
import type { PlayerGroupScoreRecord } from '../scores/player-group-scores.server';
import type { MentalVsPhysicalRecord, SurveyCompletionRecord, TeamBreakdownRecord } from '../wellness/breakdowns';
import type { ZScoreRangeRecord } from '../wellness/team-z-scores.server';
import type { ReportedPlayer } from './reported-player';
import type { StoredReport } from './stored-report';

/** How a team's players are on one day of their coach, by what they have answered. */

type Period = 'oneDayAverage' | 'threeDayAverage' | 'sevenDayAverage' | 'twentyOneDayAverage';

/** Shares of the best possible score, not a number where nobody has answered, with their colours. */
export type AverageStats = Record<Period, number> & Record<`${Period}Color`, string>;

interface TeamWellnessStats extends AverageStats {
  teamStatus: number;
  teamStatusColor: string;
}

/** What a report adds to a player. */
interface Wellness {
  playerScoresArr: (PlayerGroupScoreRecord & { questionColor: string })[];
  /** The latest of the day. */
  playerComment?: string;
  playerColor: string;
}

export type WellnessPlayer = Omit<ReportedPlayer, 'playerColor'> & Wellness;

export type WellnessGroupPlayer = Pick<
  ReportedPlayer,
  '_id' | 'playerHealth' | 'lastName' | 'scoreDetail' | 'coachWarning'
> &
  Wellness;

/** The players whom no group has stand in one of their own, without a coach. */
export interface WellnessGroup extends Omit<GroupDoc, 'players' | 'coachId'> {
  coachId?: string;
  players: WellnessGroupPlayer[];
  /** Earlier records have none of the players whom no group has. */
  groupStats?: AverageStats;
}

interface ScatterPoint {
  x: number;
  y: number;
  label?: string;
  size: number;
  shape: 'circle';
}

/** A list of one, as the chart takes it. */
export type ScatterSeries = { key: string; color: string; values: ScatterPoint[] }[];

/** Without phone numbers. */
type ReportedCompletion = Omit<SurveyCompletionRecord, 'incompleteSiDocs'> & {
  incompleteSiDocs: ReportedPlayer[];
};

export interface ReportsDataDoc extends StoredReport, ZScoreRangeRecord {
  teamId: string;
  /** The instant for which it was built. */
  reportDate: Date;
  /** Whose clock told the day. */
  timezone: string;
  /** Whose calendar the scored days are of. Earlier records went by the coach's. */
  teamZone?: string;
  teamStats: TeamWellnessStats;
  teamGroupsWithPlayerDocs: WellnessGroup[];
  teamPlayerDocsWithMoreStats: WellnessPlayer[];
  playersVsTeamScatterPlotData: ScatterSeries;
  groupsVsTeamScatterPlotData: ScatterSeries;
  teamBreakdown: TeamBreakdownRecord;
  mentalVsPhysical: MentalVsPhysicalRecord | null;
  surveyCompletion: ReportedCompletion;
  recentTeamComments: RecentCommentRecord[] | null;
}

/** The records of one day as they are read, the latest first. */
export interface WellnessReports {
  timezone: string | null;
  data: (ReportsDataDoc & {
    /** In the first one: the groups of the assistant for whom it is printed. */
    groupsForCoach?: string[];
  })[];
}
