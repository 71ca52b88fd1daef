/*
 * The fields and dialogs with which a weight is entered, edited or looked up by dates. The add and
 * edit dialogs hold no weight themselves: the owner keeps the entry, and each field hands back
 * only the part that changed. Typed text and scale readings both pass through asTyped, so they
 * reach the owner in the same form. The date dialog differs, as it keeps its two days itself and
 * reports a range only on Ok.
 */
import DeleteIcon from '@mui/icons-material/Delete';
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import IconButton from '@mui/material/IconButton';
import InputAdornment from '@mui/material/InputAdornment';
import MenuItem from '@mui/material/MenuItem';
import TextField from '@mui/material/TextField';
import { type ReactNode, type RefObject, useEffect, useId, useRef, useState } from 'react';
import { YunmaiScale } from '../../model/readers/scale-reader.client';
import type { WeightType } from '../../model/weights/weights';
import { phoneShell } from '../../platform/phone-shell';
import { addDays } from '../../platform/time/zones';
import { BusyForm } from '../../ui/busy-form';
import { Dialog } from '../../ui/dialog';
import { CheckedField } from '../../ui/kit/checked-field';
import { DateField } from '../../ui/kit/moment-fields';
import { dayOf, daysRange, type WeightRange } from './ranges';
import { useTypedOver } from './typed-over';
import { asText, asTyped, faultOfWeight, weightOf } from './typed-weight';
import './weights.css';

interface WeightFieldInputs {
  value: string;
  change: (text: string) => void;
  precision?: 'tenths' | 'wholePounds';
  placeholder?: string;
  autoFocus?: boolean;
}

/**
 * The caller keeps the text, and each key goes through asTyped before it gets there. On leaving, a
 * sound text is tidied, so "185." becomes "185"; a faulty one stays as it is, with its message, so
 * that it can be corrected. Without a precision, asTyped works in tenths.
 */
export function WeightField({ value, change, precision, ...field }: WeightFieldInputs) {
  const typedOver = useTypedOver();
  const wrong = faultOfWeight(value);
  return (
    <CheckedField
      {...field}
      label="Player Weight"
      value={value}
      onChange={({ target }) => change(asTyped(target.value, precision))}
      onBlur={() => wrong || change(asText(weightOf(value)))}
      wrong={wrong}
      slotProps={{
        htmlInput: { inputMode: 'decimal', autoComplete: 'off', ...typedOver },
        input: { endAdornment: <InputAdornment position="end">lbs</InputAdornment> },
      }}
    />
  );
}

const weightTypes: Readonly<Record<WeightType, string>> = {
  daily: 'Daily Recording',
  preWeight: 'Pre Weight',
  postWeight: 'Post Weight',
};

interface WeightTypeInputs {
  labels?: Readonly<Record<WeightType, string>>;
  value: WeightType;
  change: (weightType: WeightType) => void;
}

/**
 * The order of the keys in labels is the order of the menu. The cast holds because the options are
 * made from those same keys.
 */
export const WeightTypeField = ({ labels = weightTypes, value, change }: WeightTypeInputs) => (
  <TextField select label="Weight Type" value={value} onChange={({ target }) => change(target.value as WeightType)}>
    {Object.entries(labels).map(([weightType, label]) => (
      <MenuItem key={weightType} value={weightType}>
        {label}
      </MenuItem>
    ))}
  </TextField>
);

interface ModalInputs {
  title: ReactNode;
  open: boolean;
  close: () => void;
  /**
   * Runs on the form's submit, so Enter in a field does the same as the Ok button.
   */
  onOk: () => void;
  disabled?: boolean;
  children: ReactNode;
}

/** A dialog that only its buttons and the keyboard end. */
function Modal({ title, open, close, onOk, disabled, children }: ModalInputs) {
  const id = useId();
  return (
    <Dialog open={open} close={close} fullWidth maxWidth="xs" aria-labelledby={id}>
      <BusyForm onSubmit={onOk}>
        <DialogTitle id={id} className="weight-dialog__title">
          {title}
        </DialogTitle>
        <DialogContent className="weight-dialog">{children}</DialogContent>
        <DialogActions>
          <Button onClick={close}>Cancel</Button>
          <Button type="submit" variant="contained" disabled={disabled}>
            Ok
          </Button>
        </DialogActions>
      </BusyForm>
    </Dialog>
  );
}

/** What is being entered. The dialogs share it. */
export interface Entry {
  /**
   * Kept as text and not as a number, since a number would lose the point of "185." before the
   * next digit comes.
   */
  text: string;
  weightType: WeightType;
}

interface WeightDialogInputs extends Pick<ModalInputs, 'open' | 'close' | 'onOk'> {
  entry: Entry;
  /**
   * Gets only the changed part, so the owner has to merge it into the entry, not replace the entry
   * with it.
   */
  change: (news: Partial<Entry>) => void;
}

