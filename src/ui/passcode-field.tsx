import TextField, { type TextFieldProps } from '@mui/material/TextField';

type Inputs = Omit<TextFieldProps, 'onChange' | 'value'> & { value: string; change: (passcode: string) => void };

/** A team's passcode, as somebody types it on a phone: without the phone's own capitals and corrections. */
export const PasscodeField = ({ change, ...field }: Inputs) => (
  <TextField
    {...field}
    slotProps={{ htmlInput: { autoCapitalize: 'none', autoCorrect: 'off', spellCheck: false } }}
    onChange={({ target }) => change(target.value)}
  />
);

/** What a coach should know who chooses one. */
export const passcodeNote = (
  <>
    Players can use the code above to join
    <br />
    (Note: You can customize the code above to make it easier to share with your team, but please make it unique)
  </>
);

/** A code that is easy to say and hard to meet by accident. */
export const newPasscode = (): string => String(Math.floor(900_000 * Math.random()) + 100_000);
