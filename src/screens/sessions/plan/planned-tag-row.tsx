import DeleteIcon from '@mui/icons-material/Delete';
import IconButton from '@mui/material/IconButton';
import TextField from '@mui/material/TextField';
import '../edited-drill.css';
import { MinutesField } from '../minutes-field';
import { PlaceField } from '../place-field';
import type { PlannedTagRecord, TagChange } from './planned-tags';

interface RowInputs {
  item: PlannedTagRecord;
  sequence: number;
  onChange: (change: TagChange) => void;
  onDelete: () => void;
}

/** One drill of a plan. */
export const PlannedTagRow = ({ item, sequence, onChange, onDelete }: RowInputs) => {
  const { name, duration, notes, defaultLoadPerMinute } = item;
  return (
    <li className="edited-drill">
      <PlaceField of={name} sequence={sequence} move={(by) => onChange({ sequence: by })} />
      <div>
        <div className="edited-drill__head">
          <strong>{name}</strong>
          <span className="edited-drill__load">Load/min: {defaultLoadPerMinute}</span>
          <IconButton color="error" aria-label={`Delete ${name}`} onClick={onDelete}>
            <DeleteIcon />
          </IconButton>
        </div>
        <MinutesField
          of={name}
          duration={duration}
          change={(typed) => onChange({ duration: typed })}
          step={(step) => onChange({ step })}
        />
        <TextField
          label="Notes:"
          value={notes ?? ''}
          onChange={({ target }) => onChange({ notes: target.value })}
          slotProps={{ htmlInput: { 'aria-label': `Notes, ${name}` } }}
        />
      </div>
    </li>
  );
};
