import Button from '@mui/material/Button';
import TextField from '@mui/material/TextField';
import { useState } from 'react';
import { router } from '../../frame/navigation';
import { Failure } from '../../platform/failure';
import { account } from '../../platform/server.client';
import { SignInPage, TextLink } from './sign-in-page';

/** Sets the password of the account that a mailed link belongs to, and signs in to it. */
export function ResetPassword({ token, mode }: { token?: string; mode?: string }) {
  const [password, setPassword] = useState('');
  const [problem, setProblem] = useState('');
  const save = async () => {
    if (mode !== 'enrollment' || !token) return;
    try {
      await account.resetPassword(token, password);
      router.go('/');
    } catch (error) {
      console.error(error);
      setProblem((error instanceof Failure && error.reason) || 'The password could not be set.');
    }
  };
  return (
    <SignInPage onSubmit={save}>
      <TextField
        autoFocus
        type="password"
        label="New Password"
        autoComplete="new-password"
        value={password}
        onChange={({ target }) => setPassword(target.value)}
        error={problem !== ''}
        helperText={problem}
      />
      <Button type="submit" variant="contained" size="large">
        Continue
      </Button>
      {problem && <TextLink onTouchTap={() => router.go('/')}>Home</TextLink>}
    </SignInPage>
  );
}
