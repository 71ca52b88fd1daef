import type { Selector } from '../../platform/store/documents';
import { accessFor, headCoachOf, isAssistant } from './access';
import type { TeamAccessRecord, UserDoc } from './roster';

/** Who assists on a team and how much of it an assistant may hand on, for server and client alike. */

export const byLastNameInProfile = { sort: { 'profile.lastName': 1 } } as const;

/**
 * The assistants to whom the coach, or the coach it assists, has opened the team. Nothing for an assistant without
 * access to it.
 */
export function assistantsOf(coach: UserDoc, teamId: string): Selector<UserDoc> | undefined {
  if (isAssistant(coach) && !accessFor(coach, teamId)?.playerAccess) return undefined;
  return { role: 'other_coach', access: { $elemMatch: { teamId, adminCoachId: headCoachOf(coach, teamId) } } };
}

/**
 * Whether what the wanted entry opens can grow beyond what the own one opens: teams and groups get new players. What
 * both open today is for the caller to compare.
 */
export function canOutgrow(own: TeamAccessRecord, wanted: TeamAccessRecord): boolean {
  if (own.playerAccess === 'all_players' || wanted.playerAccess === 'some_players') return false;
  if (own.playerAccess !== 'player_groups' || wanted.playerAccess !== 'player_groups') return true;
  return !wanted.groupArray?.every((groupId) => own.groupArray?.includes(groupId));
}
