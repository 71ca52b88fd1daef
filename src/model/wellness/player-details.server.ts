/*
 * Answers a coach's questions about a single player: the last week in one record, and the reaction
 * times and commented surveys since a given date. The contracts at the end tie each function of
 * PlayerDetails to its arguments and to a check of who may call it. For the week, the coach's time
 * zone fixes where it starts, the parts are read side by side, and averages and graph points are
 * then made from them.
 */
import { date, id, optional } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { log } from '../../platform/log.server';
import { mean } from '../../platform/statistics';
import { daysAfter } from '../../platform/time/spans';
import { Coach } from '../coaches/coach.server';
import { isCaller } from '../people/access.server';
import { players } from '../people/records.server';
import type { PlayerDoc, ScoreAverageRecord } from '../people/roster';
import { ZoneTimes } from '../people/time-utils';
import type { ReactionTimeDoc } from '../reaction/reaction';
import { reactionTimes } from '../reaction/records.server';
import { getTeamSessionForPlayer } from '../results/session-lists.server';
import { type ChangePoint, changePoints } from '../scores/player-change';
import type { TeamSessionDoc } from '../sessions/sessions';
import { surveyInstances } from '../surveys/records.server';
import { surveyZoneOfPlayer } from '../surveys/survey-zones.server';
import type { SurveyInstanceDoc } from '../surveys/surveys';
import { takenAmong } from '../surveys/taken';
import { playerWeights } from '../weights/records.server';
import { coachesPlayerOfTeam } from './access.server';
import { PlayerScores } from './player-scores.server';

/**
 * A call may leave out any of these. Without a playerId the contract refuses it, and a direct call
 * gets undefined.
 */
interface PlayerOfTeam {
  /** The coach who looks. */
  userId?: string | undefined;
  teamId?: string | undefined;
  playerId?: string | undefined;
}

/** What a coach sees first of one player: the last seven days. */
export interface PlayerDetailsRecord extends PlayerOfTeam {
  playerDoc: PlayerDoc | undefined;
  /**
   * Comes with the week's change, so it is undefined if there is no change to show.
   */
  twentyOneDayAverage?: ScoreAverageRecord | null | undefined;
  bodyChangeGraphData: [{ key: 'body-changes'; values: ChangePoint[] }];
  mindChangeGraphData: [{ key: 'mind-changes'; values: ChangePoint[] }];
  surveyInstanceDocs: SurveyInstanceDoc[];
  /** The newest, or an empty record. */
  lastSurveyInstance: Partial<SurveyInstanceDoc>;
  lastSurveyComments?: string | undefined;
  /** The completed share, as a fraction; not a number without surveys. */
  compliancePercentage: number;
  averageReactionTime?: number | undefined;
  averagePlayerWeight?: number | undefined;
  /**
   * Stays empty; getPlayerDetails fills in a bare object.
   */
  biometrics: Record<string, never>;
  allTeamSessionsForPlayer: TeamSessionDoc[];
}

/**
 * The start itself is included, and the range has no end.
 */
interface Since {
  playerId: string;
  startRange: Date;
}

/**
 * The contracts below take these functions as bare values, so they must not rely on `this` being
 * PlayerDetails.
 */
