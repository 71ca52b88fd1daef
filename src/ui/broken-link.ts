import { autorun, observable, runInAction } from 'mobx';
import { server } from '../platform/server.client';

/** A break shorter than this is over before anybody could read of it. */
const patience = 1500;

let broken: ReturnType<typeof follow> | undefined;

/** Whether the link to the server has been broken for long enough to speak of it. */
export function isLinkBroken(): boolean {
  broken ??= follow();
  return broken.get();
}

function follow() {
  // A device that knows itself to be offline won't be back in a moment.
  const isBroken = observable.box(!navigator.onLine);
  let timer: ReturnType<typeof setTimeout>;
  autorun(() => {
    const { connected, everConnected } = server();
    clearTimeout(timer);
    const change = () => runInAction(() => isBroken.set(!connected));
    if (connected) change();
    else timer = setTimeout(change, navigator.onLine ? patience * (everConnected ? 1 : 4) : 0);
  });
  return isBroken;
}
