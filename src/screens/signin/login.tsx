/*
 * Signs a coach in or makes an account, with one component that turns between two forms. Both
 * forms share one record of what is typed, so the address and password stay when somebody turns to
 * the other. Each submit first asks whether the browser keeps anything, then calls the account
 * service, and changes the page only when that has worked; a failure becomes a notice, and the
 * form stays filled in.
 */
import Button from '@mui/material/Button';
import TextField from '@mui/material/TextField';
import { useState } from 'react';
import { router } from '../../frame/navigation';
import { pathWithin } from '../../frame/router';
import { whereMailIs } from '../../model/messages/support.client';
import { ROUTES } from '../../model/routes';
import { keepsTexts } from '../../platform/device.client';
import { Failure, reasonOf } from '../../platform/failure';
import { account } from '../../platform/server.client';
import { ownZone } from '../../platform/time/zone-names';
import { closeNotice, notify } from '../../ui/notice';
import { AddressField } from './address-field';
import { NewPasswordField } from './new-password';
import { SignInPage, TextLink } from './sign-in-page';

/**
 * The pages for codes, new passwords and phone numbers hand this to `reasonOf` too, so a change of
 * wording reaches all of them.
 */
export const unreachable = 'The server could not be reached. Please try again.';

const needsStorage = 'Your browser blocks storage for this page. Please allow cookies and site data, then sign in.';

/** After too many wrong passwords the server refuses the right one too, and says so. */
const refusalOf = (error: unknown) =>
  error instanceof Failure && error.error === 403 ? 'Invalid username or password' : reasonOf(error, unreachable);

/** Has a link for a new password mailed, if the address has an account. */
export async function mailNewLink(email: string): Promise<void> {
  // An address of blanks alone ends here, without a request.
  if (!email.trim()) return notify('Please enter your email address first.');
  try {
    await account.forgotPassword(email.trim());
    // This can be empty: `trim` then takes off the space left at the end, and the notice gets 5000
    // instead of 10_000, as there is less to read.
    const where = await whereMailIs();
    // The sentence says "if", so it doesn't tell whether the address has an account.
    const sent = 'If this address has an account, a link for a new password is on its way.';
    notify(`${sent} ${where}`.trim(), { duration: where ? 10_000 : 5000 });
  } catch (error) {
    notify(reasonOf(error, 'The email could not be sent. Please try again.'));
  }
}

/** Signs a coach in, or makes a coach's account. */
export function Login() {
  const [form, setForm] = useState<'login' | 'newAccount'>('login');
  const [typed, setTyped] = useState({ email: '', password: '', firstName: '', lastName: '' });
  const isNew = form === 'newAccount';
  // Merges into the newest state and not into the one last drawn, so two changes in a row don't
  // undo each other.
  const change = (changed: Partial<typeof typed>) => setTyped((before) => ({ ...before, ...changed }));
  // The name is both the key in the record and the name of the input: `field('firstName')` reads
  // and changes `firstName` and leaves the other three as they are.
  const field = (name: keyof typeof typed) => ({
    name,
    value: typed[name],
    onChange: ({ target }: { target: { value: string } }) => change({ [name]: target.value }),
  });

  const turn = () => {
    // What was refused was about the other form.
    closeNotice();
    setForm(isNew ? 'login' : 'newAccount');
  };

  const signIn = async () => {
    // Asked before the request, so a browser that can't keep the login never sends the password.
    if (!keepsTexts()) return notify(needsStorage);
    try {
      // The address loses its outer blanks, but the password goes as typed, since blanks can be
      // part of it.
      await account.signIn(typed.email.trim(), typed.password);
    } catch (error) {
      return notify(refusalOf(error));
    }
    // `gt` in the address names the page to go on to. It counts only if `pathWithin` gives
    // something back for it; otherwise the team summary opens.
    const wanted = pathWithin(router.place.query.get('gt'));
    // One step back is what came before the page that asked for the login.
    if (wanted) router.replace(wanted);
    else router.load(ROUTES.TEAM_SUMMARY);
  };

  const createAccount = async () => {
    if (!keepsTexts()) return notify(needsStorage);
    // The same trimmed text becomes both username and email, so the two begin alike.
    const email = typed.email.trim();
    const profile = { firstName: typed.firstName, lastName: typed.lastName, timezone: ownZone() };
    try {
      await account.createUser({ username: email, email, password: typed.password, profile });
    } catch (error) {
      // `refusalOf` isn't used here: its words about a wrong password fit only a login.
      return notify(reasonOf(error, unreachable));
    }
    router.go(ROUTES.NEW_COACH_SETUP);
  };

  return (
    <SignInPage onSubmit={isNew ? createAccount : signIn}>
      <p>
        {isNew ? 'Have an account? ' : 'Need an account? '}
        <TextLink onTouchTap={turn}>{isNew ? 'Sign in' : 'Create one'}</TextLink>
      </p>
      {isNew && (
        <>
          <TextField label="First Name" placeholder="Jane" autoComplete="given-name" {...field('firstName')} />
          <TextField label="Last Name" placeholder="Miller" autoComplete="family-name" {...field('lastName')} />
        </>
      )}
      <AddressField value={typed.email} change={(email) => change({ email })} isChecked={isNew} />
      {isNew ? (
        <NewPasswordField label="Password" value={typed.password} change={(password) => change({ password })} />
      ) : (
        <TextField
          type="password"
          label="Password"
          placeholder="Password Field"
          autoComplete="current-password"
          {...field('password')}
        />
      )}
      <Button type="submit" variant="contained" size="large">
        {isNew ? 'Create Account' : 'Login'}
      </Button>
      {!isNew && <TextLink onTouchTap={() => mailNewLink(typed.email)}>Forgot your password?</TextLink>}
      <TextLink onTouchTap={() => router.go('/setup')}>Login as a Player</TextLink>
    </SignInPage>
  );
}
