import Button from '@mui/material/Button';
import Snackbar from '@mui/material/Snackbar';
import TextField from '@mui/material/TextField';
import { useState } from 'react';
import { router } from '../../frame/navigation';
import { DevicePlayer } from '../../frame/player-session';
import { account, server } from '../../platform/server.client';
import { SignInPage } from './sign-in-page';

/** Sends a message to support. When that fails the message is still there to be sent again. */
export function Feedback() {
  const [message, setMessage] = useState('');
  const [state, setState] = useState<'writing' | 'sent' | 'failed'>('writing');
  const send = async () => {
    setState('sent');
    try {
      await server().call('sendFeedbackEmail', { playerId: DevicePlayer.id(), coachId: account.userId, message });
    } catch (error) {
      console.error(error);
      setState('failed');
    }
  };
  if (state === 'sent') {
    return (
      <SignInPage>
        <h1>Thank you for sending your feedback. We will be in touch shortly.</h1>
        <Button autoFocus variant="contained" onClick={() => router.back()}>
          Return Home
        </Button>
      </SignInPage>
    );
  }
  return (
    <SignInPage onSubmit={send}>
      <h1 className="sign-in-page__accent">Have an idea, question or comment? Let us know!</h1>
      <TextField
        multiline
        rows={6}
        variant="outlined"
        label="Your Message"
        value={message}
        onChange={({ target }) => setMessage(target.value)}
      />
      <Button type="submit" variant="contained">
        Send Feedback
      </Button>
      <Snackbar
        open={state === 'failed'}
        message="Your message could not be sent. Please try again."
        autoHideDuration={5000}
        onClose={() => setState('writing')}
      />
    </SignInPage>
  );
}
