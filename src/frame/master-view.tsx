import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { pathOf, ROUTES } from '../model/routes';
import { account } from '../platform/server.client';
import { BottomNav } from './bottom-nav';
import { ConnectionNotice } from './connection-notice';
import { PrimaryHeader, SecondaryHeader } from './header';
import { masterController } from './master-controller';
import { router } from './navigation';
import { Region } from './region';

/** The frame of the coach's screens: header, screen and tabs, as the routes have set them. */
export const MasterView = observer(function MasterView() {
  const { content, isPrimaryView, isReportView, isWide, plugins } = masterController;
  const { header, bottomNav } = plugins;
  // Reports also open for the server that prints them, which has a signature in place of a login.
  const mayOpen = account.userId || isReportView;
  const area = ['app__content-container', bottomNav.visible && 'has-footer', isWide && 'app__content-container--wide'];
  return (
    <div className="app__container">
      {header.visible && (isPrimaryView ? <PrimaryHeader /> : <SecondaryHeader />)}
      {!isReportView && <ConnectionNotice />}
      <main className={isReportView ? 'app__content-report-container' : area.filter(Boolean).join(' ')} tabIndex={-1}>
        <Region>{mayOpen ? content : <SignedOut />}</Region>
      </main>
      <BottomNav />
    </div>
  );
});

/** A login ends too when the password is changed elsewhere. After the next one the coach is back here. */
function SignedOut() {
  const { path, url } = router.place;
  const here = path === ROUTES.NEW_COACH_SETUP ? undefined : url;
  return (
    <div className="app__message">
      <p>Please sign in to see this page.</p>
      <Button variant="contained" onClick={() => router.go(pathOf('/coach/login', {}, { gt: here }))}>
        Login
      </Button>
    </div>
  );
}
