/*
 * Asks for a new name or a mail address in a small dialog, and mails an assessment. Both dialogs
 * are the same form with other words: submitting it closes the dialog first and then runs the
 * follow-up with the typed text. A typed name lives in its dialog and is gone with it, while the
 * address is held by the caller and so outlasts the closing.
 */
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import TextField, { type TextFieldProps } from '@mui/material/TextField';
import { useId, useState } from 'react';
import { Assessments } from '../../model/assessments/assessments.client';
import { users } from '../../model/people/records.client';
import { account } from '../../platform/server.client';
import { Dialog } from '../../ui/dialog';
import { save } from '../../ui/kit/saving';
import { notify } from '../../ui/notice';

interface AskInputs {
  title: string;
  button: string;
  field: TextFieldProps;
  /**
   * Held by whoever renders the dialog: `change` has to bring the typed text back here, or the
   * field stays as it was.
   */
  text: string;
  change: (text: string) => void;
  close: () => void;
  /** The dialog is gone by then. */
  then: () => void;
}

/** Asks for one text. Only its buttons and the keyboard end it. */
function Ask({ title, button, field, text, change, close, then }: AskInputs) {
  const id = useId();
  return (
    <Dialog open close={close} fullWidth maxWidth="xs" aria-labelledby={id}>
      <form
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault();
          // `then` still sees the typed text, since it belongs to the render in which the form was
          // submitted; closing doesn't take it away.
          close();
          then();
        }}
      >
        <DialogTitle id={id}>{title}</DialogTitle>
        <DialogContent>
          <TextField {...field} autoFocus value={text} onChange={({ target }) => change(target.value)} />
        </DialogContent>
        <DialogActions>
          <Button onClick={close}>Cancel</Button>
          <Button type="submit" variant="contained">
            {button}
          </Button>
        </DialogActions>
      </form>
    </Dialog>
  );
}

interface DialogInputs {
  close: () => void;
}

/** More than this is too long for a file's name on some phones. */
const longestName = 60;

/** With nothing typed the name stays. */
export function RenameDialog({ close, rename }: DialogInputs & { rename: (name: string) => void }) {
  const [name, setName] = useState('');
  return (
    <Ask
      title="Rename Assessment"
      button="Rename"
      field={{ label: 'New Name', slotProps: { htmlInput: { maxLength: longestName, autoComplete: 'off' } } }}
      text={name}
      change={setName}
      close={close}
      then={() => name && rename(name)}
    />
  );
}

/** Where assessments go by mail: first to the coach, then to whoever was typed last. */
export const useAddress = () => useState(() => users().get(account.userId)?.emails?.[0]?.address ?? '');

interface EmailInputs extends DialogInputs {
  /**
   * The pair that `useAddress` gives, kept outside so that the next opening starts with the last
   * address.
   */
  address: readonly [address: string, change: (address: string) => void];
  /** What to send. */
  table: () => Promise<{ name: string; table: string } | undefined>;
}

export const EmailDialog = ({ close, address: [address, change], table }: EmailInputs) => (
  <Ask
    title="Email Assessment"
    button="Send Email"
    field={{ label: 'Email Address', type: 'email', slotProps: { htmlInput: { autoComplete: 'email' } } }}
    text={address}
    change={change}
    close={close}
    then={() => void send(address.trim(), table)}
  />
);

/**
 * Fetching the table is part of what `save` runs, so a failure there is handled like a failure of
 * the mailing itself.
 */
const send = (address: string, table: EmailInputs['table']): Promise<boolean> =>
  save(
    async () => {
      // Without a table nothing is mailed, and the result is `undefined`.
      const file = await table();
      return file && Assessments.email(file.name, file.table, address);
    },
    () => notify(`The assessment was sent to ${address}.`),
    'The assessment could not be sent. Please try again.',
  );
