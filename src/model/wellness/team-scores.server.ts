/*
 * Answers a coach's questions about one team: health, daily scores, survey participation and who
 * still has surveys open. The methods take one of two paths. Those about players and sent surveys
 * read a team context first and pass it to the figures shared with the home screen; those about
 * scores per day turn `startingFrom` and `days` into whole days of the team's zone and pass these
 * to the summing helpers. The results are then reshaped into records, often with an `_id` of their
 * own. The table at the end opens some of the methods to pages under one access rule.
 */
import { date, id, number, optional } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { log } from '../../platform/log.server';
import { averageOf, mean } from '../../platform/statistics';
import { dateOf, type Span } from '../../platform/time/calendar';
import { daysAfter, daysAgo } from '../../platform/time/spans';
import { toText } from '../../platform/values';
import type { PlayerDoc } from '../people/roster';
import { Group } from '../roster/group.server';
import { scaleOfSurveys } from '../scores/scored-surveys.server';
import { surveyInstances, surveys } from '../surveys/records.server';
import { newestFirst } from '../surveys/survey';
import { surveyZoneOfTeam } from '../surveys/survey-zones.server';
import { askingCoachOfTeam } from './access.server';
import { dailyAnswers } from './answer-sums.server';
import {
  lastSurveyOf,
  type MentalVsPhysicalRecord,
  type MissingPlayer,
  type ParticipationRecord,
  type QuestionBreakdownRecord,
  type SurveyCompletionRecord,
  type TeamBreakdownRecord,
} from './breakdowns';
import { questionBreakdown } from './question-breakdown.server';
import { completedShare, dailyScores, justBefore, meanScores } from './survey-sums.server';
import {
  askingCoach,
  contextOf,
  headCoach,
  idsOf,
  playersOn,
  type TeamOfCoach,
  type TeamOnDay,
} from './team-context.server';
import { localDays, rangeAndOffset } from './team-days.server';
import { bodyAndMindOf, colorsOf, completionOf, homeSummary, type Since, wellnessSummary } from './team-summary.server';
import type { TwoWeeks } from './two-weeks';

/**
 * The days run backwards: `startingFrom` is where they end, not where they begin. It defaults to
 * now and `days` to 7 wherever this is used.
 */
interface LastDays {
  teamId: string;
  days?: number;
  startingFrom?: Date;
}

