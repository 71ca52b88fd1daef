import { timeAgo } from '../../platform/time/said-time';
import type { GroupDoc, PlayerDoc } from '../people/roster';
import type { QuestionTypeDoc, SurveyDoc, SurveyInstanceDoc } from '../surveys/surveys';

/** The figures of teams and groups as the coach's screens and the reports read them. */

export interface ColorCounts {
  redCount: number;
  yellowCount: number;
  greenCount: number;
}

export interface TeamBreakdownRecord extends ColorCounts {
  allCount: number;
}

export interface GroupBreakdownRecord extends ColorCounts {
  groupDoc: GroupDoc;
  blueCount: 0;
}

/** Body and mind as fractions of the highest possible scores. */
export interface MentalVsPhysicalRecord {
  body: number;
  mind: number;
}

export interface SurveyCompletionRecord {
  completePlayerCount: number;
  totalPlayerCount: number;
  totalPlayersWithRecentSurveys: number;
  /** A fraction; not a number when nobody got a survey. */
  percentComplete: number;
  incompletePlayerIds: string[];
  surveyDocs?: SurveyDoc[];
  /** The players behind `incompletePlayerIds`, by last name. */
  incompleteSiDocs: PlayerDoc[];
  totalPlayerIdsAlltime: number;
}

export interface QuestionScoreRecord {
  label: string;
  /** Each day's mean answer divided by 5, or five times "N/A". */
  scores: (number | 'N/A')[];
  /** The mean of all days divided by 5; hours of sleep are a text, and so is "N/A". */
  percentage: number | string;
  /** The initial of each day's weekday. */
  dateRange: { days: string[] };
}

export interface QuestionBreakdownRecord {
  sevenDayAverages: { _id: { question: string }; scoreAverage: number }[];
  sevenDayAveragesByDay: {
    _id: { question: string; year: number; month: number; day: number };
    scoreAverage: number;
  }[];
  questionArray: QuestionScoreRecord[];
  dateRangeLabel: string;
}

export interface ParticipationRecord {
  currentWeekParticipation: number;
  changeParticipationFromLastWeek: number;
}

/** A player who has not answered yet. */
export interface MissingPlayer extends PlayerDoc {
  /** How long ago the player last answered, such as "3 days ago". */
  lastSurvey: string;
  inCompleteSurveys?: SurveyInstanceDoc[];
  surveyDocs?: SurveyDoc[];
}

export function countColors(players: readonly Pick<PlayerDoc, 'playerColor'>[]): ColorCounts {
  const count = (color: string) => players.filter(({ playerColor }) => playerColor === color).length;
  return { redCount: count('red'), yellowCount: count('yellow'), greenCount: count('green') };
}

/** For players without a stored colour of this coach: by their mean answers, from 1 to 5. */
export function countAnswers(
  averages: ReadonlyMap<string, number>,
  warned: ReadonlySet<string> = new Set(),
): ColorCounts {
  const colors = [...averages].map(([playerId, average]) => {
    const share = average / 5;
    if (share <= 0.5 || warned.has(playerId)) return { playerColor: 'red' as const };
    return { playerColor: share <= 0.85 ? ('yellow' as const) : ('green' as const) };
  });
  return countColors(colors);
}

/** What the answer nearest to the average reads. */
export function answerLabel(average: number | undefined, type: QuestionTypeDoc | undefined): string | undefined {
  const answer = average && type?.answers.find(({ value }) => value === Math.round(average));
  return answer ? String(answer.label) : undefined;
}

/** How long ago the player last answered any survey. */
export function lastSurveyOf({ latestSurveyResponses = {} }: PlayerDoc, now = new Date()): string {
  const times = Object.values(latestSurveyResponses).map(({ updated }) => updated.getTime());
  if (times.length === 0) return 'N/A';
  // A phone's clock may be ahead.
  const latest = Math.min(Math.max(...times), now.getTime() - 1000);
  return timeAgo(new Date(latest), now);
}
