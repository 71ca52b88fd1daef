/*
 * Takes the code that somebody types and passes it on in the address of the page that checks it;
 * nothing is checked here. Two things run beside the form: a timer that offers help after a while,
 * and a watch on the device's player, which leaves for the surveys as soon as there is one. The
 * page's address decides whether the text above the field speaks of a new message or of the last
 * one.
 */
import Button from '@mui/material/Button';
import { when } from 'mobx';
import { useEffect, useState } from 'react';
import { router } from '../../frame/navigation';
import { DevicePlayer } from '../../frame/player-session';
import { logserver, sendDidNotReceiveTextEmail, whereMailIs } from '../../model/messages/support.client';
import { BusyButton } from '../../ui/busy-button';
import { CheckedField } from '../../ui/kit/checked-field';
import { SignInPage, TextLink } from './sign-in-page';

/** A text message takes a moment. */
const patience = 5000;

/** The page that takes the code. With `again` no new text is on its way: the last one counts. */
export const codePage = (phoneNumber: string, again = false) =>
  `/player/verifynumber/${phoneNumber}${again ? '?again=1' : ''}`;

/** Takes the code of the text message, typed by hand. */
export function VerifyNumber({ phoneNumber = '' }: { phoneNumber?: string }) {
  const [code, setCode] = useState('');
  const [offersHelp, setOffersHelp] = useState(false);
  // Set after success and failure alike. As soon as it holds a text, that text takes the place of
  // the button for help.
  const [answer, setAnswer] = useState<string>();
  // Only the presence of `again` counts, not its value.
  const again = router.place.query.has('again');
  useEffect(() => {
    logserver({ status: 'VerifyNumber created', phoneNumber });
    logserver({ status: 'here is my url', url: router.place.url });
    const timer = setTimeout(() => setOffersHelp(true), patience);
    // Without this, a page that is left or gets another number would still have its old timer
    // running.
    return () => clearTimeout(timer);
  }, [phoneNumber]);
  // The link in the text opens another tab, which uses up the code.
  useEffect(
    () =>
      when(
        () => DevicePlayer.id() !== null,
        () => router.replace('/player/surveys'),
      ),
    [],
  );

  const askForHelp = async () => {
    try {
      await sendDidNotReceiveTextEmail(phoneNumber);
      // Can be empty; `trim` below then removes the space at the end.
      const where = await whereMailIs();
      setAnswer(`An email has been sent to Brovik Support. We will be in touch shortly! ${where}`.trim());
    } catch {
      setAnswer('A problem occurred trying to email support');
    }
  };

  // `URLSearchParams` escapes whatever was typed: ` 123456 ` becomes `/pc?s=manual&c=123456`. The
  // `manual` tells the next page to offer another try instead of typing by hand. `go` keeps this
  // page in the history, where `handOver` counts it among the pages to step back over.
  const confirm = () => router.go(`/pc?${new URLSearchParams({ s: 'manual', c: code.trim() })}`);

  return (
    <SignInPage onSubmit={confirm}>
      <p>
        {again
          ? 'Please enter the security code of the last text that you got from us:'
          : 'We just sent you a text, please enter the security code:'}
      </p>
      <CheckedField
        autoFocus
        label="Security Code"
        fault={!code.trim() && 'Please enter the security code.'}
        placeholder="123456"
        autoComplete="one-time-code"
        slotProps={{ htmlInput: { inputMode: 'numeric' } }}
        value={code}
        onChange={({ target }) => setCode(target.value)}
      />
      <Button type="submit" variant="contained" size="large">
        Confirm My Account
      </Button>
      <TextLink onTouchTap={() => router.go('/setup')}>Use another phone number</TextLink>
      {offersHelp && !answer && (
        <BusyButton variant="outlined" run={askForHelp}>
          Didn't receive a text?
        </BusyButton>
      )}
      {answer && <p role="status">{answer}</p>}
    </SignInPage>
  );
}
