import { observer } from 'mobx-react-lite';
import { Player } from '../model/roster/player.client';
import { Team } from '../model/roster/team.client';
import { account } from '../platform/server.client';

/** Such as "#17 - Miller", or the name alone of a player without a number; nothing while the coach can't see the player. */
export const PlayerName = observer(function PlayerName({ playerId }: { playerId: string }) {
  const player = Player.getPlayer(playerId, account.userId, Team.getCurrentTeamId() ?? undefined);
  if (!player) return null;
  return player.playerNumber ? `#${player.playerNumber} - ${player.lastName}` : player.lastName;
});
