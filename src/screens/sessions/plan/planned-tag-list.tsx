/*
 * Shows the drills that can be picked for the session's type and, below, the plan with its sums.
 * The plan itself belongs to the caller: each edit goes out as a function from the old list to the
 * new one, and comes back through `tags`. Picked drills are made by `plannedFrom`, typed ones by
 * `plannedOnce`, and both are appended by `add`. Only the naming dialog has state here.
 */
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import { useState } from 'react';
import { updateTagArray } from '../../../model/sessions/drill-edits';
import type { TeamSessionTagDoc } from '../../../model/sessions/sessions';
import { BusyForm } from '../../../ui/busy-form';
import { Dialog } from '../../../ui/dialog';
import { CheckedField } from '../../../ui/kit/checked-field';
import { Pill } from '../../../ui/kit/choices';
import { useSettling } from '../../../ui/kit/settling';
import { changeDrills, tagsForType } from '../edited-drills';
import { PlannedTagRow } from './planned-tag-row';
import { type PlannedTagRecord, plannedFrom, plannedOnce, readableSum } from './planned-tags';

interface PlanInputs {
  catalogue: readonly TeamSessionTagDoc[];
  /** Of the session. */
  type: string;
  tags: readonly PlannedTagRecord[];
  /**
   * Takes a function, as a state setter does, so that two edits before the next draw build on each
   * other. With a finished list, the second of two quick taps would drop the drill of the first.
   */
  change: (next: (tags: readonly PlannedTagRecord[]) => readonly PlannedTagRecord[]) => void;
}

/** What there is to choose from, and what is planned, in its order. */
export function PlannedTags({ catalogue, type, tags, change }: PlanInputs) {
  const [isNaming, setNaming] = useState(false);
  // Cancelling closes the dialog but leaves this text, so it is there again at the next opening;
  // only saving empties it.
  const [newName, setNewName] = useState('');
  const settling = useSettling(tags.length);
  // Worked out from the list on each draw, so the sums can't fall behind an edit. Three minutes at
  // 2.2 add up to 6.6000000000000005, which `readableSum` shows as "6.6".
  const { plannedDuration, plannedLoad } = updateTagArray(tags);
  // Another session type changes what is on offer, but takes nothing out of the plan.
  const available = tagsForType(catalogue, type);
  const add = (tag: PlannedTagRecord) => change((before) => [...before, tag]);
  const addNew = () => {
    add(plannedOnce(newName));
    setNewName('');
    setNaming(false);
  };
  // Rows are changed and deleted by their index, which is also their shown place. `toSpliced`
  // returns a copy, as the old list must stay untouched: deleting place 1 of a, b, c gives a, c.
  return (
    <>
      <h2 className="form-card__heading">Available Tags</h2>
      {available.length === 0 && <p className="card__note">No tags yet. Add the drills of this session here:</p>}
      <div className="plan__tags">
        {available.map((tag) => (
          <Pill key={tag._id} chosen={false} onTouchTap={() => add(plannedFrom(tag))}>
            {tag.name}
          </Pill>
        ))}
        <Pill chosen={false} label="Add a new tag" onTouchTap={() => setNaming(true)}>
          ...
        </Pill>
      </div>
      <h2 className="form-card__heading">Team Session Tags</h2>
      <p className="plan__totals">
        <span>Total Duration: {plannedDuration} mins</span>
        <span>Total Planned Load: {readableSum(plannedLoad)}</span>
      </p>
      <ol className="plan__list" style={settling}>
        {tags.map((tag, place) => (
          <PlannedTagRow
            key={tag._id}
            item={tag}
            sequence={place}
            onChange={(changed) => change((before) => changeDrills(before, place, changed))}
            onDelete={() => change((before) => before.toSpliced(place, 1))}
          />
        ))}
      </ol>
      <Dialog open={isNaming} closesOutside close={() => setNaming(false)} fullWidth maxWidth="xs">
        <BusyForm onSubmit={addNew}>
          <DialogTitle>Add a new tag</DialogTitle>
          <DialogContent>
            <CheckedField
              autoFocus
              id="newTagName"
              label="Tag/Drill Name"
              placeholder="e.g. Shuttles"
              fault={!newName.trim() && 'Tag name is required.'}
              value={newName}
              onChange={({ target }) => setNewName(target.value)}
            />
          </DialogContent>
          <DialogActions>
            <Button onClick={() => setNaming(false)}>Cancel</Button>
            <Button type="submit" variant="contained">
              Save
            </Button>
          </DialogActions>
        </BusyForm>
      </Dialog>
    </>
  );
}
