/*
 * Takes a typed message, sends it with the ids of the device's player and the signed-in coach, and
 * then replaces the form with a thank-you page. The sent flag chooses between the two pages and is
 * set only after the sending has succeeded.
 */
import Button from '@mui/material/Button';
import TextField from '@mui/material/TextField';
import { useState } from 'react';
import { router } from '../../frame/navigation';
import { DevicePlayer } from '../../frame/player-session';
import { sendFeedbackEmail } from '../../model/messages/support.client';
import { reasonOf } from '../../platform/failure';
import { account } from '../../platform/server.client';
import { TypedArea } from '../../ui/dialog';
import { notify } from '../../ui/notice';
import { SignInPage } from './sign-in-page';

/** Sends a message to support, and says thank you once support has it. */
export function Feedback() {
  const [message, setMessage] = useState('');
  const [sent, setSent] = useState(false);
  const send = async () => {
    try {
      // The message goes out as typed, with its outer spaces. Trimming only decides whether the
      // button can be pressed, so blanks alone can't be sent with it.
      await sendFeedbackEmail({ playerId: DevicePlayer.id(), coachId: account.userId, message });
      // Skipped when the sending throws: the form then stays, with the message still in it for
      // another try.
      setSent(true);
    } catch (error) {
      console.error(error);
      notify(reasonOf(error, 'Your message could not be sent. Please try again.'));
    }
  };
  if (sent) {
    return (
      <SignInPage>
        <h1>Thank you for sending your feedback. We will be in touch shortly.</h1>
        <Button autoFocus variant="contained" size="large" onClick={() => router.back()}>
          Return Home
        </Button>
      </SignInPage>
    );
  }
  return (
    <SignInPage onSubmit={send}>
      <h1 className="sign-in-page__accent">Have an idea, question or comment? Let us know!</h1>
      <TypedArea>
        <TextField
          multiline
          rows={6}
          variant="outlined"
          label="Your Message"
          value={message}
          onChange={({ target }) => setMessage(target.value)}
        />
      </TypedArea>
      <Button type="submit" variant="contained" size="large" disabled={!message.trim()}>
        Send Feedback
      </Button>
    </SignInPage>
  );
}
