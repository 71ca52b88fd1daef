import { collection } from '../../platform/store/collection.server';
import type { Doc } from '../../platform/store/documents';
import { once } from '../../platform/store/once.server';
import { dayOf } from '../../platform/time/zones';
import { headCoachZone } from '../people/zones.server';
import { teamSessions } from './records.server';
import { startOf, type TeamSessionDoc } from './sessions';

/**
 * Whom a coach has named as the wearer of a transmitter in one session. It holds on the day for which it was said: on another
 * day, to which the session may be moved, others wore it.
 */
interface NamedWearerDoc extends Doc {
  teamSessionId: string;
  transmitterId: string;
  playerId: string;
  /** Such as "2026-03-05". */
  day?: string;
}

/** Beside the session, which many may read who don't see all players. */
export const namedWearers = collection<NamedWearerDoc>('sessionWearers', { index: ['teamSessionId', 'day'] });

export const dayOfSession = async (session: TeamSessionDoc): Promise<string> =>
  dayOf(startOf(session), await headCoachZone(session.teamId));

/** Earlier versions didn't note the day: it is the one on which the session is now. */
export const noteDaysOfWearers = (): Promise<void> =>
  once('named wearers have their day', async () => {
    for (const { _id, teamSessionId } of await namedWearers.find({ day: null })) {
      const session = await teamSessions.get(teamSessionId);
      if (session) await namedWearers.updateOne({ _id }, { $set: { day: await dayOfSession(session) } });
    }
  });
