import ClearIcon from '@mui/icons-material/Clear';
import IconButton from '@mui/material/IconButton';
import InputAdornment from '@mui/material/InputAdornment';
import { type ChangeEvent, type FocusEvent, useLayoutEffect, useRef, useState } from 'react';
import { CheckedField, type CheckedInputs } from './checked-field';
import { clockTime, todayAt } from './clock-time';
import './kit.css';

type Moment = 'time' | 'date';

interface KeptInputs {
  type: Moment;
  /** A time as "HH:mm", a date as "YYYY-MM-DD", or nothing. */
  value: string | undefined;
  /** Told whole values only, and none that is still being typed. */
  change: (value: string) => void;
  /** Empties it. Without this the field can't be left empty: it shows its value again. */
  clear?: (() => void) | undefined;
}

/** A year that is still being typed is some year of the Romans, and the server takes none after the last day. */
const firstDay = '2000-01-01';
export const lastDay = '2199-12-31';

const isWhole: Readonly<Record<Moment, (value: string) => boolean>> = {
  time: (value) => value !== '',
  date: (value) => value.length === lastDay.length && value >= firstDay && value <= lastDay,
};

/**
 * For every field of a date or a time: what somebody types stays in it until they leave it, however little there is of it. Left
 * half typed, it has its old value again. `field` goes to the input with `ref`, and `text` is what stands there.
 */
export function useTypedMoment({ type, value = '', change, clear }: KeptInputs) {
  const [typed, setTyped] = useState<{ text: string; before: string }>();
  const isEmptied = ({ value: text, validity }: HTMLInputElement) => !text && !validity.badInput;

  // React would write each value into the input's attribute too, and then Firefox empties all parts of a half typed one.
  const [defaultValue] = useState(value);
  const ref = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    if (!typed && ref.current && ref.current.value !== value) ref.current.value = value;
  }, [typed, value]);

  const field = {
    type,
    defaultValue,
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => {
      setTyped({ text: target.value, before: typed?.before ?? value });
      if (isWhole[type](target.value)) change(target.value);
      else if (isEmptied(target)) clear?.();
    },
    onBlur: ({ target }: FocusEvent<HTMLInputElement>) => {
      setTyped(undefined);
      const { before } = typed ?? { before: value };
      // Whoever empties one part after the other is heard only now.
      if (clear && isEmptied(target)) {
        if (value) clear();
      } else if (!isWhole[type](target.value)) {
        if (before !== value) before ? change(before) : clear?.();
        target.value = before;
      }
    },
  };
  return { ref, field, text: typed?.text ?? value };
}

interface MomentFieldInputs extends Omit<CheckedInputs, 'value' | 'onChange' | 'type'>, Omit<KeptInputs, 'type'> {
  /** Earliest and latest choice, in the same form. */
  min?: string;
  max?: string;
  /** Shows the icon that empties the field. */
  canClear?: boolean;
  /** An example, shown while the field is empty. */
  hint?: string;
}

/** A time or a date, picked with what the device offers for it: phones have their own wheels and calendars. */
function MomentField({
  type,
  value,
  change,
  clear,
  canClear,
  min,
  max,
  hint,
  ...field
}: MomentFieldInputs & { type: Moment }) {
  // The field's own `onBlur` is the caller's.
  const {
    ref,
    field: { onBlur, ...typed },
  } = useTypedMoment({ type, value, change, clear });
  const clearButton = canClear && value && (
    <InputAdornment position="end">
      <IconButton aria-label={`Clear ${field.label ?? ''}`.trim()} onClick={clear}>
        <ClearIcon />
      </IconButton>
    </InputAdornment>
  );
  return (
    <CheckedField
      helperText={value ? undefined : hint}
      {...field}
      {...typed}
      inputRef={ref}
      style={{ isolation: 'isolate' }}
      slotProps={{
        // With large letters it reaches into the field, which has a background. It stays below what lies over the field.
        inputLabel: { shrink: true, style: { zIndex: 1 } },
        input: { endAdornment: clearButton },
        htmlInput: { className: 'moment-field', min, max, onBlur },
      }}
    />
  );
}

export const TimeField = (inputs: MomentFieldInputs) => <MomentField {...inputs} type="time" />;
/** With a last day a year has four digits, however many somebody types. */
export const DateField = (inputs: MomentFieldInputs) => <MomentField max={lastDay} {...inputs} type="date" />;

interface TimePickerInputs {
  floatingLabelText: string;
  /** Any moment: the field shows what this device's clock says then. */
  value: Date | null | undefined;
  hintText?: string;
  /** Told today's moment at the time that was set. */
  onChange: (time: Date) => void;
  /** Empties the field. Without it the time stays when somebody does. */
  clearOnTouchTap?: () => void;
}

/** A time of day, kept as a moment. */
export const BrovikTimePicker = ({
  floatingLabelText,
  value,
  hintText = 'e.g. 9 am',
  onChange,
  clearOnTouchTap,
}: TimePickerInputs) => (
  <TimeField
    label={floatingLabelText}
    hint={hintText}
    value={value ? clockTime(value) : undefined}
    change={(time) => onChange(todayAt(time))}
    clear={clearOnTouchTap}
    canClear={clearOnTouchTap !== undefined}
  />
);
