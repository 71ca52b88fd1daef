import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect } from 'react';
import { Logo } from '../ui/logo';
import { ConnectionNotice, WaitingAlone } from './connection-notice';
import { MasterView } from './master-view';
import { router } from './navigation';
import { OlderLayout } from './older-layouts';
import { page } from './page';
import { usePageTitle } from './page-title';
import { Broken, FailureBoundary, Waiting } from './region';
import './frame.css';

/** All that the page shows: the layout that the route has chosen, with its screen. */
export const PageView = observer(function PageView() {
  const { place } = router;
  const shown = router.lost ? <NotFound /> : laidOut();
  useEffect(keepFocus);
  return (
    <FailureBoundary content={place} broken={<Broken />}>
      {shown}
    </FailureBoundary>
  );
});

/**
 * Whoever works by keyboard or screen reader begins in the screen, which then scrolls by the arrow keys, and goes on in the new
 * one when what had the focus went with the old one.
 */
function keepFocus(): void {
  if (document.activeElement === document.body) document.querySelector('main')?.focus({ preventScroll: true });
}

function laidOut() {
  const { layout, settings, content } = page;
  switch (layout) {
    case 'MasterView':
      return <MasterView />;
    // Pages that the server prints, and those that are all their own.
    case 'Bare':
    case 'CoachReportLayout':
      return (
        <Titled title={settings.headerTitle}>
          <Waiting value={<WaitingAlone />}>{content}</Waiting>
        </Titled>
      );
    case 'Welcome':
      return (
        <Titled title={settings.headerTitle}>
          <ConnectionNotice />
          <main className="app__plain" tabIndex={-1}>
            {content}
          </main>
        </Titled>
      );
    default:
      return <OlderLayout name={layout} settings={settings} content={content} />;
  }
}

/** Names the browser's tab where no bar does. */
function Titled({ title, children }: { title: ReactNode; children: ReactNode }) {
  usePageTitle(typeof title === 'string' ? title : undefined);
  return children;
}

const NotFound = () => (
  <Titled title="Page not found">
    <main className="app__message" tabIndex={-1}>
      <Logo />
      <h1>This page doesn't exist.</h1>
      <Button variant="contained" onClick={() => router.load('/')}>
        Home
      </Button>
    </main>
  </Titled>
);
