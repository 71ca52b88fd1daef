/*
 * Builds and stores the daily wellness record of a team. The asked instant becomes a date on the
 * user's clock, and that date is then taken as a day of the team's own calendar, to which the
 * figures belong. After a check that somebody has answered, `contextOf` loads roster and surveys,
 * and the scores, comments and breakdowns are worked out from them side by side. The players with
 * their scores are then put into groups, averaged and coloured, and everything goes to
 * `storeReport` in one piece.
 */
import { log } from '../../platform/log.server';
import { meanIfAny, rounded } from '../../platform/statistics';
import { addDays, dayOf, endOfDay, startOfDay } from '../../platform/time/zones';
import { colors } from '../colors';
import { SurveyComments } from '../messages/survey-comments.server';
import { teams } from '../people/records.server';
import type { PlayerDoc, ScoreDetail } from '../people/roster';
import { idsOfPlayersIn } from '../people/team-players.server';
import { Group } from '../roster/group.server';
import { inGroups } from '../roster/in-groups';
import { playersAgainstTeam } from '../roster/team';
import { groupScoresOfPlayers, type PlayerGroupScoreRecord } from '../scores/player-group-scores.server';
import { surveyZoneOfTeam } from '../surveys/survey-zones.server';
import { bodyAndMind } from '../wellness/body-and-mind.server';
import { surveyCompletion } from '../wellness/survey-completion.server';
import { justBefore } from '../wellness/survey-sums.server';
import { contextOf, idsOf } from '../wellness/team-context.server';
import { colorsOf } from '../wellness/team-summary.server';
import { rangeOfZScores } from '../wellness/team-z-scores.server';
import { haveAnswered } from './answered-days.server';
import { storeReport, wellnessReports } from './records.server';
import { zoneForReport } from './report-days.server';
import { reportedPlayer } from './reported-player';
import { teamStatusOf, wellnessColor } from './status-colors';
import type { AverageStats, WellnessPlayer } from './wellness-report';

interface AskedRecord {
  teamId: string;
  /** Whose day it is. */
  userId: string;
  /**
   * An instant and not a date: it tells the day on the user's clock, and is stored as it is as
   * part of the record's key.
   */
  reportDate: Date;
  /** Without it the figures of a week begin six days before the report's. */
  startingFrom?: Date | undefined;
}

/** Returns the record's id, or `undefined` when nobody has completed a survey that day. */
export async function buildDailyRecord({
  teamId,
  userId,
  reportDate,
  ...asked
}: AskedRecord): Promise<string | undefined> {
  const [team, timezone, teamZone] = await Promise.all([
    teams.get(teamId),
    zoneForReport(userId, 'reportsData.createTeamDailyReportData'),
    surveyZoneOfTeam(teamId),
  ]);
  // For example, 01:00 UTC on 7 March is still 6 March in New York; for a team in Berlin `today`
  // is then the whole of 6 March by Berlin's clock.
  const day = dayOf(reportDate, timezone);
  // Everything is of the team's day with that date: a coach elsewhere may still have that evening to come.
  const today = { from: startOfDay(day, teamZone), to: endOfDay(day, teamZone) };
  // The team is looked at first, so no players are looked up for an unknown one, and below this
  // line `team` is known to exist.
  if (!team || !(await haveAnswered(await idsOfPlayersIn(teamId), today.from, today.to))) {
    log.error(
      `Nobody of the team ${teamId} has completed a survey on the day that began at ${today.from.toISOString()}`,
    );
    return undefined;
  }
  // Six days back and the day itself make seven: a report of 10 March begins with 4 March.
  const first = asked.startingFrom ? dayOf(asked.startingFrom, timezone) : addDays(day, -6);
  // Scores and comments are asked for in the name of the team's own coach and not of the user, so
  // that an assistant who builds the report gets the same figures.
  const ofCoach = { teamId, coachId: team.coachId };
  const since = { ...ofCoach, startingFrom: startOfDay(first, teamZone) };
  const week = { after: justBefore(since.startingFrom), until: today.to };
  const context = await contextOf({ ...ofCoach, day });
  const { teamPlayers: roster } = context;
  // These wait for the context, from which several of them take roster and surveys, but not for
  // one another. If one fails, the whole build fails and nothing is stored.
  const [teamBreakdown, mentalVsPhysical, completion, recentTeamComments, scores, zScores] = await Promise.all([
    colorsOf(context, since),
    bodyAndMind(context.sentSurveys, week),
    surveyCompletion(context, roster, week),
    SurveyComments.getRecentTeamComments({ ...ofCoach, sent: today }),
    groupScoresOfPlayers(roster, { includeDaysBeforeNow: 7, reportDate }),
    rangeOfZScores({ teamId, startDate: since.startingFrom, numDays: 7 }),
  ]);
  const reported = roster.map((player): WellnessPlayer => {
    // The first match is taken, so `playerComment` is the latest of the day only as long as the
    // list has the latest first.
    const playerComment = recentTeamComments?.find(({ playerId }) => playerId === player._id)?.comment;
    return { ...withScores(player, scores.get(player._id)), ...(playerComment && { playerComment }) };
  });
  // Players whose health is missing or 0 don't count: 0.9, 0.7 and one unknown give 0.8, which is
  // green. Without any known health it is not a number, and the colour is light grey.
  const teamStatus = teamStatusOf(roster);
  // Grouped from `reported` and not from `roster`, so that the group lists carry scores, comments
  // and colours too. The group of the remaining players has no `coachId`, by which the chart of
  // groups below leaves it out.
  const groups = inGroups(teamId, await Group.getTeamGroups(teamId), reported);
  // Stored with the whole roster, whoever asked for it. Players whom a reader isn't to see are
  // taken out on reading.
  return storeReport(
    wellnessReports,
    // The same instant can be on another day where another coach is.
    { teamId, reportDate, timezone },
    {
      teamId,
      reportDate,
      timezone,
      teamZone,
      teamStats: { teamStatus, teamStatusColor: wellnessColor(teamStatus), ...averagesOf(roster) },
      teamGroupsWithPlayerDocs: groups.map((group) => ({
        ...group,
        players: group.players.map(asListed),
        groupStats: averagesOf(group.players),
      })),
      teamPlayerDocsWithMoreStats: reported,
      playersVsTeamScatterPlotData: playersAgainstTeam(reported, { has: () => true }),
      groupsVsTeamScatterPlotData: [
        {
          key: 'groups-vs-team',
          color: '#000',
          values: groups.filter(({ coachId }) => coachId).map((group) => middleOf(reported, idsOf(group.players))),
        },
      ],
      ...zScores,
      teamBreakdown,
      mentalVsPhysical,
      surveyCompletion: {
        ...completion,
        surveyDocs: context.surveys,
        incompleteSiDocs: completion.incompleteSiDocs.map(reportedPlayer),
      },
      recentTeamComments,
    },
  );
}

