import { DateTime } from 'luxon';
import type { GroupDoc, PlayerDoc } from '../roster/roster';
import type { QuestionDoc, QuestionTypeDoc, SurveyDoc, SurveyInstanceDoc } from '../surveys/surveys';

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
  /** The mean of all days divided by 5; hours of sleep are a text. */
  percentage: number | string | 'N/A'[];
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

/** The highest body and mind scores that the surveys allow on average. */
export function highestGroupScores(
  surveys: readonly SurveyDoc[],
  questions: readonly QuestionDoc[],
): MentalVsPhysicalRecord {
  const highest = (group: string) =>
    questions
      .filter(({ questionGroup }) => questionGroup === group)
      .reduce((total, { weight }) => total + (5 * weight) / surveys.length, 0);
  return { body: highest('body'), mind: highest('mind') };
}

export const weekdayInitial = (day: Date): string => 'SMTWTFS'.charAt(day.getUTCDay());

/** Such as "Mon 3/9 - Mon 3/16", on the server's clock. */
export const dateRangeLabel = (start: Date, end: Date): string =>
  [start, end].map((date) => DateTime.fromJSDate(date).toUTC().toFormat('ccc L/d', { locale: 'en-US' })).join(' - ');

/** Hours of sleep are shown as the answer reads, not as a share. */
export function sleepLabel(average: number, type: QuestionTypeDoc | undefined): string | undefined {
  const answer = type?.answers.find(({ value }) => value === Math.round(average));
  return answer && String(answer.label);
}

/** How long ago the player last answered any survey. */
export function lastSurveyOf({ latestSurveyResponses = {} }: PlayerDoc, now = new Date()): string {
  const times = Object.values(latestSurveyResponses).map(({ updated }) => updated.getTime());
  if (times.length === 0) return 'N/A';
  const latest = DateTime.fromMillis(Math.min(Math.max(...times), now.getTime()));
  return latest.toRelative({ base: DateTime.fromJSDate(now), locale: 'en' }) ?? 'N/A';
}
