import { DateTime } from 'luxon';
import { log } from '../../platform/log.server';
import { Coach } from '../roster/coach.server';
import { questions, surveys } from '../surveys/records.server';
import type { QuestionDoc } from '../surveys/surveys';
import { type DayNumber, dailyAnswers, instantOf } from './daily-averages.server';
import { sessions } from './records.server';
import type { SessionDoc } from './session-log';
import { rounded } from './statistics';
import { idsOf } from './team-context.server';
import { type LocalDays, localDays, zoneOfTeam } from './team-days.server';

/**
 * How hard a team trained, without any sensor: the minutes that the coach logs, times how hard the players
 * found it. Days are texts such as "03/09/2026".
 */

export interface TeamOfViewer {
  teamId: string;
  /** Whose clock says on which day a session was; without a zone of its own the team's counts. */
  coachId?: string | undefined;
}

export interface TeamLoadRecord {
  teamLoadByDay: Record<string, number>;
  /** The load of the latest day that has one. */
  currentTeamLoad?: number | undefined;
}

export const textOfDay = (day: DayNumber): string => DateTime.fromJSDate(instantOf(day)).toUTC().toFormat('MM/dd/yyyy');

/** The questions that ask how hard practice was, in stored order, and the surveys that they may be answered in. */
export async function difficultyQuestions(teamId: string): Promise<{ surveyIds: string[]; asked: QuestionDoc[] }> {
  const all = await surveys.find({ teamId }, { fields: { questions: 1 } });
  const asked = await questions.find({
    _id: { $in: [...new Set(all.flatMap((survey) => survey.questions))] },
    reportLabel: 'Practice Difficulty',
  });
  return { surveyIds: idsOf(all), asked };
}

export async function viewersDays({ teamId, coachId }: TeamOfViewer, from: Date, days: number): Promise<LocalDays> {
  const zone = coachId ? await Coach.getTimezoneForCoach(coachId) : undefined;
  return localDays(zone ?? (await zoneOfTeam(teamId)), from, days);
}

/** How hard the players found each day, on average. */
export async function averageDifficulty(teamId: string, from: Date, days: number): Promise<Map<string, number>> {
  const [{ surveyIds, asked }, zone] = await Promise.all([difficultyQuestions(teamId), zoneOfTeam(teamId)]);
  if (asked.length === 0) return new Map();
  const { start, end, offset } = localDays(zone, from, days);
  const answers = await dailyAnswers({
    surveyIds,
    questionIds: idsOf(asked),
    by: 'instanceCreated',
    from: start,
    to: end,
    offset,
  });
  const sums = new Map<DayNumber, { total: number; count: number }>();
  for (const { day, average, count } of answers) {
    const { total = 0, count: before = 0 } = sums.get(day) ?? {};
    sums.set(day, { total: total + average * count, count: before + count });
  }
  return new Map(
    [...sums].sort(([a], [b]) => a - b).map(([day, { total, count }]) => [textOfDay(day), rounded(total / count, 10)]),
  );
}

/** Minutes by day, in the order of each day's first session. */
export function minutesByDay(logged: readonly SessionDoc[]): Map<string, number> {
  const minutes = new Map<string, number>();
  for (const { localSessionDate, sessionDuration } of [...logged].sort(bySessionDate)) {
    minutes.set(localSessionDate, (minutes.get(localSessionDate) ?? 0) + sessionDuration);
  }
  return minutes;
}

export const bySessionDate = (a: SessionDoc, b: SessionDoc) => a.sessionDate.getTime() - b.sessionDate.getTime();

/** The load of each day that has both minutes and answers. */
export function loadByDay(
  minutes: ReadonlyMap<string, number>,
  difficulty: ReadonlyMap<string, number>,
): TeamLoadRecord {
  const loads = [...minutes].flatMap(([day, duration]): [string, number][] => {
    const average = difficulty.get(day);
    return average === undefined ? [] : [[day, rounded(duration * average)]];
  });
  return { teamLoadByDay: Object.fromEntries(loads), currentTeamLoad: loads.at(-1)?.[1] };
}

export async function teamLoad(team: TeamOfViewer, sessionDate: Date, days: number): Promise<TeamLoadRecord> {
  const { start, end } = await viewersDays(team, sessionDate, days);
  const [logged, difficulty] = await Promise.all([
    sessions.find({ teamId: team.teamId, sessionDate: { $gte: start, $lte: end } }),
    averageDifficulty(team.teamId, sessionDate, days),
  ]);
  return loadByDay(minutesByDay(logged), difficulty);
}

/**
 * Keeps on each session of the last seven days, and on later ones, the load of its day. The answers of all
 * these days are read at once.
 */
export async function storeTeamLoad(team: TeamOfViewer): Promise<void> {
  const { teamId } = team;
  const { start } = await viewersDays(team, new Date(), 7);
  const logged = await sessions.find({ teamId, sessionDate: { $gte: start } });
  const latest = [...logged].sort(bySessionDate).at(-1);
  if (!latest) return;
  const days = Math.ceil((latest.sessionDate.getTime() - start.getTime()) / (24 * 60 * 60 * 1000)) + 1;
  const { teamLoadByDay } = loadByDay(minutesByDay(logged), await averageDifficulty(teamId, latest.sessionDate, days));
  for (const { _id, localSessionDate, sessionTeamLoad } of logged) {
    const load = teamLoadByDay[localSessionDate] ?? null;
    if (load !== sessionTeamLoad) await sessions.updateOne({ _id }, { $set: { sessionTeamLoad: load } });
  }
}

/** A change of the log stands, whatever becomes of the figures that follow from it. */
export async function refreshTeamLoad(team: TeamOfViewer): Promise<void> {
  await storeTeamLoad(team).catch((error) => log.error('The team load could not be worked out', error));
}
