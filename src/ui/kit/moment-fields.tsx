import ClearIcon from '@mui/icons-material/Clear';
import IconButton from '@mui/material/IconButton';
import InputAdornment from '@mui/material/InputAdornment';
import TextField, { type TextFieldProps } from '@mui/material/TextField';
import { clockTime, todayAt } from './clock-time';

interface MomentFieldInputs extends Omit<TextFieldProps, 'value' | 'onChange' | 'type'> {
  /** A time as "HH:mm", a date as "YYYY-MM-DD", or nothing. */
  value: string | undefined;
  change: (value: string | undefined) => void;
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
  min,
  max,
  canClear,
  hint,
  ...field
}: MomentFieldInputs & { type: string }) {
  const clear = canClear && value && (
    <InputAdornment position="end">
      <IconButton aria-label={`Clear ${field.label ?? ''}`.trim()} onClick={() => change(undefined)}>
        <ClearIcon />
      </IconButton>
    </InputAdornment>
  );
  return (
    <TextField
      helperText={value ? undefined : hint}
      {...field}
      type={type}
      value={value ?? ''}
      onChange={({ target }) => change(target.value || undefined)}
      slotProps={{ inputLabel: { shrink: true }, input: { endAdornment: clear }, htmlInput: { min, max } }}
    />
  );
}

export const TimeField = (inputs: MomentFieldInputs) => <MomentField {...inputs} type="time" />;
/** With a last day a year has four digits, however many somebody types. The server takes none after it. */
const lastDay = '2199-12-31';

export const DateField = ({ change, ...inputs }: MomentFieldInputs) => (
  <MomentField max={lastDay} {...inputs} change={(day) => change(day && day > lastDay ? lastDay : day)} type="date" />
);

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
    canClear={clearOnTouchTap !== undefined}
    value={value ? clockTime(value) : undefined}
    change={(time) => (time ? onChange(todayAt(time)) : clearOnTouchTap?.())}
  />
);
