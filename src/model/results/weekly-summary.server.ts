import { groupBy } from '../../platform/group-by';
import { mean, rounded } from '../../platform/statistics';
import { sundayOf } from '../../platform/time/calendar';
import { addDays, dayOf } from '../../platform/time/zones';
import { BiometricsConversion } from '../biometrics/conversion.server';
import { teams } from '../people/records.server';
import { type CachedSession, cachedSessions } from './cached-sessions.server';
import type { SessionSummaryRecord } from './summaries';

/** What a player did on average in the sessions of a week. */
export interface WeekRecord {
  /** Its Sunday, such as "03/08". */
  firstDayOfWeekLabel: string;
  /** In the team's unit. */
  avgDistance: number;
  avgLoad: number;
  avgJumps: number;
  avgExplosiveMovements: number;
}

export interface WeeklySummaryInfoRecord {
  summaryData: WeekRecord[];
}

/** A season's worth, and as many bars as a chart can show. */
const weeks = 26;

/** The weeks with sessions, from the first to the last. One without any in between has none to compare. */
export async function getWeeklySummaryInfo({ teamId }: { teamId: string }): Promise<WeeklySummaryInfoRecord> {
  const from = new Date(addDays(dayOf(Date.now(), 'UTC'), -7 * weeks));
  const [teamDoc, sessions] = await Promise.all([
    teams.get(teamId),
    cachedSessions({ teamId, by: 'completedAt', from }),
  ]);
  const byWeek = groupBy(sessions, ({ day }) => sundayOf(day));
  const summaryData = [...byWeek].map(([sunday, ofWeek]): WeekRecord => {
    const average = (figure: keyof SessionSummaryRecord) => rounded(meanOf(ofWeek, figure), 2);
    const distance = meanOf(ofWeek, 'avgDistance');
    return {
      firstDayOfWeekLabel: sunday.slice(5).replace('-', '/'),
      avgDistance: BiometricsConversion.convertToTeamDistanceValue({ teamDoc, distance }) ?? rounded(distance, 2),
      avgLoad: average('avgLoad'),
      avgJumps: average('avgNumJumps'),
      avgExplosiveMovements: average('avgExplosiveMovements'),
    };
  });
  return { summaryData };
}

const meanOf = (sessions: readonly CachedSession[], figure: keyof SessionSummaryRecord): number =>
  mean(sessions.map(({ sessionData }) => sessionData?.[figure] ?? undefined));
