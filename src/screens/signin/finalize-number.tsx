import Button from '@mui/material/Button';
import { router } from '../../frame/navigation';
import { PendingPlayer } from './pending-player';
import { SignInPage } from './sign-in-page';

/** The page behind the link of the text message: hands the code on to the app. */
export function FinalizeNumber() {
  const code = router.place.query.get('c');
  if (!code) {
    return (
      <SignInPage>
        <h1>Your app does not support this feature.</h1>
        <p>Please use the pin provided in the text message.</p>
        <p>Also, check for updates in the app store.</p>
      </SignInPage>
    );
  }
  const check = `/pc?${new URLSearchParams({ c: code, s: 'auto' })}`;
  // Only the device that has asked for the code can use it: the app, or this browser.
  const askedHere = PendingPlayer.details().cellPhone !== '';
  return (
    <SignInPage>
      <h1>Your account has been verified!</h1>
      <Button variant="contained" size="large" href={askedHere ? check : `wearbrovik://${check}`}>
        Finalize Setup
      </Button>
      {!askedHere && (
        <>
          <p>Nothing happens? Then go back to where you typed your phone number, and enter this code there:</p>
          <p className="sign-in-page__code">{code}</p>
        </>
      )}
    </SignInPage>
  );
}
