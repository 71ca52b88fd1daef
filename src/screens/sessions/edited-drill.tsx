/*
 * Draws one drill of a session as editable fields, with buttons to move, delete or lengthen it.
 * Nothing is kept here: each press or keystroke is reported through onChange, and the new value
 * shows only once the parent passes down a changed drill.
 */
import DeleteIcon from '@mui/icons-material/Delete';
import KeyboardArrowDownIcon from '@mui/icons-material/KeyboardArrowDown';
import KeyboardArrowUpIcon from '@mui/icons-material/KeyboardArrowUp';
import FormHelperText from '@mui/material/FormHelperText';
import IconButton from '@mui/material/IconButton';
import TextField from '@mui/material/TextField';
import type { ReactNode } from 'react';
import { TimeUtils } from '../../model/people/time-utils.client';
import { faultOfNumber } from '../../platform/typed-number';
import { Pill } from '../../ui/kit/choices';
import './edited-drill.css';
import type { DrillChange, DrillDraft } from './edited-drills';

/**
 * The parent owns the drill and its place among the others, so it also has to carry out each
 * change.
 */
interface DrillInputs {
  drill: DrillDraft;
  /** By which its fields and buttons are told from those of other drills. */
  called: string;
  /** Where it stands in the session, from 0. */
  place: number;
  /** What the field of the notes says. */
  notesField: { label?: string; placeholder?: string };
  /**
   * Some changes are relative and some are new values. `sequence` of -1 or 1 moves the drill by
   * one place and `step` adds minutes, while `duration` and `notes` carry the full text of their
   * field.
   */
  onChange: (change: DrillChange) => void;
  onDelete: () => void;
  /** Its name and its planned load. */
  children: ReactNode;
}

/** A drill while its session is planned or its list is edited: its place, its name, its minutes and its notes. */
export const EditedDrill = ({ drill, called, place, notesField, onChange, onDelete, children }: DrillInputs) => (
  <>
    <div className="place">
      <IconButton aria-label={`Move up, ${called}`} onClick={() => onChange({ sequence: -1 })}>
        <KeyboardArrowUpIcon />
      </IconButton>
      {place + 1}
      <IconButton aria-label={`Move down, ${called}`} onClick={() => onChange({ sequence: 1 })}>
        <KeyboardArrowDownIcon />
      </IconButton>
    </div>
    <div>
      {Boolean(drill.actualDurationSecs) && (
        <p className="edited-drill__done">
          [completed] total time {TimeUtils.displaySecondsAsClock({ seconds: drill.actualDurationSecs ?? 0 })}
        </p>
      )}
      <div className="edited-drill__head">
        {children}
        <IconButton color="error" aria-label={`Delete ${called}`} onClick={onDelete}>
          <DeleteIcon />
        </IconButton>
      </div>
      <Minutes of={called} duration={drill.duration} onChange={onChange} />
      <TextField
        {...notesField}
        value={drill.notes ?? ''}
        onChange={({ target }) => onChange({ notes: target.value })}
        slotProps={{ htmlInput: { 'aria-label': `Notes, ${called}` } }}
      />
    </div>
  </>
);

/**
 * Takes the drill's onChange as it is, so the minutes report in the same form as the rest of the
 * drill.
 */
interface MinutesInputs {
  /**
   * The name that is read out with each button and the input, since several drills on a page have
   * the same ones.
   */
  of: string;
  /**
   * May be the text as typed, because the input hands on its raw value. It is put back into the
   * field unchanged, so a half-typed "7." isn't rewritten under the cursor.
   */
  duration: DrillDraft['duration'];
  onChange: (change: DrillChange) => void;
}

/** The planned minutes, typed or changed in steps. */
function Minutes({ of, duration, onChange }: MinutesInputs) {
  // A missing duration is checked as empty text. The fault only marks the field and shows its
  // message, and doesn't hold back the change.
  const fault = faultOfNumber(String(duration ?? ''));
  // Reports the step and not a new total, so the sum is left to whoever holds the duration. A plus
  // sign is added by hand, as numbers bring only their minus: 5 reads "+5" and -5 reads "-5".
  const chip = (step: number) => {
    const text = `${step > 0 ? '+' : ''}${step}`;
    return (
      <Pill chosen={false} label={`${text} min, ${of}`} onTouchTap={() => onChange({ step })}>
        {text}
      </Pill>
    );
  };
  return (
    <div className="minutes">
      <span className="minutes__label"># mins:</span>
      {chip(-5)}
      {chip(-1)}
      <span data-fault={fault}>
        <input
          inputMode="decimal"
          autoComplete="off"
          aria-label={`Minutes, ${of}`}
          aria-invalid={fault !== undefined}
          value={duration ?? ''}
          onChange={({ target }) => onChange({ duration: target.value })}
        />
      </span>
      <span>min</span>
      {chip(1)}
      {chip(5)}
      {fault && <FormHelperText error>{fault}</FormHelperText>}
    </div>
  );
}
