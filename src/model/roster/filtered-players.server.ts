import { z } from 'zod';
import { id } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { coachOfTeam, isCaller, userIfAny } from '../people/access.server';
import { groups, players } from '../people/records.server';
import { openingGroups, rosterOf } from '../people/visible';
import { byColor, type FilteredPlayers } from './filtered-players';

/** What lists of players leave on the server: no card shows it, and it is most of the record. */
export const shownInLists = { latestSurveyScores: 0, biometrics: 0, externalDevices: 0 } as const;

/** The order of a list: by last name or by health, either way. Anything else is by last name. */
export const playerOrder = z
  .union([z.object({ playerHealth: z.literal([1, -1]) }), z.object({ lastName: z.literal([1, -1]) })])
  .catch({ lastName: 1 });

export type PlayerOrder = z.infer<typeof playerOrder>;

/** The players of a team whom the coach may see. */
async function getFilteredPlayers(
  coachId: string,
  teamId: string,
  sort: PlayerOrder,
): Promise<FilteredPlayers | undefined> {
  const user = await userIfAny(coachId);
  if (!user) return undefined;
  const opening = await groups.find(openingGroups(user, teamId));
  const roster = { $and: [rosterOf(user, teamId, opening), { teams: teamId }] };
  return byColor(await players.find(roster, { sort, fields: shownInLists }));
}

export const filteredPlayersMethods = methods({
  getFilteredPlayers: {
    args: [id, id, playerOrder],
    may: async (coachId, teamId) => isCaller(coachId) && coachOfTeam({ teamId }),
    run: getFilteredPlayers,
    unblock: true,
    again: true,
  },
});
