/*
 * Offers a link for each store whose address is set in the environment. The list is filtered once,
 * when the module loads; if nothing is left, the page offers a button that opens the app in the
 * browser instead.
 */
import Button from '@mui/material/Button';
import { router } from '../../frame/navigation';
import { SignInPage } from './sign-in-page';

/** The app's pages in the two stores, where the operator has set them. */
const stores = [
  { name: 'App Store', address: import.meta.env.APP_STORE_URL },
  { name: 'Google Play', address: import.meta.env.PLAY_STORE_URL },
].filter(({ address }) => address);

export const DownloadApps = () => (
  <SignInPage>
    <h1>Download the Brovik Performance app today!</h1>
    {stores.map(({ name, address }) => (
      <a key={name} href={address} className="store-badge">
        {name}
      </a>
    ))}
    {stores.length === 0 && (
      <>
        <p>It also runs right here, without a download.</p>
        <Button variant="contained" size="large" onClick={() => router.go('/')}>
          Open
        </Button>
      </>
    )}
  </SignInPage>
);
