import { reaction } from 'mobx';
import { DeviceAccount } from './accounts/account.client';
import type { accountMethods } from './accounts/accounts.server';
import type { Documents } from './ddp/documents.client';
import { Link, type Subscription } from './ddp/link.client';
import { type Remote, remoteMethods } from './ddp/remote.client';
import { deviceStorage } from './device.client';
import { serverOrigin } from './phone-shell';
import type { Doc } from './store/documents';

/** The page's one link to its server, made when it is first used, and what screens and models do with it. */
export function server(): Link {
  link ??= open();
  return link;
}

let link: Link | undefined;

/** The server's methods in a table, as calls: `remote<typeof teamMethods>()`. */
export const remote = <T>(): Remote<T> => remoteMethods<T>(server);

/** Who is signed in on this device. */
export const account = new DeviceAccount(remote<typeof accountMethods>(), deviceStorage);

/** What the server has sent of a collection. */
export const documents = <T extends Doc>(collection: string): Documents<T> => server().documents<T>(collection);

export const subscribe = (name: string, ...params: unknown[]): Subscription => server().subscribe(name, ...params);

function open(): Link {
  const opened = new Link({
    url: `${serverOrigin().replace(/^http/, 'ws')}/websocket`,
    login: () => account.login(),
    loggedIn: (answer) => account.loggedIn(answer),
  });
  window.addEventListener('online', () => opened.retryNow());
  // A device without a network may still reach a server on itself, so that is found out rather than believed.
  window.addEventListener('offline', () => opened.retryNow(1000));
  // A phone that wakes up in a pocket's other place may hold a link that is long gone.
  window.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && opened.retryNow());
  window.addEventListener('storage', () => account.follow());
  // The own record goes when the server has ended the login, such as after a new password elsewhere.
  reaction(
    () => opened.documents('users').get(account.userId),
    (record, before) => {
      if (!record && before && before._id === account.userId) account.resume();
    },
  );
  return opened;
}