/** How a team is doing: what the coach's home screen, the team's reports and the analyses ask. */
export const TeamScores = {
  getTeamBreakDown: async (team: Since): Promise<TeamBreakdownRecord> => colorsOf(await contextOf(team), team),

  async getTeamStatus(of: TeamOnDay): Promise<{ _id: null; teamAVG: number | null }[]> {
    const team = await playersOn(of);
    // Players without a stored health are left out of the mean instead of counting as 0, while a
    // real 0 stays in: 80, none and 60 give 70.
    const known = team.flatMap(({ playerHealth }) => playerHealth ?? []);
    // Two kinds of empty are kept apart: a team without players gives no row, one whose players
    // have no health yet gives a row with null.
    return team.length === 0 ? [] : [{ _id: null, teamAVG: known.length > 0 ? mean(known) : null }];
  },

  getTeamMentalVsPhysical: async (team: Since): Promise<MentalVsPhysicalRecord | null> =>
    bodyAndMindOf(await contextOf(team), team),

  /** The whole days before the day of `startingFrom`, in the team's zone. */
  async calculateRangeAndOffset({ teamId, startingFrom = new Date(), days = 7 }: LastDays) {
    const range = localDays(await surveyZoneOfTeam(teamId), startingFrom, days);
    // Counting from the last midnight keeps the day of `startingFrom` itself out. The method of
    // the same name in TeamStats passes the end of the range instead and so includes that day.
    return rangeAndOffset(range, range.lastMidnight);
  },

  async getTeamAverageByDay(range: LastDays) {
    // `all` is split off because the helper wants a scale made from the surveys; the rest goes on
    // unchanged as its range and zone.
    const { all, ...span } = await teamSpan(range);
    const scores = await dailyScores({ ...span, scale: await scaleOfSurveys(all) });
    return scores.map(({ day, ...averages }) => ({ _id: dateOf(day), ...averages }));
  },

  async getTeamAverageByQuestionByDay({ questionIds, ...range }: LastDays & { questionIds?: readonly string[] }) {
    const { all, ...span } = await teamSpan(range);
    // An empty list of questions is turned into undefined, which means no filter. Passed on as it
    // is, it would ask for the answers to no question at all.
    const answers = await dailyAnswers({
      ...span,
      surveyIds: idsOf(all),
      questionIds: questionIds?.length ? questionIds : undefined,
    });
    // Each row is already the total of one question on one day, so averaging it alone gives that
    // day's figure. `sIds` carries the survey instances behind it.
    return answers.map((answered) => ({
      _id: { question: answered.question, ...dateOf(answered.day) },
      scoreAverage: averageOf([answered]),
      sIds: answered.instances,
    }));
  },

  async getTeamAverageForRange(range: LastDays): Promise<{ _id: null; score: number }[]> {
    const { all, from, to } = await teamSpan(range);
    // This helper takes the start as `after`, so the bound is moved to just before the first
    // midnight to keep that very instant in the range.
    const means = await meanScores({ scale: await scaleOfSurveys(all), after: justBefore(from), until: to });
    // No means at all give an empty list. Means without a score give a row with 0, which a reader
    // can't tell from a real score of 0.
    return means ? [{ _id: null, score: means.score ?? 0 }] : [];
  },

  /** The completed share of the last week's surveys, and how it differs from the week before. */
  getTeamWeeklyParticipation({ startingFrom = new Date(), ...team }: Since): Promise<ParticipationRecord> {
    // Both weeks share one boundary, so they leave no gap: for 15 March the later one begins at 8
    // March and the earlier one runs from 1 to 8 March.
    const [lastWeek, weekBefore] = [daysAfter(startingFrom, -7), daysAfter(startingFrom, -14)];
    return participation(team, { after: lastWeek }, { after: weekBefore, until: lastWeek });
  },

  /** The same of a week that is over. */
  getParticipationInWeek({ weeks: { current, last }, ...team }: TeamOfCoach & { weeks: TwoWeeks }) {
    // A span includes its `from`, while the share is asked with `after`; hence the step to just
    // before it.
    const within = ({ from, to }: Span) => ({ after: justBefore(from), until: to });
    return participation(team, within(current), within(last));
  },

  // `days` only has an effect together with `startingFrom`. Without that, completionOf looks at
  // the last day.
  getNumberOfPlayersWithIncompleteSurveys: async (team: Since & { days?: number }): Promise<SurveyCompletionRecord> =>
    completionOf(await contextOf(team), team),

  async getTeamBreakDownByQuestion({
    startDate = new Date(),
    days = 7,
    ...team
  }: TeamOfCoach & { startDate?: Date; days?: number }): Promise<QuestionBreakdownRecord> {
    const [{ sentSurveys }, zone] = await Promise.all([contextOf(team), surveyZoneOfTeam(team.teamId)]);
    return questionBreakdown({ surveys: sentSurveys, from: daysAfter(startDate, -days), to: startDate, zone });
  },

  /** The last day's unanswered surveys, by player and by group. `otherDocs` can take a copy of what they have taken already. */
  async getPlayersMissingSurveys(team: TeamOfCoach) {
    const context = await contextOf(team);
    // Only players in the context's `seen` set can get into `otherDocs`, and only their open
    // surveys are read.
    const seen = context.teamPlayers.filter(({ _id }) => context.seen.has(_id));
    const [{ incompleteSiDocs, surveyDocs }, open, groupDocs] = await Promise.all([
      completionOf(context, team),
      surveyInstances.find(
        { playerId: { $in: idsOf(seen) }, complete: false, created: { $gt: daysAgo(1) } },
        newestFirst,
      ),
      Group.getMyGroups(askingCoach(team.coachId), team.teamId),
    ]);
    // The open surveys are matched by player alone, so the list can hold instances of surveys that
    // aren't among this team's.
    const withOpen = (player: PlayerDoc): MissingPlayer => ({
      ...player,
      lastSurvey: lastSurveyOf(player),
      inCompleteSurveys: open.filter(({ playerId }) => playerId === player._id),
      surveyDocs,
    });
    const playerDocs = incompleteSiDocs.map(withOpen);
    const [late, ofTeam] = [new Set(idsOf(incompleteSiDocs)), new Set(idsOf(context.surveys))];
    // Here the survey does matter: a player counts only with an open instance of one of the
    // context's surveys. If A and B both have one and A is in `incompleteSiDocs`, A goes to
    // `playerDocs` and B to `otherDocs`, so nobody is in both.
    const others = new Set(open.flatMap(({ playerId, surveyId }) => (ofTeam.has(surveyId) ? playerId : [])));
    // In each group the player ids give way to short records of those in `playerDocs`. Players
    // from `otherDocs` don't appear there, and a group without late players stays with an empty
    // list.
    return {
      playerDocs,
      otherDocs: seen.filter(({ _id }) => others.has(_id) && !late.has(_id)).map(withOpen),
      groupDocs: groupDocs.map((group) => ({
        ...group,
        players: playerDocs
          .filter(({ _id }) => group.players.includes(_id))
          .map(({ firstName, lastName, cellPhone, playerNumber, lastSurvey }) => ({
            firstName,
            lastName,
            cellPhone,
            playerNumber,
            lastSurvey,
          })),
      })),
    };
  },

  /** The wellness part of the summary, as the weekly report reads it. */
  async getTeamSummaryData(team: Since) {
    log.info(`[teamscores] getTeamSummaryData ${toText(team)}`);
    return wellnessSummary(team);
  },

  /** All that the coach's home screen shows. */
  async getSummaryOfHome(team: Parameters<typeof homeSummary>[0]) {
    log.info('gets summary data');
    return homeSummary(team);
  },
};

