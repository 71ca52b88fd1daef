/** Text that somebody has typed, and that goes with what it stands in. */
export interface Typed {
  isThere: () => boolean;
  /** Asks whether it may go, and then goes this way. */
  discard: (way: () => void) => void;
}

/** What lies on a screen, such as a dialog. */
export interface Layer {
  /** Takes it away, or first asks whether that may be. `leave` takes away what it lies on. */
  close: (leave: () => void) => void;
  /** Only where somebody may type into it. */
  typed?: Typed;
}

/** What this app writes into each entry of the browser's history. */
interface Entry {
  /** How many screens of this app lie behind it. */
  depth?: number;
  /** How many layers lie on its screen. */
  layers?: number;
}

const present = (): Entry => window.history.state ?? {};
const depth = (entry = present()): number => entry.depth ?? 0;
const layers = (entry = present()): number => entry.layers ?? 0;
/** How many entries of this app lie behind it: each screen behind the last one has a single entry. */
const place = (entry = present()): number => depth(entry) + layers(entry);

/** Browsers leave out steps of a page that takes very many of them. */
const longestStep = 1000;
/** Another page may take this long to come. */
const longestLeave = 30_000;

const lying: Layer[] = [];
/** A step of our own, and the place to which it leads: the browser takes it later than it is asked to. */
let underWay: { to: number; arrived: (() => void) | undefined } | undefined;
/**
 * What waits while somebody leaves for another page, which a step of ours would call off. It is done if he stays after all, as
 * with a link to a file or to his mail.
 */
let whenStayed: (() => void)[] | undefined;
/** The entry where the browser was last. */
let last: Entry = {};
/**
 * Whether somebody has tapped or typed since the last step back. Browsers pass over all entries of a page that adds one without,
 * and the next step would lead out of the app.
 */
let isTouched = false;
/** How many layers had an entry before the last step back: these entries lie ahead, and serve again. */
let layersAhead = 0;
/** The address of the screen that is shown. */
let shown = '';
let show = (): void => {};
let goHome = (): void => {};

function step(count: number, arrived?: () => void): void {
  const own = { to: place() - count, arrived };
  underWay = own;
  setTimeout(() => {
    if (underWay !== own) return;
    underWay = undefined;
    own.arrived?.();
  }, longestStep);
  window.history.go(-count);
}

function leave(): void {
  const waiting = whenStayed ?? [];
  whenStayed = waiting;
  setTimeout(() => whenStayed === waiting && stay(), longestLeave);
}

function stay(): void {
  const waiting = whenStayed ?? [];
  whenStayed = undefined;
  for (const run of waiting) run();
  settleSoon();
}

/** The browser is at another entry: one that we have asked for, or somebody has gone back or forth. */
function arrive(): void {
  const meant = underWay;
  underWay = undefined;
  // Somebody who goes back or forth at the same moment ends elsewhere.
  const astray = meant ? place() - meant.to : 0;
  const own = astray === 0 ? meant : undefined;
  const steps = place(last) - place();
  if (!own) {
    isTouched = false;
    layersAhead = depth(last) === depth() ? layers(last) : 0;
  }
  if (astray !== 0 && meant?.arrived) return step(astray, meant.arrived);
  const isOtherScreen = depth(last) > depth();
  last = present();
  if (own?.arrived) own.arrived();
  else if (window.location.href !== shown) leaveScreen(own ? 0 : steps);
  // The same screen twice in a row, such as a list to which a form has led back: nobody would see the step.
  else if (isOtherScreen) step(1);
  else if (!own && layers() < lying.length) closeUppermost();
  if (own) settleSoon();
  else stay();
}

/** Two quick steps back, or a long one, may leave typed text behind: then the page returns to it, and asks. */
function leaveScreen(steps: number): void {
  const typed = steps > 0 && typedText();
  if (typed) step(-steps, () => typed.discard(back));
  else show();
}

const typedText = () => lying.findLast(({ typed }) => typed?.isThere())?.typed;

function closeUppermost(): void {
  const below = lying.at(-2);
  lying.at(-1)?.close(below ? () => below.close(back) : back);
}