const EntryFields = ({ entry, change }: Pick<WeightDialogInputs, 'entry' | 'change'>) => (
  <>
    <WeightField autoFocus value={entry.text} change={(text) => change({ text })} />
    <WeightTypeField value={entry.weightType} change={(weightType) => change({ weightType })} />
  </>
);

export function PlayerAddWeightDialog({
  hasScale,
  entry,
  change,
  ...modal
}: WeightDialogInputs & { hasScale: boolean }) {
  // Shared with ScaleImport, which puts the scale here, so that this dialog can stop it on closing
  // or when the weight is typed.
  const scale = useRef<YunmaiScale>(undefined);
  const { open } = modal;
  // It goes on telling the weight: also while the dialog fades, and over whatever is typed.
  useEffect(() => (open ? () => scale.current?.stop() : undefined), [open]);
  // Only for what comes from the fields; readings go straight to change, or the scale would stop
  // itself. A new weight type leaves the scale running, and so does typing before it has read
  // anything. Leaving the weight field counts as typing, because WeightField then hands back its
  // tidied text.
  const edit = (news: Partial<Entry>) => {
    if (news.text !== undefined && scale.current?.hasRead) scale.current.stop();
    change(news);
  };
  return (
    <Modal title="Record New Weight" {...modal}>
      <EntryFields entry={entry} change={edit} />
      {hasScale && phoneShell.bluetooth && (
        <ScaleImport scale={scale} read={(pounds) => change({ text: asTyped(String(pounds)) })} />
      )}
    </Modal>
  );
}

const idle = 'Import from Scale';

interface ScaleInputs {
  /** The one that is heard. */
  scale: RefObject<YunmaiScale | undefined>;
  read: (pounds: number) => void;
}

/** Takes the weight from a scale. The scale is let go with the dialog, or by the next tap. */
function ScaleImport({ scale, read }: ScaleInputs) {
  // Doubles as the button's label: idle at first, then whatever the scale reports, and idle again
  // after a reading.
  const [status, setStatus] = useState(idle);
  const getValueFromScale = () => {
    // Without this, an earlier scale could go on reporting beside the new one, and nothing would
    // hold it any more to stop it.
    scale.current?.stop();
    setStatus('Looking for scale...');
    const found = new YunmaiScale();
    // Stored before the search begins, so that closing the dialog also ends a search that has
    // found nothing yet.
    scale.current = found;
    found.onNewStatus = setStatus;
    found.findScale(({ finallbs }) => {
      read(finallbs);
      setStatus(idle);
    });
  };
  return <Button onClick={getValueFromScale}>{status}</Button>;
}

export const PlayerEditWeightDialog = ({
  firstConfirmBeforeRemove,
  entry,
  change,
  ...modal
}: WeightDialogInputs & { firstConfirmBeforeRemove: () => void }) => (
  <Modal
    title={
      <>
        Edit Weight
        <IconButton aria-label="Delete" onClick={firstConfirmBeforeRemove}>
          <DeleteIcon />
        </IconButton>
      </>
    }
    {...modal}
  >
    <EntryFields {...{ entry, change }} />
  </Modal>
);

interface DatesInputs extends Pick<ModalInputs, 'open' | 'close'> {
  range: WeightRange | undefined;
  onCustomDatesWeight: (range: WeightRange) => void;
}

export function PlayerCustomDatesWeightDialog({ range, onCustomDatesWeight, close, open }: DatesInputs) {
  // Both days are read from the range only when the dialog is mounted; a range that changes later
  // doesn't reach the fields. A missing or unreadable bound gives an empty field.
  const [first, setFirst] = useState(dayOf(range?.startDate));
  const [last, setLast] = useState(dayOf(range?.endDate));
  // True when exactly one of the two days is filled in, which blocks Ok.
  const isHalf = !first !== !last;
  // With both fields empty, Ok just closes and the range stays as it was. Otherwise daysRange
  // takes in both days whole, so 2026-03-01 to 2026-03-20 runs from the start of the first to the
  // end of the last.
  const ok = () => {
    close();
    if (first && last) onCustomDatesWeight(daysRange(first, last));
  };
  // The days are texts like "2026-03-01", which sort by date, so comparing them as texts is
  // enough. Equal days are refused too, in line with the earliest End Date, which is the day after
  // the first.
  return (
    <Modal
      title="Select Date Range"
      open={open}
      close={close}
      onOk={ok}
      disabled={isHalf || (first !== undefined && last !== undefined && first >= last)}
    >
      <DateField label="Start Date" value={first} change={setFirst} clear={() => setFirst(undefined)} />
      <DateField
        label="End Date"
        value={last}
        change={setLast}
        clear={() => setLast(undefined)}
        min={first && addDays(first, 1)}
      />
    </Modal>
  );
}
