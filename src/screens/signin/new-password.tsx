/*
 * Draws the field for a new password and gives it a fault for as long as the value has fewer than
 * eight characters.
 */
import { CheckedField } from '../../ui/kit/checked-field';

const shortest = 8;
/**
 * Serves as hint and as fault: seven characters give this text as the fault, eight give `false`.
 */
const note = `At least ${shortest} characters`;

/** Only the page can tell: the server gets a digest. */
const isLongEnough = (password: string): boolean => password.length >= shortest;

interface NewPasswordInputs {
  label: string;
  value: string;
  /**
   * Gets the whole new text at each change; the caller keeps it and hands it back as `value`.
   */
  change: (password: string) => void;
  autoFocus?: boolean;
}

/** Where somebody chooses a password. */
export const NewPasswordField = ({ label, value, change, autoFocus }: NewPasswordInputs) => (
  <CheckedField
    autoFocus={autoFocus ?? false}
    type="password"
    name="new-password"
    label={label}
    placeholder="Password Field"
    autoComplete="new-password"
    value={value}
    onChange={({ target }) => change(target.value)}
    fault={!isLongEnough(value) && note}
    helperText={note}
  />
);
