import Checkbox from '@mui/material/Checkbox';
import { memo, useCallback, useId, useRef } from 'react';
import './kit.css';

interface ChoiceInputs {
  id: string;
  label: string;
  checked: boolean;
  onTap: (id: string) => void;
}

/** Drawn again only when its tick or its name changes. */
const Choice = memo(function Choice({ id, label, checked, onTap }: ChoiceInputs) {
  const control = useId();
  return (
    <label className="row choice" htmlFor={control}>
      <Checkbox id={control} checked={checked} onChange={() => onTap(id)} />
      <span className="row__text">{label}</span>
    </label>
  );
});

interface ChoiceListInputs {
  choices: readonly { id: string; label: string }[];
  chosen: readonly string[];
  toggle: (id: string) => void;
}

/** Rows to tick, as many as there are players in a team. */
export function ChoiceList({ choices, chosen, toggle }: ChoiceListInputs) {
  const ticked = new Set(chosen);
  const latest = useRef(toggle);
  latest.current = toggle;
  const onTap = useCallback((id: string) => latest.current(id), []);
  return choices.map(({ id, label }) => (
    <Choice key={id} id={id} label={label} checked={ticked.has(id)} onTap={onTap} />
  ));
}

/** The list with the entry taken out, or put at its end. */
export const toggled = (list: readonly string[], id: string): string[] =>
  list.includes(id) ? list.filter((other) => other !== id) : [...list, id];
