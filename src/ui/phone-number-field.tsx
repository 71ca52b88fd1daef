import type { TextFieldProps } from '@mui/material/TextField';
import { type ChangeEvent, useLayoutEffect, useRef, useState } from 'react';
import { format, isTooLong, nationalDigits, PhoneNumberErrors, unformat } from '../platform/phone-number';
import { CheckedField } from './kit/checked-field';

type Inputs = Omit<TextFieldProps, 'value' | 'onChange' | 'onBlur' | 'onFocus' | 'error' | 'helperText'> & {
  initialValue?: string;
  /** For somebody who may have no number: what is stored so far. That stays as it is, however short. */
  stored?: string;
  /** Hears the digits alone. */
  onChange?: (event: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>, digits: string) => void;
  displayType?: 'input' | 'text';
};

function errorOf(digits: string): string {
  if (isTooLong(digits)) return PhoneNumberErrors.longPhoneNumber;
  return digits.length < 10 ? PhoneNumberErrors.invalidPhoneNumber : '';
}

/**
 * The one input for a phone number. Leaving it incomplete shows a message, and the tenth digit takes that away. One digit too
 * many is told at once.
 */
export function PhoneNumberField({ initialValue = '', stored, onChange, displayType = 'input', ...field }: Inputs) {
  const [digits, setDigits] = useState(initialValue);
  const [given, setGiven] = useState(initialValue);
  const [error, setError] = useState('');
  const input = useRef<HTMLInputElement>(null);
  const [digitsBeforeCaret, setDigitsBeforeCaret] = useState<{ count: number }>();
  if (given !== initialValue) {
    setGiven(initialValue);
    setDigits(initialValue);
  }

  // The caret stays behind the digit that it followed.
  useLayoutEffect(() => {
    if (!digitsBeforeCaret || !input.current) return;
    const text = input.current.value;
    let position = 0;
    for (let passed = 0; passed < digitsBeforeCaret.count && position < text.length; position++) {
      if (/\d/.test(text.charAt(position))) passed++;
    }
    input.current.setSelectionRange(position, position);
  }, [digitsBeforeCaret]);

  if (displayType === 'text') return <span>{format(digits)}</span>;

  const faultOf = (typed: string) =>
    stored !== undefined && ['', unformat(stored)].includes(typed) ? '' : errorOf(typed);
  const edit = (event: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => {
    const { value, selectionStart } = event.target;
    // Also after a wrong key, which changes nothing else: the browser has moved the caret to the end.
    setDigitsBeforeCaret({ count: unformat(value.slice(0, selectionStart ?? value.length)).length });
    const next = nationalDigits(value);
    setDigits(next);
    if (next === unformat(digits)) return;
    if (error || isTooLong(next)) setError(faultOf(next));
    onChange?.(event, next);
  };

  return (
    <CheckedField
      label="Your Phone Number"
      placeholder="e.g. 5550100199"
      type="tel"
      autoComplete="tel-national"
      {...field}
      inputRef={input}
      value={format(digits)}
      onChange={edit}
      onBlur={() => setError(faultOf(unformat(digits)))}
      fault={faultOf(unformat(digits))}
      wrong={error}
      // The message has its place from the start: what stands below must not move away from under a finger.
      helperText={error || ' '}
    />
  );
}
