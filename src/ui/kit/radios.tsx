import FormControlLabel from '@mui/material/FormControlLabel';
import Radio from '@mui/material/Radio';
import RadioGroup from '@mui/material/RadioGroup';
import { type ReactNode, useId } from 'react';
import './form-page.css';

interface RadiosInputs<Option extends string> {
  /** What is chosen, where nothing else above says it. */
  label?: ReactNode;
  /** Texts by what they stand for, in their order. */
  options: Readonly<Partial<Record<Option, string>>>;
  value: Option;
  change: (value: Option) => void;
  /** Side by side; otherwise one below the other. */
  row?: boolean;
}

/** A few choices of which one is made, all of them in sight. */
export function Radios<Option extends string>({ label, options, value, change, row = false }: RadiosInputs<Option>) {
  const id = useId();
  return (
    <RadioGroup
      row={row}
      aria-labelledby={label ? id : undefined}
      value={value}
      onChange={({ target }) => change(target.value as Option)}
    >
      {label && (
        <span id={id} className={row ? 'form-card__group' : undefined}>
          {label}
        </span>
      )}
      {Object.entries<string | undefined>(options).map(([option, text]) => (
        <FormControlLabel key={option} value={option} control={<Radio />} label={text} />
      ))}
    </RadioGroup>
  );
}
