import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { server } from '../platform/server.client';

/** A break shorter than this is over before anybody could read of it. */
const patience = 1500;

/** Says that the link to the server is broken, until it is back. */
export const ConnectionNotice = observer(function ConnectionNotice() {
  const { connected, everConnected } = server();
  const [late, setLate] = useState(false);
  useEffect(() => {
    if (connected) return setLate(false);
    const timer = setTimeout(() => setLate(true), everConnected ? patience : 4 * patience);
    return () => clearTimeout(timer);
  }, [connected, everConnected]);
  return late && !connected ? (
    <div className="app__offline" role="status">
      No connection. Trying again…
    </div>
  ) : null;
});
