import { dayOf } from '../../platform/time/zones';
import type { SurveyInstanceDoc } from './surveys';

type Sent = Pick<SurveyInstanceDoc, 'playerId' | 'surveyId' | 'created' | 'complete' | 'delivery'>;

/**
 * Tells of each of the surveys whether the player has taken it. Who got it more than once on a day, such as by hand too, has
 * taken it with any of the copies; but a daily one only with itself or a later copy, as the day may have had two trainings.
 * `wellness/survey-sums.server.ts` counts by the same rule in the database.
 */
export function takenAmong(sent: readonly Sent[], zone: string): (one: Sent) => boolean {
  const keyOf = ({ playerId, surveyId, created }: Sent) => [playerId, surveyId, dayOf(created, zone)].join(' ');
  const lastTaken = new Map<string, Date>();
  for (const one of sent) {
    const key = keyOf(one);
    if (one.complete && one.created >= (lastTaken.get(key) ?? one.created)) lastTaken.set(key, one.created);
  }
  return (one) => {
    const last = lastTaken.get(keyOf(one));
    return one.complete || (last !== undefined && (!one.delivery || one.created <= last));
  };
}
