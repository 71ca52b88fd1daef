import { observer } from 'mobx-react-lite';
import { account } from '../platform/server.client';
import { BottomNav } from './bottom-nav';
import { ConnectionNotice } from './connection-notice';
import { PrimaryHeader, SecondaryHeader } from './header';
import { masterController } from './master-controller';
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
        <Region>{mayOpen && content}</Region>
      </main>
      <BottomNav />
    </div>
  );
});
