import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { server } from '../platform/server.client';
import { LoadingIndicator } from '../ui/loading-indicator';

/** A break shorter than this is over before anybody could read of it. */
const patience = 1500;

/** Says that the link to the server is broken, until it is back. It lies over the screen, so that no tap misses its row. */
export const ConnectionNotice = observer(function ConnectionNotice() {
  const { connected, everConnected } = server();
  const [late, setLate] = useState(false);
  useEffect(() => {
    if (connected) return setLate(false);
    // A device that knows itself to be offline won't be back in a moment.
    const timer = setTimeout(() => setLate(true), navigator.onLine ? patience * (everConnected ? 1 : 4) : 0);
    return () => clearTimeout(timer);
  }, [connected, everConnected]);
  return (
    <div className="app__offline" role="status">
      {late && !connected && <p>No connection. Trying again…</p>}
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
