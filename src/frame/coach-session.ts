import { autorun } from 'mobx';
import { Org } from '../model/roster/org.client';
import { users } from '../model/roster/records.client';
import { Team } from '../model/roster/team.client';
import type { Subscription } from '../platform/ddp/link.client';
import { account, subscribe } from '../platform/server.client';
import { finishLater, Later } from './later';
import { masterController } from './master-controller';

/**
 * Keeps what every coach screen reads on the page for as long as a coach is signed in: the own record, the teams, and the
 * groups and players of the current team. A switch of team moves the last two along.
 */
export function followCoach(): () => void {
  let held: Subscription[] = [];
  const hold = (next: Subscription[]) => {
    // The new ones are held before the old ones go: what both ask for never leaves the page.
    const before = held;
    held = next;
    for (const subscription of before) subscription.stop();
  };
  const stop = autorun(() => {
    const { userId } = account;
    if (!userId) {
      masterController.set({ user: undefined, userId: null, orgId: null, teamId: null });
      return hold([]);
    }
    const teamId = chooseTeam(userId);
    const user = users().get(userId);
    if (!Org.getCurrentOrgId() && user?.profile?.orgId) Org.setCurrentOrgId(user.profile.orgId);
    masterController.set({ user, userId, orgId: Org.getCurrentOrgId(), teamId });
    hold([
      subscribe('userData'),
      subscribe('getTeamsForCoach'),
      ...(teamId ? [subscribe('getMyGroups', teamId), subscribe('getMyPlayers', teamId)] : []),
    ]);
  });
  return () => {
    stop();
    hold([]);
  };
}

/** The device's team, or, where it has none, the coach's first. */
function chooseTeam(coachId: string): string | null {
  const current = Team.getCurrentTeamId();
  if (current) return current;
  const [first] = Team.getTeamsForCoach({ coachId });
  if (first) Team.setCurrentTeamId(first._id);
  return first?._id ?? null;
}

/**
 * Makes another team the current one. What was kept of the former team's lists is no longer looked at, and the team
 * summary, when it shows, loads again.
 */
export function switchTeam(teamId: string): void {
  Team.setCurrentTeamId(teamId);
  masterController.forgetLists();
  Later.remove('team-summary-update');
  Later.q('team-summary-update').run(() => masterController.set({ userId: account.userId, teamId }));
}

/** Signs the coach out and leaves nothing of it on the device. What it has still to save goes out first. */
export async function signOutCoach(): Promise<void> {
  void finishLater();
  await account.signOut().catch((error) => console.error(error));
  Org.removeCurrentOrgId();
  Team.removeCurrentTeamId();
  masterController.forgetLists();
}
