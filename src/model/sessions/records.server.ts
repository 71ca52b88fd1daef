import { collection } from '../../platform/store/collection.server';
import type { Doc } from '../../platform/store/documents';
import type { TeamSessionDoc, TeamSessionTagDoc } from './sessions';

export const teamSessions = collection<TeamSessionDoc>('teamSessions', {
  index: ['teamId', 'date', 'startedAt', 'completedAt'],
});
export const teamSessionTags = collection<TeamSessionTagDoc>('teamSessionTags', { index: ['teamId'] });

/** Whom a coach has named as the wearer of a transmitter in one session. */
interface NamedWearerDoc extends Doc {
  teamSessionId: string;
  transmitterId: string;
  playerId: string;
}

/** Beside the session, which many may read who don't see all players. */
export const namedWearers = collection<NamedWearerDoc>('sessionWearers', { index: ['teamSessionId'] });
