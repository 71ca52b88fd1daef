/*
 * Gathers what a coach sees about the groups of a team: colours, body and mind, survey completion,
 * answers by question and key scores. `groupOf` decides whether a group is the coach's and of the
 * team, and the team's context supplies the surveys and players for the sums. The key scores go
 * another way, from the team's own coach to that coach's groups. `groupScoresMethods` opens the
 * methods to clients behind one access check.
 */
import { id, ids, optional } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { rounded } from '../../platform/statistics';
import type { Span } from '../../platform/time/calendar';
import { daysAgo } from '../../platform/time/spans';
import { players, teams } from '../people/records.server';
import type { GroupDoc, PlayerDoc } from '../people/roster';
import { idsShownTo } from '../people/seen.server';
import { Group } from '../roster/group.server';
import { surveys } from '../surveys/records.server';
import { surveyZoneOfTeam } from '../surveys/survey-zones.server';
import { questionsOf } from '../surveys/surveys-of.server';
import { askingCoachOfTeam } from './access.server';
import { averageAnswers } from './answer-sums.server';
import { bodyAndMind } from './body-and-mind.server';
import {
  type ColorCounts,
  countAnswers,
  countColors,
  type GroupBreakdownRecord,
  lastSurveyOf,
  type MentalVsPhysicalRecord,
  type QuestionBreakdownRecord,
  type SurveyCompletionRecord,
} from './breakdowns';
import { questionBreakdown } from './question-breakdown.server';
import { surveyCompletion } from './survey-completion.server';
import { askingCoach, contextOf, idsOf, type TeamContext } from './team-context.server';

interface CoachOfTeam {
  /** The coach who asks. */
  userId?: string | undefined;
  coachId?: string | undefined;
  teamId: string;
}

interface GroupOfTeam extends CoachOfTeam {
  groupId: string;
}

/** A group's name, and its week's average of each key question under the question's label. */
export type GroupKeyScoresRecord = { name: string } & Record<string, string | number>;

const keyLabels = ['Sleep (hrs)', 'Nutrition', 'Stress', 'Practice Difficulty'];
const fiveTimes = Array<'N/A'>(5).fill('N/A');

/**
 * The team's figures for the players of one group. Answers count for everybody whom the group lists, records only of
 * those who are on the team. For an unknown group they return `undefined`.
 */
export const GroupScores = {
  getGroupBreakdownData: async (asked: GroupOfTeam): Promise<GroupBreakdownRecord | undefined> =>
    (await GroupScores.getGroupsBreakdownData({ ...asked, groupIds: [asked.groupId] }))[0],

  /** One record for each group, in the order of the ids. */
  async getGroupsBreakdownData({
    groupIds,
    ...asked
  }: CoachOfTeam & { groupIds: readonly string[] }): Promise<(GroupBreakdownRecord | undefined)[]> {
    const team = await contextOf(whoAsks(asked));
    return Promise.all(
      groupIds.map(async (groupId) => {
        const group = await groupOf({ ...asked, groupId });
        // Keeps the place of an unknown group, so that the results still match the ids: for two
        // ids with the second unknown, the list is a record and `undefined`.
        if (!group) return undefined;
        // The colours count the whole group, so its number of players does too.
        const groupDoc = { ...group, players: idsShownTo(team.seen, group.players) };
        return { groupDoc, ...(await colorsOf(group, team)), blueCount: 0 };
      }),
    );
  },

  // `undefined` means that the group is unknown, `null` that nothing was completed in the last
  // seven days.
  async getGroupMentalVsPhysicalData(asked: GroupOfTeam): Promise<MentalVsPhysicalRecord | null | undefined> {
    const found = await groupContext(asked);
    return found && bodyAndMind(found.team.sentSurveys, { playerIds: found.group.players, after: daysAgo(7) });
  },

  async getGroupMissedSurveysData(asked: GroupOfTeam): Promise<SurveyCompletionRecord | undefined> {
    const found = await groupContext(asked);
    return found && surveyCompletion(found.team, membersOf(found.group, found.team), { after: daysAgo(1) });
  },

  async getGroupBreakDownByQuestion(asked: GroupOfTeam): Promise<QuestionBreakdownRecord | undefined> {
    const found = await groupContext(asked);
    return (
      found &&
      questionBreakdown({
        surveys: found.team.sentSurveys,
        playerIds: found.group.players,
        from: daysAgo(7),
        to: new Date(),
        zone: await surveyZoneOfTeam(asked.teamId),
        unanswered: { scores: fiveTimes, percentage: 'N/A' },
      })
    );
  },

  /** Each group's week in the key questions, to one decimal; the last seven days unless another week is named. */
  async getKeyScoresForAllGroups({
    teamId,
    week = { from: daysAgo(7), to: new Date() },
  }: {
    teamId: string;
    week?: Span;
  }): Promise<GroupKeyScoresRecord[] | undefined> {
    // The team's own coach counts here, not the one who asks; without one there is nobody whose
    // groups could be looked up.
    const coachId = (await teams.get(teamId))?.coachId;
    if (!coachId) return undefined;
    const [divided, all] = await Promise.all([Group.getMyGroups(coachId, teamId), surveys.find({ teamId })]);
    const key = (await questionsOf(all)).filter(({ reportLabel = '' }) => keyLabels.includes(reportLabel));
    // Key questions come from all surveys of the team, but answers count only from this coach's
    // surveys with `enableAutoSend`.
    const surveyIds = idsOf(all.filter(({ coach, enableAutoSend }) => coach === coachId && enableAutoSend));
    return Promise.all(
      divided.map(async ({ groupName, players: playerIds }) => {
        const averages = await averageAnswers({ surveyIds, questionIds: idsOf(key), playerIds, ...week }, 'questionId');
        // A question without answers in the week shows 0, so every group's record has the same
        // labels. Three answers that sum to 11 give 3.7.
        const scores = key.map(({ _id, reportLabel = '' }) => [reportLabel, rounded(averages.get(_id) ?? 0, 1)]);
        return { name: groupName, ...Object.fromEntries(scores) };
      }),
    );
  },

  async getPlayersMissingSurveysForGroup(
    asked: GroupOfTeam,
  ): Promise<{ playerDocs: (PlayerDoc & { lastSurvey: string })[] } | undefined> {
    // The span of one day and the order by last name come from the completion figures; each record
    // is copied before the time of the last answer is added.
    const missed = await GroupScores.getGroupMissedSurveysData(asked);
    return (
      missed && {
        playerDocs: missed.incompleteSiDocs.map((player) => ({ ...player, lastSurvey: lastSurveyOf(player) })),
      }
    );
  },
};

