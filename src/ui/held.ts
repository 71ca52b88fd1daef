import { observable, reaction, runInAction } from 'mobx';
import { isLinkBroken } from './broken-link';
import { takeBack, tellProgress } from './notice';

const message = 'This is sent as soon as there is a connection. Please keep this page open.';

/** How much of what somebody has sent isn't through. */
const sent = observable.box(0);
const add = (count: number) => runInAction(() => sent.set(sent.get() + count));
let isFollowed = false;

function follow(): void {
  isFollowed = true;
  const isHeld = () => sent.get() > 0 && isLinkBroken();
  reaction(isHeld, (held) => (held ? tellProgress(message) : takeBack(message)), {
    fireImmediately: true,
  });
}

/** Waits for something that somebody has sent, and says why nothing comes of it while there is no connection. */
export async function untilThrough<T>(sending: T): Promise<Awaited<T>> {
  add(1);
  if (!isFollowed) follow();
  try {
    return await sending;
  } finally {
    add(-1);
  }
}