async function participation(
  { teamId, coachId }: TeamOfCoach,
  ...weeks: readonly [current: AskedShare, last: AskedShare]
): Promise<ParticipationRecord> {
  // The coach has to be known before the surveys are read, since the query matches on it. Only
  // surveys that are sent automatically count, and only their ids are needed.
  const coach = await headCoach(coachId, teamId);
  const [sent, zone] = await Promise.all([
    surveys.find({ coach, teamId, enableAutoSend: true }, { fields: { _id: 1 } }),
    surveyZoneOfTeam(teamId),
  ]);
  // Promise.all keeps the order of `weeks`, so the current one comes first. A share that comes
  // back undefined becomes NaN, and the change then is NaN too.
  const [current = Number.NaN, last = Number.NaN] = await Promise.all(
    weeks.map((week) => completedShare({ surveyIds: idsOf(sent), zone, ...week })),
  );
  // The change is a plain difference, not a ratio: 0.75 after 0.5 gives 0.25, and a negative value
  // means a decline.
  return { currentWeekParticipation: current, changeParticipationFromLastWeek: current - last };
}

type AskedShare = Pick<Parameters<typeof completedShare>[0], 'after' | 'until'>;

/** All surveys of the team, over the days before the day of `startingFrom`. */
async function teamSpan({ teamId, startingFrom = new Date(), days = 7 }: LastDays) {
  const [all, zone] = await Promise.all([surveys.find({ teamId }), surveyZoneOfTeam(teamId)]);
  const { start, lastMidnight } = localDays(zone, startingFrom, days);
  return { all, from: start, to: lastMidnight, zone };
}

const team = { teamId: id, coachId: optional(id), startingFrom: optional(date) };
/**
 * Spread into each entry below, so one access check covers them all. An entry added without it
 * would go without that check.
 */
const read = { may: askingCoachOfTeam, unblock: true, again: true } as const;

/**
 * Methods are handed over detached from their object, so they must not rely on `this`. Note that
 * `getTeamSummaryData` here runs getSummaryOfHome, not the method that shares its name.
 */
export const teamScoresMethods = methods({
  getTeamBreakDownByQuestion: {
    args: team,
    ...read,
    // Only the two ids are passed on, so pages get the seven days up to now, whatever
    // `startingFrom` they send.
    run: ({ teamId, coachId }) => TeamScores.getTeamBreakDownByQuestion({ teamId, coachId }),
    onlyReads: true,
  },
  getTeamStatus: { args: team, ...read, run: TeamScores.getTeamStatus },
  getTeamWeeklyParticipation: { args: team, ...read, run: TeamScores.getTeamWeeklyParticipation },
  getPlayersMissingSurveys: { args: team, ...read, run: TeamScores.getPlayersMissingSurveys },
  getTeamSummaryData: {
    args: { ...team, coachId: id, numSessionsForLoad: optional(number.int().min(1).max(100)) },
    ...read,
    run: TeamScores.getSummaryOfHome,
    onlyReads: true,
  },
});
