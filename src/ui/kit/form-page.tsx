import Button from '@mui/material/Button';
import Switch from '@mui/material/Switch';
import { type ReactNode, useId } from 'react';
import { BusyForm } from '../busy-form';
import { TypedArea } from '../dialog';
import './kit.css';
import './form-page.css';

interface FormPageInputs {
  children: ReactNode;
  /** What the one filled button says. Without a text there is nothing to send. */
  button: string | false;
  /** While something that the form needs is missing. */
  disabled?: boolean;
  /** Whoever comes back finds what was typed, so that nothing is lost with the page. */
  keepsText?: boolean;
  /** Beside the button, such as "Cancel". */
  beside?: ReactNode;
  onSubmit: () => unknown;
}

/**
 * A form on a page of its own: one card of fields, its main action always in reach. It is sent once at a time, and asks before
 * typed text is lost.
 */
export const FormPage = ({ children, button, disabled, keepsText, beside, onSubmit }: FormPageInputs) => (
  <BusyForm className="form-page" onSubmit={onSubmit}>
    <div className="card form-card">{keepsText ? children : <TypedArea>{children}</TypedArea>}</div>
    {button && (
      <ActionBar>
        {beside}
        <Button type="submit" variant="contained" disabled={disabled}>
          {button}
        </Button>
      </ActionBar>
    )}
  </BusyForm>
);

/** At the bottom, above the keyboard and the phone's own bar. */
export const ActionBar = ({ children }: { children: ReactNode }) => <div className="action-bar">{children}</div>;

/** Takes the whole width of a form that has two fields a row. */
export const WholeRow = ({ children }: { children: ReactNode }) => <div className="form-card__whole">{children}</div>;

interface SwitchRowInputs {
  label: ReactNode;
  checked: boolean;
  change: (checked: boolean) => void;
  disabled?: boolean;
}

/** Something that is on or off. The whole row is the target. */
export function SwitchRow({ label, checked, change, disabled }: SwitchRowInputs) {
  const id = useId();
  return (
    <label className="form-card__switch" htmlFor={id}>
      {label}
      <Switch id={id} checked={checked} disabled={disabled} onChange={({ target }) => change(target.checked)} />
    </label>
  );
}
