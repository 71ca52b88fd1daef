import { isZone } from '../../platform/time/zone-names';
import type { PlayerDoc } from '../people/roster';
import { getTimezoneForCoach, headCoachZone } from '../people/zones.server';
import { surveys } from './records.server';
import type { SurveyDoc } from './surveys';

/** Whose clocks a survey goes by. Clients can store any text as its zone. */
export async function surveyZone({ localTimeZone, coach }: SurveyDoc): Promise<string> {
  return [localTimeZone, await getTimezoneForCoach(coach)].find(isZone) ?? 'UTC';
}

/** The zone in which a team answers: that of its first survey, which callers may know already, else its head coach's. */
export async function surveyZoneOfTeam(
  teamId: string,
  known?: readonly Pick<SurveyDoc, 'localTimeZone'>[],
): Promise<string> {
  const [first] = known ?? (await surveys.find({ teamId }, { fields: { localTimeZone: 1 }, limit: 1 }));
  return isZone(first?.localTimeZone) ? first.localTimeZone : headCoachZone(teamId);
}

/** Of a player's teams the first one counts. */
export const surveyZoneOfPlayer = async ({ teams: [teamId] = [] }: Pick<PlayerDoc, 'teams'>): Promise<string> =>
  teamId ? surveyZoneOfTeam(teamId) : 'UTC';

export interface TeamOfViewer {
  teamId: string;
  /** Whose clock counts; without a zone of its own, the team's. */
  coachId?: string | undefined;
}

export async function viewerZone({ teamId, coachId }: TeamOfViewer): Promise<string> {
  const own = coachId ? await getTimezoneForCoach(coachId) : undefined;
  return own ?? surveyZoneOfTeam(teamId);
}
