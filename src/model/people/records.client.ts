import { documents } from '../../platform/server.client';
import type { GroupDoc, OrgDoc, PlayerDoc, TeamDoc, UserDoc } from './roster';

/** What the server has sent of the roster's records. Of users it is the signed-in one and a team's assistant coaches. */

export const users = () => documents<UserDoc>('users');
export const teams = () => documents<TeamDoc>('teams');
export const players = () => documents<PlayerDoc>('players');
export const groups = () => documents<GroupDoc>('groups');
export const orgs = () => documents<OrgDoc>('orgs');
