import MenuItem from '@mui/material/MenuItem';
import TextField from '@mui/material/TextField';

interface ChoiceInputs {
  label?: string;
  /** The id of a heading that stands in place of the label. */
  labelId?: string;
  choices: readonly string[];
  /** The place of the chosen one. */
  value: number;
  change: (value: number) => void;
}

/** One of several texts, in a menu. */
export const ChoiceField = ({ label, labelId, choices, value, change }: ChoiceInputs) => (
  <TextField
    select
    label={label}
    value={value}
    {...(labelId && { slotProps: { select: { labelId } } })}
    onChange={({ target }) => change(Number(target.value))}
  >
    {choices.map((text, place) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a choice is its place, two may say the same
      <MenuItem key={place} value={place}>
        {text}
      </MenuItem>
    ))}
  </TextField>
);
