import { account, remote } from '../../platform/server.client';
import type { Selector } from '../../platform/store/documents';
import { groups, players, users } from '../people/records.client';
import type { PlayerDoc, UserId } from '../people/roster';
import { byLastName, concerning, openablePlayers, openingGroups, type PlayerRule, rosterOf } from '../people/visible';
import type { playerMethods } from './player.server';
import { clientToken } from './player-verification.client';
import { Team } from './team.client';

const server = remote<typeof playerMethods>();
type NewPlayer = Parameters<typeof server.addPlayer>[0];

/** The players as screens use them. What returns at once reads what the server has sent, and can be observed. */
export const Player = {
  getPlayerById: server.getPlayerById,
  getPlayerByTransmitterId: server.getPlayerByTransmitterId,
  getPlayerTransmitterId: server.getPlayerTransmitterId,
  getPlayerTransmitterIdAndExternalHR: server.getPlayerTransmitterIdAndExternalHR,
  getSurveys: server.getSurveys,
  saveToken: server.saveToken,
  logoutPlayer: server.logoutPlayer,

  /** Without a team the player joins the one that the device works on. No id means refused. */
  addPlayer: (player: Omit<NewPlayer, 'teamId' | 'clientToken'> & { teamId?: string | null }) =>
    server.addPlayer({
      ...player,
      teamId: player.teamId ?? Team.getCurrentTeamId() ?? '',
      clientToken: clientToken(),
    }),
  addPlayerByCSV: server.addPlayerByCSV,
  updatePlayer: server.updatePlayer,
  removePlayer: server.removePlayer,
  addPlayerToGroup: server.addPlayerToGroup,
  removePlayerFromGroup: server.removePlayerFromGroup,

  /** The same as `getMyPlayers`, asked of the server: for the signed-in user, whoever is named. */
  getMyPlayersCS: (_coachId: UserId, teamId?: string) => server.getMyPlayersCS(account.userId, teamId, 'promise'),
  getPlayersInOrg: () => server.getPlayersInOrg({ userId: account.userId }),

  getMyPlayers: (coachId: UserId = account.userId, teamId?: string): PlayerDoc[] =>
    players().find(playersOf(rosterOf, coachId, teamId), byLastName),

  getTotalPlayerCount: (coachId: UserId, teamId?: string): number => Player.getMyPlayers(coachId, teamId).length,

  /** Those whose latest answers were low. */
  getMyPlayersOfConcern: (coachId: UserId = account.userId, teamId?: string): PlayerDoc[] =>
    players().find(concerning(playersOf(rosterOf, coachId, teamId), teamId), byLastName),

  /** The player, if the coach may see it. */
  getPlayer: (playerId: string, coachId: UserId = account.userId, teamId?: string): PlayerDoc | undefined =>
    players().findOne({ _id: playerId, $and: [playersOf(openablePlayers, coachId, teamId)] }),
};

function playersOf(rule: PlayerRule, coachId: UserId, teamId: string | undefined): Selector<PlayerDoc> {
  const user = users().get(coachId);
  return user ? rule(user, teamId, groups().find(openingGroups(user, teamId))) : { _id: { $in: [] } };
}
