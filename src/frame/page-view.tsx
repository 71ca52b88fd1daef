import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { lazy } from 'react';
import { Logo } from '../ui/logo';
import { ConnectionNotice } from './connection-notice';
import { MasterDataContainer } from './master-data-container';
import { router } from './navigation';
import { page } from './page';
import { Broken, FailureBoundary } from './region';
import './frame.css';

const OlderLayout = lazy(async () => ({ default: (await import('./older-layouts')).OlderLayout }));

/**
 * All that the page shows: the layout that the route has chosen, with its screen. Until the code of a layout has loaded,
 * what was there before stays.
 */
export const PageView = observer(function PageView() {
  const shown = router.lost ? <NotFound /> : laidOut();
  return (
    <FailureBoundary content={router.place} broken={<Broken />}>
      {shown}
    </FailureBoundary>
  );
});

function laidOut() {
  const { layout, settings, content } = page;
  switch (layout) {
    case 'MasterView':
      return <MasterDataContainer />;
    // Pages that the server prints, and those that are all their own.
    case 'Bare':
    case 'CoachReportLayout':
      return content;
    case 'Welcome':
      return (
        <>
          <ConnectionNotice />
          {content}
        </>
      );
    default:
      return <OlderLayout name={layout} settings={settings} content={content} />;
  }
}

const NotFound = () => (
  <main className="app__message">
    <Logo />
    <h1>This page doesn't exist.</h1>
    <Button variant="contained" onClick={() => router.load('/')}>
      Home
    </Button>
  </main>
);
