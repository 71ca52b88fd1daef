import { SignInPage } from './sign-in-page';

/** The app's pages in the two stores, as the operator has set them for the build. */
const stores = [
  { name: 'App Store', address: import.meta.env.VITE_APP_STORE_URL, height: 50 },
  { name: 'Google Play', address: import.meta.env.VITE_PLAY_STORE_URL, height: 50 },
];

export const DownloadApps = () => (
  <SignInPage>
    <h1>Download the Brovik Performance app today!</h1>
    {stores.map(({ name, address, height }) => (
      <a key={name} href={address} className="store-badge" style={{ height }}>
        {name}
      </a>
    ))}
  </SignInPage>
);
