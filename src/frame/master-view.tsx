import { observer } from 'mobx-react-lite';
import { BottomNav } from './bottom-nav';
import { ConnectionNotice } from './connection-notice';
import { PrimaryHeader, SecondaryHeader } from './header';
import { masterController } from './master-controller';

/** The frame of the coach's screens: header, screen and tabs, as the routes have set them. */
export const MasterView = observer(function MasterView() {
  const { content, isPrimaryView, isReportView, plugins } = masterController;
  const { header, bottomNav } = plugins;
  return (
    <div className="app__container">
      {header.visible && (isPrimaryView ? <PrimaryHeader /> : <SecondaryHeader />)}
      <ConnectionNotice />
      {isReportView ? (
        <main className="app__content-report-container">{content}</main>
      ) : (
        <main className={`app__content-container${bottomNav.visible ? ' has-footer' : ''}`}>{content}</main>
      )}
      <BottomNav />
    </div>
  );
});
