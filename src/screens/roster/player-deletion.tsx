import { fullNameOf, type PlayerDoc } from '../../model/people/roster';

/** What is asked before a player is deleted, wherever somebody does it. */
export const PlayerDeletion = ({
  player = {},
}: {
  player: Pick<PlayerDoc, 'firstName' | 'lastName' | 'cellPhone'> | undefined;
}) => (
  <>
    Are you sure you want to delete <strong>"{fullNameOf(player)}"?</strong> All survey history and data collected from
    this player will be erased!
  </>
);
