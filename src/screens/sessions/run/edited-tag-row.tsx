import DeleteIcon from '@mui/icons-material/Delete';
import Autocomplete from '@mui/material/Autocomplete';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import TextField from '@mui/material/TextField';
import { TimeUtils } from '../../../model/people/time-utils.client';
import type { TeamSessionTagDoc } from '../../../model/sessions/sessions';
import '../edited-drill.css';
import { MinutesField } from '../minutes-field';
import { PlaceField } from '../place-field';
import type { TagChange } from '../plan/planned-tags';
import type { EditedTag } from './tag-list';

interface RowInputs {
  tag: EditedTag;
  place: number;
  allTags: readonly TeamSessionTagDoc[];
  /** Whether its deletion is being asked about. */
  isAsked: boolean;
  onTagChange: (change: TagChange & { name?: string }) => void;
  onDelete: () => void;
  onKeep: () => void;
  onConfirmDelete: () => void;
}

/** One drill while the list of a session is edited. */
export function EditedTagRow(inputs: RowInputs) {
  const { tag, place, allTags, isAsked, onTagChange } = inputs;
  const { name = '', duration, notes, defaultLoadPerMinute, actualDurationSecs } = tag;
  const names = [...new Set(allTags.map((one) => one.name))];
  const called = name || `tag ${place + 1}`;
  return (
    <li className={isAsked ? 'edited-drill is-asked' : 'edited-drill'}>
      {isAsked && (
        <div className="edited-drill__ask" role="alert">
          Really delete this tag?
          <span>
            <Button onClick={inputs.onKeep}>Keep It</Button>
            <Button color="error" onClick={inputs.onConfirmDelete}>
              Delete It
            </Button>
          </span>
        </div>
      )}
      <PlaceField of={called} sequence={place} move={(by) => onTagChange({ sequence: by })} />
      <div>
        {Boolean(actualDurationSecs) && (
          <p className="edited-drill__done">
            [completed] total time {TimeUtils.displaySecondsAsClock({ seconds: actualDurationSecs ?? 0 })}
          </p>
        )}
        <div className="edited-drill__head">
          <Autocomplete
            freeSolo
            openOnFocus
            disableClearable
            fullWidth
            options={names}
            inputValue={name}
            onInputChange={(_, text, reason) => reason !== 'reset' && onTagChange({ name: text })}
            onChange={(_, text) => onTagChange({ name: text })}
            renderInput={(field) => (
              // A new drill comes at the end of the list, and is named first.
              <TextField {...field} autoFocus={!tag.stored} placeholder="Choose a Tag" aria-label={`Name, ${called}`} />
            )}
          />
          {defaultLoadPerMinute !== undefined && defaultLoadPerMinute !== null && (
            <span className="edited-drill__load">load/min {defaultLoadPerMinute}</span>
          )}
          <IconButton color="error" aria-label={`Delete ${called}`} onClick={inputs.onDelete}>
            <DeleteIcon />
          </IconButton>
        </div>
        <MinutesField
          of={called}
          duration={duration}
          change={(typed) => onTagChange({ duration: typed })}
          step={(step) => onTagChange({ step })}
        />
        <TextField
          placeholder="Tag Notes"
          value={notes ?? ''}
          onChange={({ target }) => onTagChange({ notes: target.value })}
          slotProps={{ htmlInput: { 'aria-label': `Notes, ${called}` } }}
        />
      </div>
    </li>
  );
}
