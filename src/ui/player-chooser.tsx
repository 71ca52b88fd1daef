import Autocomplete from '@mui/material/Autocomplete';
import TextField from '@mui/material/TextField';
import { useState } from 'react';

/** A player that can be chosen. */
export interface PlayerOptionRecord {
  _id: string;
  fullName: string;
}

interface ChooserInputs {
  players: readonly PlayerOptionRecord[];
  chosen: PlayerOptionRecord | null;
  onPlayerChosen: (player: PlayerOptionRecord | null) => void;
}

/** Finds a player by any part of the name. Only one of the list can be chosen. */
export function PlayerChooser({ players, chosen, onPlayerChosen }: ChooserInputs) {
  const [typed, setTyped] = useState('');
  return (
    <Autocomplete
      sx={{ flex: 1, minWidth: 0 }}
      options={[...players]}
      value={chosen}
      onChange={(_, player) => onPlayerChosen(player)}
      inputValue={typed}
      onInputChange={(_, text) => setTyped(text)}
      // What was only typed is nobody.
      onKeyDown={({ key }) => key === 'Enter' && setTyped('')}
      getOptionLabel={({ fullName }) => fullName}
      getOptionKey={({ _id }) => _id}
      isOptionEqualToValue={(one, other) => one._id === other._id}
      openOnFocus
      autoHighlight={false}
      renderInput={(params) => <TextField {...params} label="Choose a Player" />}
    />
  );
}
