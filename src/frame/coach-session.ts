import { autorun, observable, runInAction, untracked } from 'mobx';
import { Org } from '../model/coaches/org.client';
import { accessFor, isAssistant } from '../model/people/access';
import { users } from '../model/people/records.client';
import type { TeamAccessRecord } from '../model/people/roster';
import { Team } from '../model/roster/team.client';
import { ROUTES } from '../model/routes';
import type { Subscription } from '../platform/ddp/link.client';
import { account, subscribe } from '../platform/server.client';
import { notify } from '../ui/notice';
import { followRoster } from './kept-lists';
import { masterController } from './master-controller';
import { router } from './navigation';

/**
 * Keeps what every coach screen reads on the page for as long as a coach is signed in: the own record, the teams, and the
 * groups and players of the current team. A switch of team moves the last two along. When the coach goes, however that
 * came about, the device forgets the team and the organisation.
 */
export function followCoach(): () => void {
  let coachId: string | null = null;
  const held = observable.box<readonly Subscription[]>([], { deep: false });
  /** Once the players of a team are asked for, they stay. */
  let playersOf: string | null = null;
  /** What an assistant was shown of the team. */
  let opened: TeamAccessRecord | undefined;
  const hold = (next: Subscription[]) => {
    // The new ones are held before the old ones go: what both ask for never leaves the page.
    const before = untracked(() => held.get());
    runInAction(() => held.set(next));
    for (const subscription of before) subscription.stop();
  };
  const stop = autorun(() => {
    const { userId } = account;
    // Who signs in by a mailed link may take the place of somebody else.
    if (!userId && account.isRemoved) notify(noAccess);
    if (!userId || (coachId && coachId !== userId)) {
      forgetCoach();
      opened = undefined;
    }
    coachId = userId;
    if (!userId) return hold([]);
    const own = [subscribe('userData'), subscribe('getTeamsForCoach')];
    // A part of the own record comes with the sign-in, before the rest.
    const complete = own.every(({ ready }) => ready);
    const user = users().get(userId);
    const entry = opened && accessFor(user, opened.teamId);
    if (complete && opened && !stillOpens(entry, opened)) {
      if (user && !entry) notify(noAccess);
      return router.load(router.place.url);
    }
    const teamId = chooseTeam(userId, complete);
    if (complete) opened = teamId && isAssistant(user) ? accessFor(user, teamId) : undefined;
    const orgId = user?.profile?.orgId;
    if (orgId && orgId !== Org.getCurrentOrgId()) Org.setCurrentOrgId(orgId);
    masterController.set({ user: complete ? user : undefined, userId, orgId: Org.getCurrentOrgId(), teamId });
    if (playersOf !== teamId && !awaitsSummary(teamId)) playersOf = teamId;
    hold([
      ...own,
      ...(teamId ? [subscribe('getMyGroups', teamId), subscribe('teamNews', teamId)] : []),
      ...(teamId && playersOf === teamId ? [subscribe('getMyPlayers', teamId)] : []),
    ]);
  });
  const stopFollowing = followRoster(() => held.get().every(({ ready }) => ready));
  return () => {
    stopFollowing();
    stop();
    hold([]);
  };
}

const noAccess = 'You no longer have access to this team.';

/**
 * Whether an assistant's entry for a team surely opens all that it did. When it doesn't, the page starts anew: it still shows
 * what the assistant isn't to see any more, and what is being written to one team must not reach another.
 */
const stillOpens = (entry: TeamAccessRecord | undefined, before: TeamAccessRecord): boolean =>
  entry?.playerAccess === 'all_players' ||
  (entry?.playerAccess === before.playerAccess &&
    hasAll(entry?.playerArray, before.playerArray) &&
    hasAll(entry?.groupArray, before.groupArray));

const hasAll = (ids: readonly string[] = [], wanted: readonly string[] = []) => wanted.every((id) => ids.includes(id));

function forgetCoach(): void {
  Org.removeCurrentOrgId();
  Team.removeCurrentTeamId();
  masterController.forgetLists();
  masterController.set({ user: undefined, userId: null, orgId: null, teamId: null });
}

/**
 * Whether the home screen still waits for its figures. The records of a large team's players take a weak network more than
 * a second, so they come after them. A page that has just begun is on its way home from "/".
 */
const awaitsSummary = (teamId: string | null) =>
  ['/', ROUTES.TEAM_SUMMARY].includes(router.place.path) && masterController.summarizedTeamId !== teamId;

/** The device's team. Where it has none, or one that isn't the coach's any more, it becomes the coach's first, if any. */
function chooseTeam(coachId: string, complete: boolean): string | null {
  const current = Team.getCurrentTeamId();
  const teams = Team.getTeamsForCoach({ coachId });
  if (current && (!complete || teams.some(({ _id }) => _id === current))) return current;
  const [first] = teams;
  if (first) Team.setCurrentTeamId(first._id);
  else if (current) Team.removeCurrentTeamId();
  return first?._id ?? null;
}

/** Makes another team the current one. What was kept of the former team's lists is no longer looked at. */
export function switchTeam(teamId: string): void {
  Team.setCurrentTeamId(teamId);
  masterController.forgetLists();
}

/** Signs the coach out, also without a link to the server. */
export function signOutCoach(): void {
  account.signOut().catch((error) => console.error(error));
}
