import Button from '@mui/material/Button';
import Snackbar from '@mui/material/Snackbar';
import TextField from '@mui/material/TextField';
import { type KeyboardEvent, useState } from 'react';
import { router } from '../../frame/navigation';
import { pathWithin } from '../../frame/router';
import { ROUTES } from '../../model/routes';
import { deviceZone } from '../../platform/device.client';
import { Failure } from '../../platform/failure';
import { account } from '../../platform/server.client';
import { SignInPage, TextLink } from './sign-in-page';

const refused = 'Invalid username or password';

/** Signs a coach in, or makes a coach's account. */
export function Login() {
  const [form, setForm] = useState<'login' | 'newAccount'>('login');
  const [typed, setTyped] = useState({ email: '', password: '', firstName: '', lastName: '' });
  const [message, setMessage] = useState<string>();
  const isNew = form === 'newAccount';
  const field = (name: keyof typeof typed) => ({
    name,
    value: typed[name],
    onChange: ({ target }: { target: { value: string } }) => setTyped({ ...typed, [name]: target.value }),
  });

  const attempt = async (work: () => Promise<void>, failed: (error: unknown) => string) => {
    try {
      await work();
    } catch (error) {
      setMessage(failed(error));
    }
  };

  const signIn = () =>
    attempt(
      async () => {
        await account.signIn(typed.email.trim(), typed.password);
        const wanted = pathWithin(router.place.query.get('gt'));
        // One step back is what came before the page that asked for the login.
        if (wanted) router.returnTo(wanted, 1);
        else router.load(ROUTES.TEAM_SUMMARY);
      },
      (error) => (isRefusal(error) ? refused : unreachable),
    );

  const createAccount = () =>
    attempt(
      async () => {
        const email = typed.email.trim();
        const profile = { firstName: typed.firstName, lastName: typed.lastName, timezone: deviceZone() };
        await account.createUser({ username: email, email, password: typed.password, profile });
        router.go(ROUTES.NEW_COACH_SETUP);
      },
      (error) => (error instanceof Failure && error.reason ? error.reason : unreachable),
    );

  const askForLink = async () => {
    const email = typed.email.trim();
    if (!email) return setMessage('Please enter your email address first.');
    await attempt(
      async () => {
        await account.forgotPassword(email);
        setMessage('If this address has an account, a link for a new password is on its way.');
      },
      () => unreachable,
    );
  };

  const signInOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || !isNew) return;
    event.preventDefault();
    void signIn();
  };

  return (
    <SignInPage onSubmit={isNew ? createAccount : signIn}>
      <p>
        {isNew ? 'Have an account? ' : 'Need an account? '}
        <TextLink onTouchTap={() => setForm(isNew ? 'login' : 'newAccount')}>
          {isNew ? 'Sign in' : 'Create one'}
        </TextLink>
      </p>
      {isNew && (
        <>
          <TextField label="First Name" placeholder="Jane" autoComplete="given-name" {...field('firstName')} />
          <TextField label="Last Name" placeholder="Miller" autoComplete="family-name" {...field('lastName')} />
        </>
      )}
      <TextField
        type="email"
        label="Email Address"
        placeholder="coach@example.com"
        autoComplete="username"
        {...field('email')}
      />
      <TextField
        type="password"
        label="Password"
        placeholder="Password Field"
        autoComplete={isNew ? 'new-password' : 'current-password'}
        onKeyDown={signInOnEnter}
        {...field('password')}
      />
      <Button type="submit" variant="contained" size="large">
        {isNew ? 'Create Account' : 'Login'}
      </Button>
      {!isNew && <TextLink onTouchTap={askForLink}>Forgot your password?</TextLink>}
      <TextLink onTouchTap={() => router.go('/setup')}>Login as a Player</TextLink>
      <Snackbar
        open={message !== undefined}
        message={message}
        autoHideDuration={5000}
        onClose={() => setMessage(undefined)}
      />
    </SignInPage>
  );
}

const unreachable = 'The server could not be reached. Please try again.';
const isRefusal = (error: unknown) => error instanceof Failure && error.error !== 'interrupted';
