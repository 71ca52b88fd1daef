import { dayOf } from '../../platform/time/zones';
import type { SurveyInstanceDoc } from './surveys';

type Sent = Pick<SurveyInstanceDoc, 'playerId' | 'surveyId' | 'created' | 'complete'>;

/**
 * Tells of each of the surveys whether the player has taken it. Who got it more than once on a day, such as by hand too, has
 * taken it with any of the copies. `wellness/survey-sums.server.ts` counts by the same rule in the database.
 */
export function takenAmong(sent: readonly Sent[], zone: string): (one: Sent) => boolean {
  const keyOf = ({ playerId, surveyId, created }: Sent) => [playerId, surveyId, dayOf(created, zone)].join(' ');
  const taken = new Set(sent.filter(({ complete }) => complete).map(keyOf));
  return (one) => one.complete || taken.has(keyOf(one));
}
