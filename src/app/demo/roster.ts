/*
 * Creates the players group by group, then an assistant coach who may see one group. Each group is
 * stored after its players, because it needs the ids that addPlayer returns. The returned ids keep
 * the order of the table below, and callers use that order when they take the first few players.
 */
import { OtherCoaches } from '../../model/coaches/other-coaches.server';
import { Group } from '../../model/roster/group.server';
import { Player } from '../../model/roster/player.server';

const positions = {
  Guards: ['Jordan Reyes', 'Malik Carter', 'Tyler Brooks', 'Andre Wallace', 'Cole Bennett', 'Devin Price'],
  Forwards: ['Marcus Hill', 'Isaiah Grant', 'Luke Sanders', 'Noah Fischer', 'Elijah Ward', 'Owen Maddox'],
  Centers: ['Xavier Stone', 'Gabriel Novak', 'Trevor Lindqvist'],
};

export interface DemoTeam {
  teamId: string;
  coachId: string;
  timezone: string;
}

/** Fifteen players in three groups, and an assistant coach for one of them. Returns the players' ids. */
export async function addRoster({ teamId, coachId, timezone }: DemoTeam): Promise<string[]> {
  const everybody: string[] = [];
  for (const [groupName, names] of Object.entries(positions)) {
    const players: string[] = [];
    for (const name of names) {
      const [firstName, lastName] = name.split(' ');
      // Counts across groups: `everybody` holds the finished groups and `players` the current one.
      // The first forward gets 6 + 0 + 1 = 7, hence playerNumber 21.
      const number = everybody.length + players.length + 1;
      players.push(
        await Player.addPlayer({
          firstName,
          lastName,
          cellPhone: `55501001${String(number).padStart(2, '0')}`,
          playerNumber: String(number * 3),
          coachId,
          teamId,
          surveysEnabled: true,
          announcementsEnabled: true,
        }),
      );
    }
    await Group.addGroup({ groupName, players, coachId, teamId });
    // Only now, after the group is complete; adding players earlier would count them twice in
    // `number`.
    everybody.push(...players);
  }
  // If the team has no groups, the assistant is still added, with an empty groupArray.
  const [guards] = await Group.getTeamGroups(teamId);
  await OtherCoaches.addCoach({
    addedBy: coachId,
    teamId,
    firstName: 'Sam',
    lastName: 'Whitfield',
    emailAddress: 'assistant@demo.invalid',
    playerAccess: 'player_groups',
    playerArray: [],
    groupArray: guards ? [guards._id] : [],
    timezone,
  });
  return everybody;
}
