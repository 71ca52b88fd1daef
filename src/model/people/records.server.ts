import { usersAs } from '../../platform/accounts/users.server';
import { collection } from '../../platform/store/collection.server';
import type { GroupDoc, OrgDoc, PlayerDoc, TeamDoc, UserDoc } from './roster';

export const users = usersAs<UserDoc>();
export const teams = collection<TeamDoc>('teams', { index: ['coachId', 'passcode', 'orgId'] });
export const players = collection<PlayerDoc>('players', {
  index: ['coach', 'cellPhone', 'transmitterId', 'wellnessUntil'],
  lists: ['teams'],
});
/** As a player's `wellnessUntil`: its averages, health and colour are worked out anew within a minute. */
export const outdated = new Date(0);
export const groups = collection<GroupDoc>('groups', { index: ['coachId'], lists: ['teams', 'players'] });
export const orgs = collection<OrgDoc>('orgs', { index: ['name', 'shortName'] });
