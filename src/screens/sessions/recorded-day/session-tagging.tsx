/*
 * Shows a session's drills as an editable list inside a card, with buttons to add one or to remove
 * them all. The drills live in the form that the caller owns, and an edit goes back through
 * setForm as a function from the current form to the next. A drill is addressed by its place in
 * form.tags, so a deletion flags the drill and hides it instead of taking it out.
 */
import AddIcon from '@mui/icons-material/Add';
import DeleteIcon from '@mui/icons-material/Delete';
import Button from '@mui/material/Button';
import { useState } from 'react';
import { ConfirmDeleteDialog } from '../../../ui/confirm-delete';
import { Card } from '../../../ui/kit/card';
import { type DayForm, withNewTag, withoutTags, withTag } from './day-form';
import { EditSessionTag } from './edit-session-tag';
import type { LoadSeries } from './player-load-graph';

interface TaggingInputs {
  form: DayForm;
  /**
   * Takes a change, not a finished form, so an edit works on the form it is handed and not on the
   * one this render saw.
   */
  setForm: (change: (form: DayForm) => DayForm) => void;
  graphData: LoadSeries;
  session: { from: Date; to: Date };
  zone: string;
}

/** The session's drills, each marked on its minutes. */
export function SessionTaggingContainer({ form, setForm, ...rest }: TaggingInputs) {
  // Opens the confirmation; the drills are flagged once the dialog confirms.
  const [asksToRemove, setAsksToRemove] = useState(false);
  return (
    <Card
      title="Session Tags:"
      side={
        <Button startIcon={<DeleteIcon />} color="error" onClick={() => setAsksToRemove(true)}>
          Remove All Tags
        </Button>
      }
    >
      {form.tags.map(
        (tag, place) =>
          !tag.flaggedForDeletion && (
            <EditSessionTag
              // biome-ignore lint/suspicious/noArrayIndexKey: the list only grows, and two of its drills can have one id
              key={place}
              {...rest}
              tag={tag}
              chartId={`playerLoadOverTime_${place}`}
              onChange={(changes) => setForm((current) => withTag(current, place, changes))}
              deleteTagCallback={() => setForm((current) => withTag(current, place, { flaggedForDeletion: true }))}
            />
          ),
      )}
      <Button startIcon={<AddIcon />} onClick={() => setForm(withNewTag)}>
        Add Session Tag
      </Button>
      <ConfirmDeleteDialog
        dialogTitle="Tags"
        showConfirmDelete={asksToRemove}
        dialogBodyText="Are you sure you want to remove all session tags?"
        onConfirmDelete={() => setForm(withoutTags)}
        updateConfirmDialog={setAsksToRemove}
      />
    </Card>
  );
}
