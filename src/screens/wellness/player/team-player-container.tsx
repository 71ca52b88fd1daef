import { observer } from 'mobx-react-lite';
import { useKeptList } from '../../../frame/kept-lists';
import { masterController } from '../../../frame/master-controller';
import { router } from '../../../frame/navigation';
import { useHeaderTitle } from '../../../frame/page-title';
import { calledName } from '../../../frame/player-name';
import { players } from '../../../model/people/records.client';
import { Player } from '../../../model/roster/player.client';
import { PlayerDetails } from '../../../model/wellness/player-details.client';
import { LoadedView } from '../../../ui/kit/loaded';
import { NoPlayer } from '../../roster/missing';
import { type PlayerSoFar, TeamPlayerLevelOneView } from './player-level-one';
import { TeamPlayerLevelTwoView } from './player-level-two';

interface Inputs {
  isWellness?: boolean;
}

/** One player: at first sight, or one aspect of the player closer. */
export const TeamPlayerContainer = observer(function TeamPlayerContainer() {
  const { playerId = '', itemzoom } = router.place.parameters;
  return itemzoom ? <TeamPlayerLevelTwoView playerId={playerId} itemzoom={itemzoom} /> : <LevelOne />;
});

export const TeamPlayerOnlyWellnessContainer = () => <LevelOne isWellness />;

/** What a coach sees first of one player. The list's own record shows until the rest is here. */
const LevelOne = observer(function LevelOne({ isWellness = false }: Inputs) {
  const { userId, teamId, selectedPlayer } = masterController;
  const { playerId = '' } = router.place.parameters;
  // Whoever was looked at before counts only if the address names the same player.
  const known = selectedPlayer?._id === playerId ? selectedPlayer : undefined;
  const details = useKeptList<PlayerSoFar | null>(
    userId && teamId ? `player ${teamId} ${playerId}` : undefined,
    async () => {
      if (!userId || !teamId) return undefined;
      const answer = await PlayerDetails({ userId, teamId, playerId });
      // Refused is also a player of another team; the address soon brings the coach there.
      if (!answer?.playerDoc) return (await Player.getPlayerById({ playerId })) ? undefined : null;
      const { playerDoc } = answer;
      if (router.place.parameters.playerId === playerId) masterController.set({ selectedPlayer: playerDoc, playerId });
      return { ...answer, playerDoc };
    },
    { start: known && { playerDoc: known } },
  );
  const { answer } = details;
  useHeaderTitle(answer === null ? 'Player' : calledName(answer?.playerDoc ?? players().get(playerId)));
  return (
    <LoadedView of={details} failure="The player could not be loaded.">
      {(player) => (player ? <TeamPlayerLevelOneView player={player} isWellness={isWellness} /> : <NoPlayer />)}
    </LoadedView>
  );
});
