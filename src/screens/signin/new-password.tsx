import TextField from '@mui/material/TextField';

const shortest = 8;

/** Only the page can tell: the server gets a digest. */
export const isLongEnough = (password: string): boolean => password.length >= shortest;

interface NewPasswordInputs {
  label: string;
  value: string;
  change: (password: string) => void;
  /** The form was sent: from then on a short password is marked, until it is mended. */
  tried: boolean;
  autoFocus?: boolean;
}

/** Where somebody chooses a password. */
export const NewPasswordField = ({ label, value, change, tried, autoFocus }: NewPasswordInputs) => (
  <TextField
    autoFocus={autoFocus ?? false}
    type="password"
    name="new-password"
    label={label}
    placeholder="Password Field"
    autoComplete="new-password"
    value={value}
    onChange={({ target }) => change(target.value)}
    error={tried && !isLongEnough(value)}
    helperText={`At least ${shortest} characters`}
  />
);
