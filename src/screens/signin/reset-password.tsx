/*
 * Lets the holder of a mailed link choose a password, or offers to mail a new link. The server is
 * asked first whether the link is open, and the answer picks one of the two forms. A failed save
 * asks again, so a link that has closed in the meantime leads to the other form. After a
 * successful save the start page takes the place of this one.
 */
import Button from '@mui/material/Button';
import { useState } from 'react';
import { router } from '../../frame/navigation';
import { reasonOf } from '../../platform/failure';
import { account } from '../../platform/server.client';
import { LoadedView, useLoaded } from '../../ui/kit/loaded';
import { notify } from '../../ui/notice';
import { AddressField } from './address-field';
import { mailNewLink, unreachable } from './login';
import { NewPasswordField } from './new-password';
import { SignInPage, TextLink } from './sign-in-page';

interface ResetPasswordInputs {
  token?: string;
  /**
   * Only `enrollment` together with an open link leads to the choice of a password; any other
   * value shows the form for a new link.
   */
  mode?: string;
  /** Somebody else has made the account. */
  isInvited?: boolean;
}

/** Sets the password of the account that a mailed link belongs to, and signs in to it. */
export function ResetPassword({ token = '', mode, isInvited = false }: ResetPasswordInputs) {
  // The loaded answer also brings `reload`, which goes down to the form as `expired`.
  const open = useLoaded(token, () => account.isLinkOpen(token));
  return (
    <LoadedView of={open} failure={unreachable}>
      {(isOpen) =>
        isOpen && mode === 'enrollment' ? (
          <ChoosePassword token={token} isInvited={isInvited} expired={open.reload} />
        ) : (
          <Expired />
        )
      }
    </LoadedView>
  );
}

/**
 * Calling `expired` only asks the server again; the form doesn't decide by itself that the link is
 * used up.
 */
function ChoosePassword({ token, isInvited, expired }: { token: string; isInvited: boolean; expired: () => void }) {
  const [password, setPassword] = useState('');
  const save = async () => {
    try {
      await account.resetPassword(token, password);
    } catch (error) {
      console.error(error);
      // The reason goes into a notice and not into the form, because the reload that follows can
      // take the form away.
      notify(reasonOf(error, 'The password could not be set.'));
      return expired();
    }
    // Replacing keeps the page with the used link out of the way of a step back.
    router.replace('/');
  };
  return (
    <SignInPage onSubmit={save}>
      {isInvited && (
        <>
          <h1>Welcome!</h1>
          <p>An account has been made for you. Choose a password, and you can start.</p>
        </>
      )}
      <NewPasswordField autoFocus label="New Password" value={password} change={setPassword} />
      <Button type="submit" variant="contained" size="large">
        Continue
      </Button>
    </SignInPage>
  );
}

/** A link works once, and not for ever. */
function Expired() {
  // The address has to be typed, as this form gets nothing from the link. `mailNewLink` turns down
  // a blank one and tells of its own failures, so nothing is caught here.
  const [email, setEmail] = useState('');
  return (
    <SignInPage onSubmit={() => mailNewLink(email)}>
      <h1>This link has expired or was used already.</h1>
      <p>We can send you a new one:</p>
      <AddressField value={email} change={setEmail} />
      <Button type="submit" variant="contained" size="large">
        Send New Link
      </Button>
      <TextLink onTouchTap={() => router.go('/')}>Home</TextLink>
    </SignInPage>
  );
}
