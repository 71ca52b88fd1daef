import TextField, { type TextFieldProps } from '@mui/material/TextField';
import { createContext, useContext } from 'react';
import { faultOfNumber } from '../../platform/typed-number';

/** Whether somebody has tried to send the form around a field, and it had a fault. */
export const Tried = createContext(false);

export type CheckedInputs = TextFieldProps & {
  /** What keeps the form from being sent, such as that a name is missing. */
  fault?: string | false | undefined;
  /** What is wrong with what somebody has typed. It's said at once. */
  wrong?: string | undefined;
};

/** A form isn't sent while one of its fields has a fault. It shows the first one, and what is wrong beside it. */
export function CheckedField({ fault, wrong, error = false, helperText, ...field }: CheckedInputs) {
  const isTried = useContext(Tried);
  const said = wrong || (isTried && fault);
  return (
    <TextField
      {...field}
      data-fault={wrong || fault || undefined}
      error={error || Boolean(said)}
      helperText={said || helperText}
    />
  );
}

type NumberInputs = Omit<CheckedInputs, 'type' | 'value' | 'onChange' | 'wrong'> & {
  /** As it is typed. */
  value: string;
  change: (text: string) => void;
};

/** Takes a number as text: of what a browser can't read in a field for numbers, it tells nothing. */
export const NumberField = ({ value, change, ...field }: NumberInputs) => (
  <CheckedField
    {...field}
    value={value}
    onChange={({ target }) => change(target.value)}
    wrong={faultOfNumber(value)}
    slotProps={{ htmlInput: { inputMode: 'decimal', autoComplete: 'off' } }}
  />
);
