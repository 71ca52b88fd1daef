import Button from '@mui/material/Button';
import { router } from '../../frame/navigation';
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
  return (
    <SignInPage>
      <h1>Your account has been verified!</h1>
      <Button variant="contained" size="large" href={`wearbrovik:///pc?${new URLSearchParams({ c: code, s: 'auto' })}`}>
        Finalize Setup
      </Button>
    </SignInPage>
  );
}
