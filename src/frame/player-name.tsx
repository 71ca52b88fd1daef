import { observer } from 'mobx-react-lite';
import { type PlayerDoc, shortNames } from '../model/people/roster';
import { Player } from '../model/roster/player.client';
import { Team } from '../model/roster/team.client';
import { account } from '../platform/server.client';

/** As the lists of the coach's team call the player. */
export const calledName = (player: PlayerDoc | undefined): string | undefined =>
  player && shortNames(Player.getMyPlayers(account.userId, Team.getCurrentTeamId() ?? undefined))(player);

/** Such as "#17 - Miller", or the name alone of a player without a number; nothing while the coach can't see the player. */
export const PlayerName = observer(function PlayerName({ playerId }: { playerId: string }) {
  const player = Player.getPlayer(playerId, account.userId, Team.getCurrentTeamId() ?? undefined);
  if (!player) return null;
  const name = calledName(player);
  return player.playerNumber ? `#${player.playerNumber} - ${name}` : name;
});
