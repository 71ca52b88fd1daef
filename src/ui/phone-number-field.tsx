import TextField, { type TextFieldProps } from '@mui/material/TextField';
import { type ChangeEvent, useLayoutEffect, useRef, useState } from 'react';
import { format, nationalDigits, PhoneNumberErrors, unformat } from '../platform/phone-number';

type Inputs = Omit<TextFieldProps, 'value' | 'onChange' | 'onBlur' | 'onFocus' | 'error' | 'helperText'> & {
  initialValue?: string;
  /** Hears the digits alone. */
  onChange?: (event: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>, digits: string) => void;
  displayType?: 'input' | 'text';
};

const errorOf = (digits: string) => (digits.length < 10 ? PhoneNumberErrors.invalidPhoneNumber : '');

/** The one input for a phone number. Leaving it incomplete shows a message, and the tenth digit takes that away. */
export function PhoneNumberField({ initialValue = '', onChange, displayType = 'input', ...field }: Inputs) {
  const [digits, setDigits] = useState(initialValue);
  const [given, setGiven] = useState(initialValue);
  const [error, setError] = useState('');
  const input = useRef<HTMLInputElement>(null);
  const digitsBeforeCaret = useRef<number | undefined>(undefined);
  if (given !== initialValue) {
    setGiven(initialValue);
    setDigits(initialValue);
  }

  // The caret stays behind the digit that it followed.
  useLayoutEffect(() => {
    const before = digitsBeforeCaret.current;
    if (before === undefined || !input.current) return;
    digitsBeforeCaret.current = undefined;
    const text = input.current.value;
    let position = 0;
    for (let passed = 0; passed < before && position < text.length; position++) {
      if (/\d/.test(text.charAt(position))) passed++;
    }
    input.current.setSelectionRange(position, position);
  });

  if (displayType === 'text') return <span>{format(digits)}</span>;

  const edit = (event: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => {
    const { value, selectionStart } = event.target;
    digitsBeforeCaret.current = unformat(value.slice(0, selectionStart ?? value.length)).length;
    // With the country's 1 the first ten digits would be somebody else's number.
    const next = nationalDigits(value).slice(0, 10);
    if (format(next) === format(digits)) return setDigits(next);
    setDigits(next);
    if (error) setError(errorOf(next));
    onChange?.(event, next);
  };

  return (
    <TextField
      label="Your Phone Number"
      placeholder="e.g. 5550100199"
      type="tel"
      autoComplete="tel-national"
      {...field}
      inputRef={input}
      value={format(digits)}
      onChange={edit}
      onBlur={() => setError(errorOf(unformat(digits)))}
      error={error !== ''}
      // The message has its place from the start: what stands below must not move away from under a finger.
      helperText={error || ' '}
    />
  );
}
