import { observer } from 'mobx-react-lite';
import { isLinkBroken } from '../ui/broken-link';
import { LoadingIndicator } from '../ui/loading-indicator';

/** Says that the link to the server is broken, until it is back. It lies over the screen, so that no tap misses its row. */
export const ConnectionNotice = observer(function ConnectionNotice() {
  return (
    <div className="app__offline" role="status">
      {isLinkBroken() && <p>No connection. Trying again…</p>}
    </div>
  );
});

/** What a page without bars shows until it is here: nothing else there would tell why it doesn't come. */
export const WaitingAlone = () => (
  <>
    <ConnectionNotice />
    <LoadingIndicator />
  </>
);
