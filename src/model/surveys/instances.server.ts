/*
 * Creates the instances through which players answer a survey, builds the links to them, and looks
 * instances and answers up again. The creating methods build on one another: the one for a team
 * calls the one for a player with a link, which calls the plain one, so the player's warning is
 * dealt with on each path. The filters come from the shared survey module. The last method tells a
 * coach who still has to answer.
 */
import { settings } from '../../platform/settings.server';
import { hoursAgo } from '../../platform/time/spans';
import { headCoachOf, isAssistant } from '../people/access';
import { users } from '../people/records.server';
import { seenPlayers } from '../people/seen.server';
import { idsOfPlayersIn } from '../people/team-players.server';
import { Player } from '../roster/player.server';
import { clearWarningForPlayer } from '../scores/player-warning.server';
import { responses, surveyInstances, surveys } from './records.server';
import { sentSince } from './sent-surveys.server';
import {
  byQuestion,
  completeInstances,
  completeOrExpiredInstances,
  newestFirst,
  openInstances,
  surveyPath,
} from './survey';
import { surveyZoneOfTeam } from './survey-zones.server';

interface SurveyLinks {
  fullLink: string;
  relativeLink: string;
  surveyInstanceId: string;
}

/**
 * In hours. At 08:00 it reaches back to 12:00 the day before, so an evening survey still counts
 * the next morning.
 */
const hoursOfInterest = 20;

/** Surveys as they reach the players: one instance for each player and delivery. */
export const Instances = {
  /** A new survey replaces what the player was warned of, unless that is still recent. */
  async createSurveyInstanceForUser(
    surveyId: string,
    playerId: string,
    created = new Date(),
    delivery?: string,
  ): Promise<string> {
    // Without a delivery the field is left out, not stored as undefined. That is how an instance
    // sent by hand differs from one of a daily delivery.
    const instance = { surveyId, playerId, complete: false, created, ...(delivery && { delivery }) };
    const id = await surveyInstances.insert(instance);
    await clearWarningForPlayer(playerId);
    return id;
  },

  // Creates a new instance at each call, so it is no way to look up the link of an existing one.
  async createSurveyInstanceAndLink(surveyId: string, playerId: string, created?: Date): Promise<SurveyLinks> {
    const surveyInstanceId = await Instances.createSurveyInstanceForUser(surveyId, playerId, created);
    return {
      fullLink: Instances.getLinkForSurveyFromInstance(surveyId, surveyInstanceId),
      relativeLink: surveyPath(surveyId, surveyInstanceId),
      surveyInstanceId,
    };
  },

  async createSurveyInstanceAndLinkForTeam(surveyId: string, teamId: string, created?: Date): Promise<SurveyLinks[]> {
    const links: SurveyLinks[] = [];
    // A player must be both in the team and among the seen players to get a survey. The instances
    // are created one by one, and nothing here takes back the earlier ones if a later one fails.
    const seen = await seenPlayers({ teamId });
    for (const playerId of await idsOfPlayersIn(teamId)) {
      if (!seen.has(playerId)) continue;
      links.push(await Instances.createSurveyInstanceAndLink(surveyId, playerId, created));
    }
    return links;
  },

  // The two parts are joined as they are, with no slash added between them.
  getLinkForSurveyFromInstance: (surveyId: string, instanceId: string): string =>
    settings().rootUrl + surveyPath(surveyId, instanceId),
  getRelativeLinkForSurveyFromInstance: surveyPath,

  getSurveyInstanceById: (instanceId: string) => surveyInstances.get(instanceId),
  // The helper returns the arguments of find as a list, so filter and order stay together.
  getIncompleteSurveysForUser: (playerId: string) => surveyInstances.find(...openInstances(playerId)),
  getCompleteOrExpiredSurveysForUser: (playerId: string) =>
    surveyInstances.find(...completeOrExpiredInstances(playerId)),
  getCompleteSurveysForUser: (playerId: string) => surveyInstances.find(...completeInstances(playerId)),
  getLatestSurveyInstanceForUser: (playerId: string, surveyId: string) =>
    surveyInstances.findOne({ playerId, surveyId }, newestFirst),
  getLatestCompletedSurveyInstanceForUser: (playerId: string) =>
    surveyInstances.findOne(...completeInstances(playerId)),

  loadAnswersForInstance: (surveyInstanceId: string) => responses.find({ surveyInstanceId }),
  loadAnswersForInstanceArray: async (surveyInstanceId: string) =>
    byQuestion(await responses.find({ surveyInstanceId })),

  /** Who got a survey of the coach lately, and who of them has not completed one. An assistant hears of its players. */
  async getPlayerIdsWithIncompleteSurveys(coachId: string, teamId: string) {
    const coach = await users.get(coachId);
    // An assistant owns no surveys here, so those of the head coach for this team are taken. An
    // unknown coach id is used as it stands.
    const own = await surveys.find({ coach: coach ? headCoachOf(coach, teamId) : coachId }, { fields: { _id: 1 } });
    const recent = await sentSince(hoursAgo(hoursOfInterest), {
      surveyId: { $in: own.map(({ _id }) => _id) },
      zone: await surveyZoneOfTeam(teamId),
    });
    // One open survey is enough to be listed, even if the player has completed another.
    const playerIncompleteIds = distinct(recent.filter(({ complete }) => !complete).map(({ playerId }) => playerId));
    // Not made distinct for a head coach: a player with two recent surveys is in this list twice.
    // For an assistant, both lists name a player once.
    const playersIdsAllSurveys = recent.map(({ playerId }) => playerId);
    if (!isAssistant(coach)) return { playerIncompleteIds, playersIdsAllSurveys };

    const seen = new Set((await Player.getMyPlayers(coachId, teamId)).map(({ _id }) => _id));
    return {
      playerIncompleteIds: playerIncompleteIds.filter((id) => seen.has(id)),
      playersIdsAllSurveys: distinct(playersIdsAllSurveys).filter((id) => seen.has(id)),
    };
  },
};

/**
 * Keeps the first occurrence of an id, so the order stays.
 */
const distinct = (ids: readonly string[]): string[] => [...new Set(ids)];
