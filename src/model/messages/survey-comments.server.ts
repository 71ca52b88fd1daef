import { date, id, number, optional } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods } from '../../platform/ddp/contract.server';
import { headCoachOf } from '../roster/access';
import { coachOfTeam, isCaller } from '../roster/access.server';
import { players, teams, users } from '../roster/records.server';
import { surveyInstances } from '../surveys/records.server';

interface CommentsOf {
  teamId: string;
  coachId?: string | undefined;
  startDate?: Date | undefined;
  daysBackwards?: number | undefined;
}

/** What a player wrote to the coach with a survey. */
export interface RecentCommentRecord {
  playerId: string;
  comment: string;
  commentDate: Date;
  playerName: string;
}

const day = 24 * 60 * 60 * 1000;

export const SurveyComments = {
  /** The team's comments since the start of the day so many days before, newest first; `null` unless the coach owns the team. */
  async getRecentTeamComments({
    teamId,
    coachId = callerId() ?? undefined,
    startDate = new Date(),
    daysBackwards = 7,
  }: CommentsOf): Promise<RecentCommentRecord[] | null> {
    const [user, team] = await Promise.all([coachId ? users.get(coachId) : undefined, teams.get(teamId)]);
    if (!user || !team || headCoachOf(user, teamId) !== team.coachId) return null;
    const roster = await players.find({ teams: teamId }, { fields: { firstName: 1, lastName: 1 } });
    const names = new Map(roster.map(({ _id, firstName, lastName }) => [_id, [firstName, lastName].join(' ').trim()]));
    const since = new Date((Math.floor(startDate.getTime() / day) - daysBackwards) * day);
    const commented = await surveyInstances.find(
      { playerId: { $in: [...names.keys()] }, completedOn: { $gte: since }, playerComments: { $nin: [null, ''] } },
      { sort: { completedOn: -1 } },
    );
    return commented.map(({ playerId, playerComments = '', completedOn }) => ({
      playerId,
      comment: playerComments,
      commentDate: completedOn as Date,
      playerName: names.get(playerId) ?? '',
    }));
  },
};

export const surveyCommentsMethods = methods({
  getRecentTeamComments: {
    args: {
      teamId: id,
      coachId: optional(id),
      startDate: optional(date),
      daysBackwards: optional(number.int().min(0).max(400)),
    },
    may: async ({ teamId, coachId }) => isCaller(coachId) && coachOfTeam({ teamId }),
    run: SurveyComments.getRecentTeamComments,
    again: true,
  },
});