/**
 * A `coachId` that is given wins; otherwise the asking user is taken as the coach.
 */
const whoAsks = ({ userId, coachId = userId, teamId }: CoachOfTeam) => ({ teamId, coachId });

/** The group, if it is the coach's and of this team. */
async function groupOf({ groupId, ...asked }: GroupOfTeam): Promise<GroupDoc | undefined> {
  const group = await Group.getGroupById(groupId, askingCoach(whoAsks(asked).coachId));
  // A group can belong to several teams. One that doesn't list the asked team counts as unknown,
  // even if it is the coach's.
  return group?.teams.includes(asked.teamId) ? group : undefined;
}

async function groupContext(asked: GroupOfTeam): Promise<{ group: GroupDoc; team: TeamContext } | undefined> {
  // The group comes first, so that an unknown one costs no loading of the team's context.
  const group = await groupOf(asked);
  return group && { group, team: await contextOf(whoAsks(asked)) };
}

const membersOf = ({ players: listed }: GroupDoc, { teamPlayers }: TeamContext): PlayerDoc[] =>
  teamPlayers.filter(({ _id }) => listed.includes(_id));

async function colorsOf(group: GroupDoc, team: TeamContext): Promise<ColorCounts> {
  // Stored colours count only for members whose `coach` is this one. As soon as there is one such
  // member, the others drop out: a group of 6 with 2 of them counts at most 2.
  const own = membersOf(group, team).filter(({ coach }) => coach === team.coachId);
  if (own.length > 0) return countColors(own);
  // Without such members the colours come from the week's mean answers: 2.5 is red, 4.25 yellow
  // and 4.3 green, and a coach's warning makes any mean red. A player without answers in the week
  // is not in `averages` and so gets no colour, warned or not.
  const [averages, warned] = await Promise.all([
    averageAnswers(
      { surveyIds: idsOf(team.sentSurveys), playerIds: group.players, from: daysAgo(7), to: new Date() },
      'playerId',
    ),
    players.find({ _id: { $in: group.players }, coachWarning: { $ne: null } }, { fields: { _id: 1 } }),
  ]);
  return countAnswers(averages, new Set(idsOf(warned)));
}

const ofGroup = { userId: optional(id), coachId: optional(id), teamId: id, groupId: id };
/**
 * Spread into each entry below, so that all of them carry the same access check; a new entry needs
 * it too.
 */
const read = { may: askingCoachOfTeam, unblock: true, again: true } as const;

/**
 * The key scores declare only `teamId`, so `week` is for callers on the server and clients get the
 * last seven days. A list of group ids is capped at 200, as each id costs its own lookups.
 */
export const groupScoresMethods = methods({
  getGroupBreakdownData: { args: ofGroup, ...read, run: GroupScores.getGroupBreakdownData, onlyReads: true },
  getGroupMentalVsPhysicalData: { args: ofGroup, ...read, run: GroupScores.getGroupMentalVsPhysicalData },
  getGroupMissedSurveysData: { args: ofGroup, ...read, run: GroupScores.getGroupMissedSurveysData },
  getGroupBreakDownByQuestion: {
    args: ofGroup,
    ...read,
    run: GroupScores.getGroupBreakDownByQuestion,
    onlyReads: true,
  },
  getPlayersMissingSurveysForGroup: { args: ofGroup, ...read, run: GroupScores.getPlayersMissingSurveysForGroup },
  getKeyScoresForAllGroups: {
    args: { teamId: id },
    ...read,
    run: GroupScores.getKeyScoresForAllGroups,
    onlyReads: true,
  },
  getGroupsBreakdownData: {
    args: { userId: optional(id), teamId: id, groupIds: ids.max(200) },
    ...read,
    run: GroupScores.getGroupsBreakdownData,
    onlyReads: true,
  },
});
