/*
 * Weighs logged training by how hard the players said it was: a load is minutes times the average
 * answer to the team's difficulty question. `loadsOfPlayers` and `loadsOfGroups` turn a team into
 * named sets of player ids and hand them to `loadsOf`, which sets each session of the last days
 * beside the usual load of the longer span. `chronicTeamLoad` gives one such usual figure for the
 * team as a whole. Days are cut in the time zone of the team's surveys, so sessions and answers
 * are read for the same local days.
 */
import { log } from '../../platform/log.server';
import { averageOf, mean, type Total } from '../../platform/statistics';
import { chronicDays } from '../acute-chronic';
import { groups } from '../people/records.server';
import { idsOfPlayersIn } from '../people/team-players.server';
import { ZoneTimes } from '../people/time-utils';
import { surveyZoneOfTeam } from '../surveys/survey-zones.server';
import { answerTotals, averageAnswers } from './answer-sums.server';
import { sessions } from './records.server';
import type { SessionDoc } from './session-log';
import { justBefore } from './survey-sums.server';
import { localDays } from './team-days.server';
import { difficultyQuestions } from './team-load.server';

/** One logged session as it weighed on a player or a group, beside the usual load of the last weeks. */
export interface RpeLoadPointRecord {
  date: Date;
  /**
   * Minutes of this session times the set's average difficulty over the short span, not the
   * difficulty of that day alone.
   */
  load: number;
  /**
   * The same in each point of one set, as it comes from the long span and not from the session.
   */
  chronicLoad: number;
  acuteChronicRatio: number;
}

export interface LoadsOf {
  teamId: string;
  /** Only names the list in the answer: sessions of every type count. */
  sessionType?: string | undefined;
  sessionDate?: Date | undefined;
  daysBackwards?: number | undefined;
}

/**
 * By player or group id, then by the session type that was asked for, which is the one inner key.
 */
export type LoadsById = Record<string, Record<string, RpeLoadPointRecord[]>>;

/** Average minutes times average difficulty over the days before and with that of `sessionDate`; 0 without either. */
export async function chronicTeamLoad(teamId: string, sessionDate: Date, days: number): Promise<number | undefined> {
  const [{ surveyIds, asked }, zone, playerIds] = await Promise.all([
    difficultyQuestions(teamId),
    surveyZoneOfTeam(teamId),
    idsOfPlayersIn(teamId),
  ]);
  // Just the first difficulty question counts, here and in `loadsOf`.
  const [question] = asked;
  if (!question) {
    log.error(`The team ${teamId} is not asked how hard practice is`);
    return undefined;
  }
  const { start, end } = localDays(zone, sessionDate, days);
  // Sessions and answers both stop short of `end`, so that neither takes in the start of the
  // following day.
  const [logged, difficulty] = await Promise.all([
    sessions.find({ teamId, sessionDate: { $gte: start, $lt: end } }),
    averageAnswers(
      { surveyIds, questionIds: [question._id], playerIds, from: start, to: justBefore(end) },
      'questionId',
    ),
  ]);
  return averageMinutes(logged) * (difficulty.get(question._id) ?? 0);
}

export async function loadsOfPlayers(asked: LoadsOf): Promise<LoadsById | undefined> {
  const playerIds = await idsOfPlayersIn(asked.teamId);
  if (playerIds.length === 0) {
    log.error(`The team ${asked.teamId} has no players`);
    return undefined;
  }
  // Each player is a set of one, so players and groups go through the same calculation.
  return loadsOf(
    playerIds.map((playerId) => [playerId, [playerId]]),
    asked,
  );
}

export async function loadsOfGroups(asked: LoadsOf): Promise<LoadsById | undefined> {
  const divided = await groups.find({ teams: asked.teamId });
  return divided.length === 0
    ? undefined
    : loadsOf(
        divided.map(({ _id, players: members }) => [_id, members]),
        asked,
      );
}

/** The loads of each set of players whose answers are there for both spans. */
async function loadsOf(
  sets: readonly [id: string, members: readonly string[]][],
  { teamId, sessionType = 'practice', sessionDate, daysBackwards = 7 }: LoadsOf,
): Promise<LoadsById | undefined> {
  const [{ surveyIds, asked }, zone] = await Promise.all([difficultyQuestions(teamId), surveyZoneOfTeam(teamId)]);
  const [question] = asked;
  if (!question) return undefined;
  // Without a date the span ends yesterday on the team's clock, not today.
  const lastDay = sessionDate ?? ZoneTimes.addDays(new Date(), -1, zone);
  const [acute, chronic] = [localDays(zone, lastDay, daysBackwards), localDays(zone, lastDay, chronicDays)];
  // Totals are kept by player and read once for all sets. A player who is in two groups therefore
  // counts in both.
  const answersWithin = ({ start, end }: { start: Date; end: Date }) =>
    answerTotals({ surveyIds, questionIds: [question._id], from: start, to: end }, 'playerId');
  const [acuteSessions, chronicSessions, acuteAnswers, chronicAnswers] = await Promise.all([
    sessions.find({ teamId, sessionDate: { $gte: acute.start, $lte: acute.end } }, { sort: { sessionDate: 1 } }),
    sessions.find({ teamId, sessionDate: { $gte: chronic.start, $lt: chronic.end } }),
    answersWithin(acute),
    answersWithin(chronic),
  ]);
  // An empty answer means that there was no session to weigh; undefined means that there is no
  // difficulty question, or no players or groups.
  if (acuteSessions.length === 0) return {};
  const usualMinutes = averageMinutes(chronicSessions);
  return Object.fromEntries(
    sets.flatMap(([id, members]) => {
      const [hard, usuallyHard] = [averageAmong(members, acuteAnswers), averageAmong(members, chronicAnswers)];
      // A set without answers in one of the spans is left out, since its loads would not be
      // numbers.
      if (Number.isNaN(hard) || Number.isNaN(usuallyHard)) return [];
      const chronicLoad = usualMinutes * usuallyHard;
      const points = acuteSessions.map((session) => {
        const load = session.sessionDuration * hard;
        // With 90 minutes and a difficulty of 4 the load is 360; usual figures of 60 minutes and 3
        // give 180, so the ratio is 2.
        return { date: session.sessionDate, load, chronicLoad, acuteChronicRatio: load / chronicLoad };
      });
      return [[id, { [sessionType]: points }]];
    }),
  );
}

/** The mean of all answers of the members; not a number when they gave none. */
const averageAmong = (members: readonly string[], answers: ReadonlyMap<string, Total>): number =>
  averageOf(members.flatMap((playerId) => answers.get(playerId) ?? []));

const averageMinutes = (logged: readonly SessionDoc[]) => mean(logged.map(({ sessionDuration }) => sessionDuration));
