import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { lazy, Suspense } from 'react';
import { LoadingIndicator } from '../ui/loading-indicator';
import { Logo } from '../ui/logo';
import { router } from './navigation';
import { page } from './page';
import './frame.css';

const MasterDataContainer = lazy(async () => ({
  default: (await import('./master-data-container')).MasterDataContainer,
}));
const OlderLayout = lazy(async () => ({ default: (await import('./older-layouts')).OlderLayout }));

/** All that the page shows: the layout that the route has chosen, with its screen. */
export const PageView = observer(function PageView() {
  if (router.lost) return <NotFound />;
  return <Suspense fallback={<LoadingIndicator />}>{laidOut()}</Suspense>;
});

function laidOut() {
  const { layout, settings, content } = page;
  switch (layout) {
    case 'MasterView':
      return <MasterDataContainer />;
    // Pages that the server prints, and those that are all their own.
    case 'Bare':
    case 'CoachReportLayout':
    case 'Welcome':
      return content;
    default:
      return <OlderLayout name={layout} settings={settings} content={content} />;
  }
}

const NotFound = () => (
  <main style={{ padding: 32, display: 'grid', justifyItems: 'center', gap: 16 }}>
    <Logo />
    <h1 style={{ fontSize: 20, margin: 0 }}>This page doesn't exist.</h1>
    <Button variant="contained" onClick={() => router.load('/')}>
      Home
    </Button>
  </main>
);
