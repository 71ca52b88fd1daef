/*
 * Lets the coach say who counts in a session: the whole team, or single players who are picked in
 * a search field and taken out of a list again. Nothing is kept here; both cards are drawn from
 * the two values of the form, and each choice goes up through `change` as a part of it. Switching
 * to the whole team sends `playerOpt` alone, so the chosen players are still there on switching
 * back.
 */
import Button from '@mui/material/Button';
import { DeleteIconWithConfirm } from '../../../ui/confirm-delete';
import { Card } from '../../../ui/kit/card';
import { Radios } from '../../../ui/kit/radios';
import { Row } from '../../../ui/kit/rows';
import type { PlayerOptionRecord } from '../../../ui/player-chooser';
import { PlayerChooser } from '../../../ui/player-chooser';
import type { DayForm } from './day-form';

interface PlayersInputs extends Pick<DayForm, 'playerOpt' | 'selectedPlayers'> {
  playerData: readonly PlayerOptionRecord[];
  change: (changes: Partial<Pick<DayForm, 'playerOpt' | 'selectedPlayers'>>) => void;
}

/** Whose transmitters count in a new session. */
export function PlayersInSession({ playerOpt, selectedPlayers, playerData, change }: PlayersInputs) {
  // Compares ids and not objects, so a player is recognised also when the team's list has been
  // loaded anew. Whoever is found is left out of the choices and can't be added twice.
  const isChosen = ({ _id }: PlayerOptionRecord) => selectedPlayers.some((player) => player._id === _id);
  return (
    <>
      <Card title="Players in Session:">
        <Radios
          row
          options={{ all: 'All Players', custom: 'Specific Players' }}
          value={playerOpt}
          change={(chosen) => change({ playerOpt: chosen })}
        />
        {playerOpt === 'custom' && (
          <PlayerChooser
            // The field is empty again after each choice.
            key={selectedPlayers.length}
            players={playerData.filter((player) => !isChosen(player))}
            chosen={null}
            onPlayerChosen={(player) => player && change({ selectedPlayers: [...selectedPlayers, player] })}
          />
        )}
      </Card>
      <Card title="Selected Players:">
        {playerOpt === 'all' ? (
          <p className="recorded-day__text">All players</p>
        ) : (
          <SelectedPlayerList
            selectedPlayers={selectedPlayers}
            totalPlayers={playerData.length}
            removePlayer={(id) => change({ selectedPlayers: selectedPlayers.filter(({ _id }) => _id !== id) })}
            removeAllPlayers={() => change({ selectedPlayers: [] })}
          />
        )}
      </Card>
    </>
  );
}

interface ListInputs {
  selectedPlayers: readonly PlayerOptionRecord[];
  /**
   * The size of the whole team, against which the chosen ones are counted.
   */
  totalPlayers: number;
  removePlayer: (playerId: string) => void;
  removeAllPlayers: () => void;
}

/**
 * With nobody left the count reads 0, yet `getSelectedPlayerIds` then returns the same empty list
 * as for the whole team.
 */
const SelectedPlayerList = ({ selectedPlayers, totalPlayers, removePlayer, removeAllPlayers }: ListInputs) => (
  <>
    <Button onClick={removeAllPlayers}>Clear All</Button>
    {selectedPlayers.map(({ _id, fullName }) => (
      <Row
        key={_id}
        side={
          <DeleteIconWithConfirm
            title="Player"
            message={`Are you sure you want to remove ${fullName} from the session?`}
            deleteIconColor="var(--red-deep)"
            onConfirmDelete={() => removePlayer(_id)}
          />
        }
      >
        {fullName}
      </Row>
    ))}
    <p className="recorded-day__count">
      {selectedPlayers.length} of {totalPlayers}
    </p>
  </>
);
