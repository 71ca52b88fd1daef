/*
 * Reads what players wrote with their surveys, for the coach who owns the team. Ownership, team
 * and visible players are looked up first, then one query joins survey instances with players, and
 * its rows become records with a full name. Remote callers pass `askingCoachOfTeam` before that
 * and can't give `sent`, while code on the server may call the function directly with it.
 */
import { date, id, number, optional } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods } from '../../platform/ddp/contract.server';
import { query } from '../../platform/store/database.server';
import type { Span } from '../../platform/time/calendar';
import { daysAfter, startOfUtcDay } from '../../platform/time/spans';
import { toText } from '../../platform/values';
import { ownerFor } from '../people/access.server';
import { teams } from '../people/records.server';
import { fullNameOf } from '../people/roster';
import { seenPlayers } from '../people/seen.server';
import { askingCoachOfTeam } from '../wellness/access.server';

interface CommentsOf {
  teamId: string;
  coachId?: string | undefined;
  /**
   * This and `daysBackwards` have no effect when `sent` is given.
   */
  startDate?: Date | undefined;
  daysBackwards?: number | undefined;
  /** Only those that came with a survey of this span, whenever it was answered. */
  sent?: Span | undefined;
}

/** What a player wrote to the coach with a survey. */
export interface RecentCommentRecord {
  playerId: string;
  comment: string;
  /**
   * When the survey was completed.
   */
  commentDate: Date;
  playerName: string;
}

interface Comment {
  playerId: string;
  firstName: string | null;
  lastName: string | null;
  cellPhone: string | null;
  comment: string;
  /**
   * Milliseconds since 1970, as the query takes them out of the stored date.
   */
  completed: number;
}

export const SurveyComments = {
  /**
   * The comments of the players whom the coach sees, since the start of the day so many days before, newest first;
   * `null` unless the coach owns the team.
   */
  async getRecentTeamComments({
    teamId,
    coachId = callerId() ?? undefined,
    startDate = new Date(),
    daysBackwards = 7,
    sent,
  }: CommentsOf): Promise<RecentCommentRecord[] | null> {
    const [owner, team, seen] = await Promise.all([
      ownerFor(coachId, teamId),
      teams.get(teamId),
      seenPlayers({ teamId, coachId }),
    ]);
    // The check for an owner must stay: with neither an owner nor a team, both sides of the
    // comparison would be undefined and count as equal.
    if (!owner || owner !== team?.coachId) return null;
    // From ten o'clock on the 6th, 1 day back gives midnight UTC at the start of the 5th. It is
    // only a lower bound: comments later than `startDate` are returned too.
    const since = sent?.from ?? daysAfter(startOfUtcDay(startDate), -daysBackwards);
    // Where `seen.ids` is null, the players aren't narrowed down. With `sent`, the survey must
    // have been created within the span, but its completion has no upper limit, so late answers
    // count. Missing and empty comments are both left out, and `place` decides between equal
    // times.
    const commented = await query<Comment>(
      `select player._id as "playerId", player.doc ->> 'firstName' as "firstName", player.doc ->> 'lastName' as "lastName",
              player."cellPhone" #>> '{}' as "cellPhone",
              instance.doc ->> 'playerComments' as comment, (instance."completedOn" ->> '$date')::float8 as completed
       from surveyinstance as instance join players as player on instance."playerId" = to_jsonb(player._id)
       where player.teams @> $1::jsonb and instance."completedOn" >= $2::jsonb
         and coalesce(instance.doc ->> 'playerComments', '') <> '' and ($3::text[] is null or player._id = any($3))
         and ($4::jsonb is null or instance.created between $2::jsonb and $4::jsonb)
       order by instance."completedOn" desc, instance.place`,
      [toText(teamId), toText(since), seen.ids, sent ? toText(sent.to) : null],
    );
    // The rest of the row holds the names and the cell phone. They go into `fullNameOf` and don't
    // become fields of the record.
    return commented.map(({ playerId, comment, completed, ...player }) => ({
      playerId,
      comment,
      commentDate: new Date(completed),
      playerName: fullNameOf(player),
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
    may: askingCoachOfTeam,
    run: SurveyComments.getRecentTeamComments,
    again: true,
  },
});