/** Gives each layer its entry, and takes away those of layers that are gone. */
function settle(): void {
  if (underWay || whenStayed) return;
  const surplus = layers() - lying.length;
  if (surplus > 0) return step(surplus);
  if (isTouched) {
    while (layers() < lying.length) window.history.pushState({ ...present(), layers: layers() + 1 }, '');
    last = present();
  } else {
    const further = Math.min(lying.length, layersAhead) - layers();
    if (further > 0) step(-further);
  }
}

/** Not for the keys that are a step back themselves. */
function touch(event: Event): void {
  if (whenStayed) stay();
  if (isTouched || (event instanceof KeyboardEvent && (event.altKey || event.metaKey || event.key === 'Escape')))
    return;
  isTouched = true;
  settleSoon();
}

/** Once a change is drawn: the dialog that follows another takes over its entry. */
const settleSoon = (): void => queueMicrotask(settle);

/** Runs what changes the history of screens once the browser is at the screen's own entry. */
function atScreen(run: () => void): void {
  if (whenStayed) whenStayed.push(() => atScreen(run));
  else if (underWay) {
    const { arrived } = underWay;
    underWay.arrived = () => {
      arrived?.();
      atScreen(run);
    };
  } else if (layers() > 0) step(layers(), run);
  else run();
}

/** Runs what shows the next screen. That takes over the entry of what lies on this one, and so needs no step before. */
const ahead = (run: () => void): void => (!underWay && !whenStayed && layers() === 1 ? run() : atScreen(run));

/** Whether one step back is a page of this app. Not every browser tells; then the steps that were taken here count. */
const hasPrevious = (): boolean => globalThis.navigation?.canGoBack ?? depth() > 0;

/** To the screen before this one, or home where a link has led here from outside. */
const back = (): void => atScreen(() => (hasPrevious() ? step(1) : goHome()));

/**
 * The browser's history. Each screen has an entry, and so has all that lies on it, at the same address: a step back takes the
 * uppermost layer away, and only then leaves the screen.
 */
export const pageHistory = {
  ahead,
  atScreen,
  back,

  /** `enter` shows the present address, whenever the visitor has gone back or forth to another screen. */
  start(enter: () => void, home: () => void): void {
    show = enter;
    goHome = home;
    last = present();
    window.addEventListener('popstate', arrive);
    for (const kind of ['pointerup', 'click', 'keydown']) window.addEventListener(kind, touch, true);
    window.addEventListener('beforeunload', leave);
    // The browser may have kept the page as it was when a step led out of it.
    window.addEventListener('pageshow', ({ persisted }) => {
      if (!persisted) return;
      underWay = undefined;
      arrive();
      stay();
    });
    // After a reload nothing lies on the screen.
    settleSoon();
  },

  /** Keeps the address of the screen that is shown now. A second tap on the same thing adds no entry. */
  record(url: string, entry: 'next' | 'same'): void {
    const isNext = entry === 'next' && new URL(url, window.location.origin).href !== window.location.href;
    const state = isNext ? { depth: depth() + 1 } : window.history.state;
    if (isNext && layers() === 0) window.history.pushState(state, '', url);
    else window.history.replaceState(state, '', url);
    shown = window.location.href;
    last = present();
    layersAhead = 0;
  },

  /** Goes that many screens back, as far as there are any, and on from there. `then` hears whether there were. */
  rewind(screens: number, then: (wentBack: boolean) => void): void {
    atScreen(() => {
      const possible = Math.min(screens, depth());
      if (possible === 0) then(false);
      else step(possible, () => then(true));
    });
  },

  /** Gives a layer its entry. The answered function takes that away again. */
  lay(layer: Layer): () => void {
    lying.push(layer);
    settleSoon();
    return () => {
      lying.splice(lying.indexOf(layer), 1);
      settleSoon();
    };
  },

  /** For those who leave a screen by hand: asks first where typed text would go with it. */
  leave(way: () => void): void {
    const typed = typedText();
    if (typed) typed.discard(way);
    else way();
  },
};
