import type { GroupDoc, PlayerDoc } from '../../model/people/roster';
import { fullNameOf, withNumberEnd } from '../../model/people/roster';
import type { SurveyInstanceDoc } from '../../model/surveys/surveys';
import type { MissingPlayer } from '../../model/wellness/breakdowns';

/** What the kiosk's list has shown last. The page keeps it, so that players go on while the network is away. */

interface TeamOfCoach {
  userId: string;
  teamId: string;
}

interface KioskData {
  teamGroups: readonly GroupDoc[];
  allPlayerDocs: readonly PlayerDoc[];
  playersMissingSurveysDocs: readonly MissingPlayer[];
}

let last: (TeamOfCoach & { data: KioskData }) | undefined;

export function keepKioskData(team: TeamOfCoach, data: KioskData): KioskData {
  last = { ...team, data };
  return data;
}

export const lastKioskData = ({ userId, teamId }: Record<keyof TeamOfCoach, string | null>): KioskData | undefined =>
  last?.userId === userId && last.teamId === teamId ? last.data : undefined;

/** A survey that the list has offered. */
export const offeredInKiosk = (instanceId: string): SurveyInstanceDoc | undefined =>
  last?.data.playersMissingSurveysDocs
    .flatMap(({ inCompleteSurveys = [] }) => inCompleteSurveys)
    .find(({ _id }) => _id === instanceId);

/** Whose survey it is, so that nobody answers for somebody else. */
export function nameInKiosk(playerId: string | undefined): string | undefined {
  const player = last?.data.allPlayerDocs.find(({ _id }) => _id === playerId);
  return player && fullNameOf(withNumberEnd(player));
}

/** All that the surveys of a team are made of. The kiosk's screens hold it, so that it is there for the next player. */
export const surveysOfKiosk = (teamId: string | null | undefined) =>
  [['getMySurveysAndQuestions', teamId], ['getAllQuestionTypes']] as const;
