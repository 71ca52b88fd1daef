import { isMailAddress } from '../../platform/mail-address';
import { CheckedField } from '../../ui/kit/checked-field';

interface AddressInputs {
  value: string;
  change: (address: string) => void;
  /** Whoever signs in hears from the server what is wrong, and nothing of the address alone. */
  isChecked?: boolean;
}

/** The address by which a coach's account goes. */
export const AddressField = ({ value, change, isChecked = true }: AddressInputs) => (
  <CheckedField
    type="email"
    name="email"
    label="Email Address"
    fault={isChecked && !isMailAddress(value.trim()) && 'Please enter your email address.'}
    placeholder="coach@example.com"
    autoComplete="username"
    value={value}
    onChange={({ target }) => change(target.value)}
  />
);
