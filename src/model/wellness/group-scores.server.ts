import { id, ids, optional } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { coachOfTeam, isCaller } from '../roster/access.server';
import { Group } from '../roster/group.server';
import { teams } from '../roster/records.server';
import type { GroupDoc, PlayerDoc } from '../roster/roster';
import { surveys } from '../surveys/records.server';
import {
  countAnswers,
  countColors,
  type GroupBreakdownRecord,
  highestGroupScores,
  lastSurveyOf,
  type MentalVsPhysicalRecord,
  type QuestionBreakdownRecord,
  type SurveyCompletionRecord,
} from './breakdowns';
import { completion } from './completion';
import { averageAnswers } from './daily-averages.server';
import { questionBreakdown } from './question-breakdown.server';
import { rounded } from './statistics';
import { everSurveyed, meanScores, surveyedPlayers } from './survey-sums.server';
import { askingCoach, contextOf, idsOf, questionsOf, type TeamContext } from './team-context.server';

interface GroupOfTeam {
  /** The coach who asks. */
  userId?: string | undefined;
  coachId?: string | undefined;
  teamId: string;
  groupId: string;
}

/** A group's name, and its week's average of each key question under the question's label. */
export type GroupKeyScoresRecord = { name: string } & Record<string, string | number>;

const keyLabels = ['Sleep (hrs)', 'Nutrition', 'Stress', 'Practice Difficulty'];
const daysAgo = (days: number) => new Date(Date.now() - days * 24 * 60 * 60 * 1000);
const fiveTimes = Array<'N/A'>(5).fill('N/A');

/** The team's figures for the players of one group. An unknown group answers nothing. */
export const GroupScores = {
  async getGroupBreakdownData(asked: GroupOfTeam): Promise<GroupBreakdownRecord | undefined> {
    const found = await groupContext(asked);
    if (!found) return undefined;
    const { group, team, members } = found;
    const own = members.filter(({ coach }) => coach === team.coachId);
    return {
      groupDoc: group,
      ...(own.length > 0 ? countColors(own) : await countByAnswers(found)),
      blueCount: 0,
    };
  },

  async getGroupMentalVsPhysicalData(asked: GroupOfTeam): Promise<MentalVsPhysicalRecord | null | undefined> {
    const found = await groupContext(asked);
    if (!found) return undefined;
    const { sentSurveys } = found.team;
    const [means, questions] = await Promise.all([
      meanScores({ surveyIds: idsOf(sentSurveys), playerIds: idsOf(found.members), after: daysAgo(7) }),
      questionsOf(sentSurveys),
    ]);
    const highest = highestGroupScores(sentSurveys, questions);
    return means ? { body: means.body / highest.body, mind: means.mind / highest.mind } : null;
  },

  async getGroupMissedSurveysData(asked: GroupOfTeam): Promise<SurveyCompletionRecord | undefined> {
    const found = await groupContext(asked);
    if (!found) return undefined;
    const { team, members } = found;
    const surveyIds = idsOf(team.surveys);
    const [surveyed, totalPlayerIdsAlltime] = await Promise.all([
      surveyedPlayers({ surveyIds, playerIds: idsOf(members), after: daysAgo(1) }),
      everSurveyed(idsOf(members), surveyIds),
    ]);
    return { ...completion(surveyed, members), totalPlayerCount: team.players.length, totalPlayerIdsAlltime };
  },

  async getGroupBreakDownByQuestion(asked: GroupOfTeam): Promise<QuestionBreakdownRecord | undefined> {
    const found = await groupContext(asked);
    return found && breakdownOf(found);
  },

  /** Each group's week in the key questions, to one decimal. */
  async getKeyScoresForAllGroups({ teamId }: { teamId: string }): Promise<GroupKeyScoresRecord[] | undefined> {
    const coachId = (await teams.get(teamId))?.coachId;
    if (!coachId) return undefined;
    const [divided, team, all] = await Promise.all([
      Group.getMyGroups(coachId, teamId),
      contextOf({ teamId, coachId }),
      surveys.find({ teamId }),
    ]);
    const key = (await questionsOf(all)).filter(({ reportLabel = '' }) => keyLabels.includes(reportLabel));
    return Promise.all(
      divided.map(async (group) => {
        const { sevenDayAverages } = await breakdownOf({ group, team, members: membersOf(group, team) });
        const averages = new Map(sevenDayAverages.map(({ _id, scoreAverage }) => [_id.question, scoreAverage]));
        const scores = key.map(({ _id, reportLabel = '' }) => [reportLabel, rounded(averages.get(_id) ?? 0, 1)]);
        return { ...Object.fromEntries(scores), name: group.groupName };
      }),
    );
  },

  getGroupsBreakdownData: ({ groupIds, ...team }: Omit<GroupOfTeam, 'groupId'> & { groupIds: readonly string[] }) =>
    Promise.all(groupIds.map((groupId) => GroupScores.getGroupBreakdownData({ ...team, groupId }))),

  async getPlayersMissingSurveysForGroup(
    asked: GroupOfTeam,
  ): Promise<{ playerDocs: (PlayerDoc & { lastSurvey: string })[] } | undefined> {
    const missed = await GroupScores.getGroupMissedSurveysData(asked);
    return (
      missed && {
        playerDocs: missed.incompleteSiDocs.map((player) => ({ ...player, lastSurvey: lastSurveyOf(player) })),
      }
    );
  },
};

