import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { runLater } from '../../../frame/later';
import { masterController } from '../../../frame/master-controller';
import { router } from '../../../frame/navigation';
import { PlayerDetails } from '../../../model/wellness/player-details.client';
import { LoadedView, useLoaded } from '../../../ui/kit/loaded';
import { type PlayerSoFar, TeamPlayerLevelOneView } from './player-level-one';
import { TeamPlayerLevelTwoView } from './player-level-two';

const { header } = masterController.plugins;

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
  const details = useLoaded<PlayerSoFar>(
    userId && teamId ? `${teamId} ${playerId}` : undefined,
    async () => {
      if (!userId || !teamId) return undefined;
      await runLater('team-player-list-update');
      const answer = await PlayerDetails({ userId, teamId, playerId });
      if (!answer?.playerDoc) return undefined;
      const { playerDoc } = answer;
      if (router.place.parameters.playerId === playerId) masterController.set({ selectedPlayer: playerDoc, playerId });
      return { ...answer, playerDoc };
    },
    known && { playerDoc: known },
  );
  const lastName = details.answer?.playerDoc.lastName;
  useEffect(() => {
    header.title = lastName ?? '';
  }, [lastName]);
  return (
    <LoadedView of={details} failure="The player could not be loaded.">
      {(player) => <TeamPlayerLevelOneView player={player} isWellness={isWellness} />}
    </LoadedView>
  );
});