/**
 * A question's total is out of 5, so 2 makes a share of 0.4 and is yellow, while 3 makes 0.6 and
 * is green. Scores without a total, or with 0, are dropped.
 */
const withScores = (player: PlayerDoc, scores: readonly PlayerGroupScoreRecord[] = []): WellnessPlayer => ({
  ...reportedPlayer(player),
  playerScoresArr: scores.flatMap((score) =>
    score.questionTotal ? { ...score, questionColor: wellnessColor(score.questionTotal / 5) } : [],
  ),
  // As on the player's card, and as the breakdown counts the player.
  playerColor: colors[player.playerColor ?? 'lightgrey'],
});

/**
 * Each player counts once, however many answers are behind the percentage, and one without a score
 * for the period is left out instead of counting as 0: 0.8, 0.6 and a missing one give 0.7.
 */
function averagesOf(of: readonly Pick<PlayerDoc, 'scoreDetail'>[]): AverageStats {
  const over = (period: keyof ScoreDetail): number =>
    rounded(meanIfAny(of.flatMap(({ scoreDetail }) => scoreDetail?.[period]?.scorePercent ?? [])), 2);
  const averages = {
    oneDayAverage: over('oneDayAverage'),
    threeDayAverage: over('threeDayAverage'),
    sevenDayAverage: over('sevenDayAverage'),
    twentyOneDayAverage: over('twentyOneDayAverage'),
  };
  // Coloured by the rounded averages, so that colour and printed figure agree: 0.596 becomes 0.6
  // and is green, where the unrounded share would be yellow.
  return {
    ...averages,
    oneDayAverageColor: wellnessColor(averages.oneDayAverage),
    threeDayAverageColor: wellnessColor(averages.threeDayAverage),
    sevenDayAverageColor: wellnessColor(averages.sevenDayAverage),
    twentyOneDayAverageColor: wellnessColor(averages.twentyOneDayAverage),
  };
}

/**
 * The group lists keep only these fields; the full player stands once in
 * `teamPlayerDocsWithMoreStats`. The `_id` has to stay, as reading filters the groups by it.
 */
const asListed = ({ _id, playerHealth, lastName, scoreDetail, coachWarning, ...player }: WellnessPlayer) => ({
  _id,
  playerHealth,
  lastName,
  scoreDetail,
  coachWarning,
  playerScoresArr: player.playerScoresArr,
  playerComment: player.playerComment,
  playerColor: player.playerColor,
});

/** The mean of the players' points; no number where none of them has one. */
function middleOf(team: readonly WellnessPlayer[], playerIds: readonly string[]) {
  // The whole team is handed over and the group only picks from the result, because a point tells
  // how far a player is from the team. Given the group alone, it would be measured against itself.
  const points = playersAgainstTeam(team, { has: (playerId) => playerIds.includes(playerId) })[0]?.values ?? [];
  const middle = (of: 'x' | 'y') => meanIfAny(points.map((point) => point[of]));
  return { x: middle('x'), y: middle('y'), size: 1, shape: 'circle' } as const;
}