interface GroupContext {
  group: GroupDoc;
  team: TeamContext;
  /** The players of the team whom the group lists. */
  members: PlayerDoc[];
}

/** The group, if it is the coach's and of this team. */
async function groupContext({
  userId,
  coachId = userId,
  teamId,
  groupId,
}: GroupOfTeam): Promise<GroupContext | undefined> {
  const group = await Group.getGroupById(groupId, askingCoach(coachId));
  if (!group?.teams.includes(teamId)) return undefined;
  const team = await contextOf({ teamId, coachId });
  return { group, team, members: membersOf(group, team) };
}

const membersOf = ({ players }: GroupDoc, { teamPlayers }: TeamContext): PlayerDoc[] =>
  teamPlayers.filter(({ _id }) => players.includes(_id));

const breakdownOf = ({ team, members }: GroupContext): Promise<QuestionBreakdownRecord> =>
  questionBreakdown({
    surveys: team.sentSurveys,
    playerIds: idsOf(members),
    from: daysAgo(7),
    to: new Date(),
    without: { scores: fiveTimes, percentage: fiveTimes },
  });

async function countByAnswers({ team, members }: GroupContext) {
  const averages = await averageAnswers(
    { surveyIds: idsOf(team.sentSurveys), playerIds: idsOf(members), from: daysAgo(7), to: new Date() },
    'playerId',
  );
  return countAnswers(averages, new Set(idsOf(members.filter(({ coachWarning }) => coachWarning))));
}

const ofGroup = { userId: optional(id), coachId: optional(id), teamId: id, groupId: id };
const mayAsk = async ({ teamId, userId, coachId }: Omit<GroupOfTeam, 'groupId'>) =>
  isCaller(userId) && isCaller(coachId) && coachOfTeam({ teamId });
const read = { may: mayAsk, unblock: true, again: true } as const;

export const groupScoresMethods = methods({
  getGroupBreakdownData: { args: ofGroup, ...read, run: GroupScores.getGroupBreakdownData },
  getGroupMentalVsPhysicalData: { args: ofGroup, ...read, run: GroupScores.getGroupMentalVsPhysicalData },
  getGroupMissedSurveysData: { args: ofGroup, ...read, run: GroupScores.getGroupMissedSurveysData },
  getGroupBreakDownByQuestion: { args: ofGroup, ...read, run: GroupScores.getGroupBreakDownByQuestion },
  getPlayersMissingSurveysForGroup: { args: ofGroup, ...read, run: GroupScores.getPlayersMissingSurveysForGroup },
  getKeyScoresForAllGroups: { args: { teamId: id }, ...read, run: GroupScores.getKeyScoresForAllGroups },
  getGroupsBreakdownData: {
    args: { userId: optional(id), teamId: id, groupIds: ids.max(200) },
    ...read,
    run: GroupScores.getGroupsBreakdownData,
  },
});
