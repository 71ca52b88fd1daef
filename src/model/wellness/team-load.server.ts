import { groupBy } from '../../platform/group-by';
import { log } from '../../platform/log.server';
import { own } from '../../platform/own';
import { averageOf, rounded } from '../../platform/statistics';
import { textOfDay } from '../../platform/time/calendar';
import { daysAfter } from '../../platform/time/spans';
import { questions, surveys } from '../surveys/records.server';
import { surveyZoneOfTeam, type TeamOfViewer, viewerZone } from '../surveys/survey-zones.server';
import type { QuestionDoc } from '../surveys/surveys';
import { dailyAnswers } from './answer-sums.server';
import { sessions } from './records.server';
import type { SessionDoc } from './session-log';
import { idsOf } from './team-context.server';
import { type LocalDays, localDays } from './team-days.server';

/**
 * How hard a team trained, without any sensor: the minutes that the coach logs, times how hard the players
 * found it. Days are texts such as "03/09/2026".
 */

export interface TeamLoadRecord {
  teamLoadByDay: Record<string, number>;
  /** The load of the latest day that has one. */
  currentTeamLoad?: number | undefined;
}

/** The questions that ask how hard practice was, in stored order, and the surveys that they may be answered in. */
export async function difficultyQuestions(teamId: string): Promise<{ surveyIds: string[]; asked: QuestionDoc[] }> {
  const all = await surveys.find({ teamId }, { fields: { questions: 1 } });
  const asked = await questions.find({
    _id: { $in: [...new Set(all.flatMap((survey) => survey.questions))] },
    reportLabel: 'Practice Difficulty',
  });
  return { surveyIds: idsOf(all), asked };
}

export const viewersDays = async (team: TeamOfViewer, from: Date, days: number): Promise<LocalDays> =>
  localDays(await viewerZone(team), from, days);

/** How hard the players found each day, on average. */
export async function averageDifficulty(teamId: string, from: Date, days: number): Promise<Map<string, number>> {
  const [{ surveyIds, asked }, zone] = await Promise.all([difficultyQuestions(teamId), surveyZoneOfTeam(teamId)]);
  if (asked.length === 0) return new Map();
  const { start, end } = localDays(zone, from, days);
  const answers = await dailyAnswers({
    surveyIds,
    questionIds: idsOf(asked),
    from: start,
    to: end,
    zone,
  });
  const byDay = [...groupBy(answers, ({ day }) => day)].sort(([a], [b]) => (a < b ? -1 : 1));
  return new Map(byDay.map(([day, answered]) => [textOfDay(day), averageOf(answered)]));
}

/** Minutes by day, in the order of each day's first session. */
export function minutesByDay(logged: readonly SessionDoc[]): Map<string, number> {
  const minutes = new Map<string, number>();
  const inOrder = [...logged].sort((a, b) => a.sessionDate.getTime() - b.sessionDate.getTime());
  for (const { localSessionDate, sessionDuration } of inOrder) {
    minutes.set(localSessionDate, (minutes.get(localSessionDate) ?? 0) + sessionDuration);
  }
  return minutes;
}

/** The load of each day that has both minutes and answers. */
function loadByDay(minutes: ReadonlyMap<string, number>, difficulty: ReadonlyMap<string, number>): TeamLoadRecord {
  const loads = [...minutes].flatMap(([day, duration]): [string, number][] => {
    const average = difficulty.get(day);
    return average === undefined ? [] : [[day, rounded(duration * average)]];
  });
  return { teamLoadByDay: Object.fromEntries(loads), currentTeamLoad: loads.at(-1)?.[1] };
}

/** The load of sessions from the days up to that of `last`. */
async function loadOfSessions(teamId: string, logged: readonly SessionDoc[], last: Date, days: number) {
  // A session's day is that of the device that logged it, which can be one off the team's own.
  const difficulty = await averageDifficulty(teamId, daysAfter(last, 1), days + 2);
  return loadByDay(minutesByDay(logged), difficulty);
}

export async function teamLoad(team: TeamOfViewer, sessionDate: Date, days: number): Promise<TeamLoadRecord> {
  const { teamId } = team;
  const { start, end } = await viewersDays(team, sessionDate, days);
  const logged = await sessions.find({ teamId, sessionDate: { $gte: start, $lte: end } });
  return loadOfSessions(teamId, logged, sessionDate, days);
}

/** Keeps on each session of the last seven days, and on later ones, the load of its day. */
export async function storeTeamLoad(team: TeamOfViewer): Promise<void> {
  const { teamId } = team;
  const { start } = await viewersDays(team, new Date(), 7);
  const logged = await sessions.find({ teamId, sessionDate: { $gte: start } });
  if (logged.length > 0) await keep(logged, await loadOfSessions(teamId, logged, new Date(), 7));
}

/** The same for the sessions of one day, however long ago. */
async function storeLoadOfDay({ teamId, sessionDate, localSessionDate }: DayOfTeam): Promise<void> {
  const logged = await sessions.find({ teamId, localSessionDate });
  await keep(logged, await loadOfSessions(teamId, logged, sessionDate, 0));
}

async function keep(logged: readonly SessionDoc[], { teamLoadByDay }: TeamLoadRecord): Promise<void> {
  for (const { _id, localSessionDate, sessionTeamLoad } of logged) {
    const load = own(teamLoadByDay, localSessionDate) ?? null;
    if (load !== sessionTeamLoad) await sessions.updateOne({ _id }, { $set: { sessionTeamLoad: load } });
  }
}

type DayOfTeam = Pick<SessionDoc, 'teamId' | 'sessionDate' | 'localSessionDate'>;

/**
 * Brings the loads up to date, those of the changed days however long ago they are. A change of the log stands, whatever
 * becomes of the figures that follow from it.
 */
export async function refreshTeamLoad(team: TeamOfViewer, changed: readonly DayOfTeam[]): Promise<void> {
  try {
    await storeTeamLoad(team);
    for (const day of changed) await storeLoadOfDay(day);
  } catch (error) {
    log.error('The team load could not be worked out', error);
  }
}
