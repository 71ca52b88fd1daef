import MenuItem from '@mui/material/MenuItem';
import TextField from '@mui/material/TextField';

/** Sunday first, which is 0. */
export const weekdays = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];

interface WeekdayInputs {
  label: string;
  value: number;
  change: (day: number) => void;
  /** Choices after Saturday, such as "Every Day", which is 7 then. */
  more?: readonly string[];
}

export const WeekdayField = ({ label, value, change, more = [] }: WeekdayInputs) => (
  <TextField select label={label} value={value} onChange={({ target }) => change(Number(target.value))}>
    {[...weekdays, ...more].map((name, day) => (
      <MenuItem key={name} value={day}>
        {name}
      </MenuItem>
    ))}
  </TextField>
);
