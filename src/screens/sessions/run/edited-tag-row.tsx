/*
 * Draws one drill of the edited list: the shared drill fields, a name field with suggestions and,
 * when asked for, the question before deletion. It keeps no state of its own; changes go up
 * through onTagChange and come back as a new tag. Typed text and a picked suggestion both end up
 * as the name, but input changes that Autocomplete reports as a reset are passed over.
 */
import Autocomplete from '@mui/material/Autocomplete';
import Button from '@mui/material/Button';
import TextField from '@mui/material/TextField';
import type { TeamSessionTagDoc } from '../../../model/sessions/sessions';
import { EditedDrill } from '../edited-drill';
import type { EditedTag, TagChange } from './edited-tags';

interface RowInputs {
  tag: EditedTag;
  /**
   * Counted from zero.
   */
  place: number;
  /**
   * Source of the suggested names, where each name is offered once however many tags share it.
   */
  allTags: readonly TeamSessionTagDoc[];
  /** What is asked before it is deleted, once that is wanted. */
  question: string | false;
  onTagChange: (change: TagChange) => void;
  /**
   * Only asks for the question; nothing is deleted until onConfirmDelete.
   */
  onDelete: () => void;
  onKeep: () => void;
  onConfirmDelete: () => void;
}

/** One drill while the list of a session is edited. */
export function EditedTagRow({ tag, place, allTags, question, onTagChange, onDelete, ...calls }: RowInputs) {
  // The empty default keeps the name field controlled, as React would treat an undefined input
  // value as uncontrolled.
  const { name = '', defaultLoadPerMinute } = tag;
  // Names the drill in the field's label for screen readers. Without a name, the one at place 2 is
  // called "tag 3".
  const called = name || `tag ${place + 1}`;
  return (
    <li className={question ? 'edited-drill is-asked' : 'edited-drill'}>
      {question && (
        <div className="edited-drill__ask" role="alert">
          {question}
          <span>
            <Button onClick={calls.onKeep}>Keep It</Button>
            <Button color="error" onClick={calls.onConfirmDelete}>
              Delete It
            </Button>
          </span>
        </div>
      )}
      <EditedDrill
        drill={tag}
        called={called}
        place={place}
        notesField={{ placeholder: 'Tag Notes' }}
        onChange={onTagChange}
        onDelete={onDelete}
      >
        <Autocomplete
          freeSolo
          openOnFocus
          disableClearable
          fullWidth
          options={[...new Set(allTags.map((one) => one.name))]}
          inputValue={name}
          onInputChange={(_, text, reason) => reason !== 'reset' && onTagChange({ name: text })}
          onChange={(_, text) => onTagChange({ name: text })}
          renderInput={(field) => (
            // A new drill comes at the end of the list, and is named first.
            <TextField
              {...field}
              autoFocus={!tag.stored}
              placeholder="Choose a Tag"
              slotProps={{
                ...field.slotProps,
                htmlInput: { ...field.slotProps.htmlInput, 'aria-label': `Name, ${called}` },
              }}
            />
          )}
        />
        {defaultLoadPerMinute !== undefined && defaultLoadPerMinute !== null && (
          <span className="edited-drill__load">load/min {defaultLoadPerMinute}</span>
        )}
      </EditedDrill>
    </li>
  );
}
