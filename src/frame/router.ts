import { makeObservable, observable, observableRef, runInAction } from 'mobx';
import { match } from 'path-to-regexp';
import { pageHistory } from '../platform/page-history.client';
import { server } from '../platform/server.client';
import { settleScreen } from '../ui/kit/settling';

/** Where the page is: what the path and the query say. */
export interface Place {
  /** The path as it was asked for, with its query. */
  url: string;
  path: string;
  parameters: Readonly<Record<string, string>>;
  query: URLSearchParams;
}

/**
 * One row of a table of routes. Entering runs `enter`, which may send the visitor on by returning another path, and then
 * `action`. Both run again on every entry, also when only a parameter or the query has changed.
 */
export interface Route {
  /** Literal segments and parameters such as `:playerId`; a question mark makes the last one optional. */
  path: string;
  enter?: (place: Place) => string | undefined;
  action?: (place: Place) => void | Promise<void>;
  exit?: () => void;
}

interface Compiled {
  route: Route;
  fits: (path: string) => false | { params: Partial<Record<string, string | string[]>> };
}

/** More than any sound chain of redirections. */
const mostRedirections = 10;

/** Shows what the address asks for: the first route that fits, in the order of the table. Letter case doesn't count. */
export class Router {
  place: Place = placeOf('/', {});
  /** Whether no route fits the address. */
  lost = false;
  /** Whether a step back has led to the present address. */
  cameBack = false;
  private routes: Compiled[] = [];
  private left: Route['exit'];

  constructor() {
    makeObservable(this, { place: observableRef, lost: observable });
  }

  /** Adds a table after those that are there. */
  add(routes: readonly Route[]): void {
    this.routes.push(...routes.map((route) => ({ route, fits: compile(route.path) })));
  }

  /** Shows the present address, and from then on every one that the visitor goes to. */
  start(): void {
    const enter = (cameBack: boolean) => this.enter(this.address(), 'same', { cameBack });
    pageHistory.start(
      () => enter(true),
      () => this.replace('/'),
    );
    enter(false);
  }

  /** Goes to a path of this app. */
  go = (url: string): void =>
    pageHistory.ahead(() => {
      settleScreen();
      this.enter(url, 'next');
    });

  /** Shows a path in place of the present page: one step back leads to what came before it. */
  replace = (url: string): void => pageHistory.atScreen(() => this.enter(url, 'same'));

  /** One step back, or home where a link has led here from outside. */
  back = (): void => pageHistory.back();

  /** Goes to a path so that no step back leads to the last few pages, such as the form of a record that is gone. */
  returnTo = (url: string, steps: number): void =>
    pageHistory.rewind(steps, (cameBack) => this.enter(url, 'same', { cameBack }));

  /**
   * Loads the whole page anew at a path of this app. The present one keeps its place in the browser's history. Without a
   * network only the path is shown: the browser would have nothing but an error to load.
   */
  load = (url: string): void => {
    if (!server().connected) return this.go(url);
    pageHistory.atScreen(() => {
      if (url === this.address()) window.location.reload();
      else window.location.assign(url);
    });
  };

  /** Shows a path, as the next entry of the browser's history or in place of the present one. */
  private enter(url: string, entry: 'next' | 'same', { redirections = 0, cameBack = false } = {}): void {
    this.cameBack = cameBack;
    const { pathname, search } = new URL(url, window.location.origin);
    for (const { route, fits } of this.routes) {
      const fitting = fits(pathname);
      if (!fitting) continue;
      const place = placeOf(pathname + search, fitting.params);
      this.leave();
      const next = route.enter?.(place);
      if (typeof next === 'string' && redirections < mostRedirections) {
        // Going back never lands on the path that sent the visitor on.
        return this.enter(next, entry, { redirections: redirections + 1, cameBack });
      }
      pageHistory.record(url, entry);
      this.left = route.exit;
      this.show(place, false);
      void route.action?.(place);
      return;
    }
    this.leave();
    pageHistory.record(url, entry);
    this.show(placeOf(pathname + search, {}), true);
  }

  private leave(): void {
    const { left } = this;
    this.left = undefined;
    left?.();
  }

  private show(place: Place, lost: boolean): void {
    runInAction(() => {
      this.place = place;
      this.lost = lost;
    });
    // Some layouts scroll as a whole, the others only their main part.
    for (const area of [window, document.querySelector('main')]) area?.scrollTo(0, 0);
  }

  private address(): string {
    return withinHost(window.location.pathname) + window.location.search;
  }
}

/** After two slashes a browser reads the name of another host. */
const withinHost = (path: string) => path.replace(/^\/+/, '/');

function compile(path: string): Compiled['fits'] {
  const pattern = path.replace(/\/:(\w+)\?$/, '{/:$1}').replace(/(.)\/$/, '$1');
  const fits = match(pattern, { sensitive: false, trailing: true });
  return (pathname) => {
    try {
      return fits(pathname);
    } catch {
      // A broken percent sign: nobody's path.
      return false;
    }
  };
}

function placeOf(url: string, parameters: Partial<Record<string, string | string[]>>): Place {
  const [path = '/', search = ''] = url.split('?');
  const texts = Object.entries(parameters).flatMap(([name, value]) =>
    typeof value === 'string' ? [[name, value]] : [],
  );
  return { url, path, parameters: Object.fromEntries(texts), query: new URLSearchParams(search) };
}

/** Whether an address that came from outside leads to a path of this app, and only there. */
export function pathWithin(address: string | null | undefined): string | undefined {
  if (!address?.startsWith('/') || address.includes('\\')) return undefined;
  const here = 'http://app.invalid';
  const url = new URL(address, here);
  return url.origin === here && !address.startsWith('//') ? withinHost(url.pathname) + url.search : undefined;
}