export const PlayerDetails = {
  async getPlayerDetails({ userId, teamId, playerId }: PlayerOfTeam): Promise<PlayerDetailsRecord | undefined> {
    if (!playerId) return undefined;
    const zone = await Coach.getTimezoneForCoach(userId);
    // A coach without a zone gets the seven days counted in UTC.
    const since = ZoneTimes.addDays(new Date(), -7, zone ?? 'UTC');
    // None of these reads needs another's result. If one of them fails, the whole call does.
    const [playerDoc, sent, reactions, weights, change, teamSessions] = await Promise.all([
      players.get(playerId),
      // The other copy of a day may be older.
      surveyInstances.find({ playerId, created: { $gte: daysAfter(since, -1) } }),
      reactionTimes.find({ playerId, completed: true, created: { $gte: since } }),
      playerWeights.find({ playerId, date: { $gte: since } }),
      PlayerScores.getPlayerChangeForDays(playerId, 7),
      getTeamSessionForPlayer({ playerId }),
    ]);
    // Needs the list with its extra day. Cut to the week first, a survey near the start could lose
    // the copy that shows it was taken. A player without a record is treated as one on no team.
    const isTaken = takenAmong(sent, await surveyZoneOfPlayer(playerDoc ?? { teams: [] }));
    const surveyInstanceDocs = sent.filter(({ created }) => created >= since);
    const last = surveyInstanceDocs.at(-1);
    // In the weights, `|| []` lets flatMap drop null and 0, so 80, 82 and null average 81 and not
    // 54.
    return {
      playerId,
      teamId,
      userId,
      playerDoc,
      twentyOneDayAverage: change?.twentyOneDayAverage,
      bodyChangeGraphData: [{ key: 'body-changes', values: changePoints(change?.bodyChanges, change) }],
      mindChangeGraphData: [{ key: 'mind-changes', values: changePoints(change?.mindChanges, change) }],
      surveyInstanceDocs,
      lastSurveyInstance: last ?? {},
      lastSurveyComments: last?.playerComments,
      compliancePercentage: surveyInstanceDocs.filter(isTaken).length / surveyInstanceDocs.length,
      averageReactionTime: meanOrNone(reactions.map(({ averageMs }) => averageMs)),
      averagePlayerWeight: meanOrNone(weights.flatMap(({ dailyWeight }) => dailyWeight || [])),
      biometrics: {},
      allTeamSessionsForPlayer: teamSessions ?? [],
    };
  },

  // Leaves out the tests that were not completed and puts the newest first.
  async getPlayerReactionTimes({ playerId, startRange }: Since): Promise<{ reactionTimeDocs: ReactionTimeDoc[] }> {
    const newest = { sort: { created: -1 } } as const;
    return {
      reactionTimeDocs: await reactionTimes.find({ playerId, completed: true, created: { $gte: startRange } }, newest),
    };
  },

  // The text check keeps an empty comment and drops instances where the field is missing or null.
  async getPlayerComments({ playerId, startRange }: Since) {
    log.info('serverside getPlayerComments');
    const [playerDoc, instances] = await Promise.all([
      players.get(playerId),
      surveyInstances.find({ playerId, complete: true, created: { $gte: startRange } }, { sort: { created: -1 } }),
    ]);
    // An opened box without a word in it is an answer too.
    return {
      playerDoc,
      surveyInstanceDocs: instances.filter(({ playerComments }) => typeof playerComments === 'string'),
    };
  },
};

/**
 * Nothing measured leaves the field undefined, so it can be told apart from an average of 0.
 */
const meanOrNone = (values: readonly number[]): number | undefined => (values.length > 0 ? mean(values) : undefined);

export const playerDetailsMethods = methods({
  getPlayerDetails: {
    args: { userId: optional(id), teamId: optional(id), playerId: optional(id) },
    // The playerId is optional among the arguments, so its absence is refused here. The userId is
    // checked as well, because the function reads the time zone of whichever user it names.
    may: async ({ userId, teamId, playerId }) =>
      playerId !== undefined && isCaller(userId) && coachesPlayerOfTeam({ teamId, playerId }),
    run: PlayerDetails.getPlayerDetails,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  getPlayerReactionTimes: {
    args: { playerId: id, startRange: date },
    may: coachesPlayerOfTeam,
    run: PlayerDetails.getPlayerReactionTimes,
    unblock: true,
    again: true,
  },
  getPlayerComments: {
    args: { playerId: id, startRange: date },
    may: coachesPlayerOfTeam,
    run: PlayerDetails.getPlayerComments,
    unblock: true,
    again: true,
  },
});
