import { when } from 'mobx';
import { type ComponentType, type ReactNode, use, useEffect, useState } from 'react';
import { after } from '../platform/after';
import { server } from '../platform/server.client';
import { beginAnew, isServerThere } from './begin-anew';
import { Waiting } from './region';
import type { Place } from './router';

type Inputs = Readonly<Record<string, unknown>>;

/** What each screen is handed, by its name. The table of screens says it (`app/screens.ts`). */
// biome-ignore lint/suspicious/noEmptyInterface: the table fills it
export interface ScreenInputs {}

export type ScreenName = keyof ScreenInputs;

/** Inputs may be left out where the screen needs none. */
type Handed<Wanted, Given = Wanted> = keyof Wanted extends never
  ? { inputs?: undefined }
  : object extends Wanted
    ? { inputs?: Given }
    : { inputs: Given };

/** A screen in a table of routes. What it is handed may follow from the path. */
export type ScreenRow = {
  [Name in ScreenName]: { screen: Name } & Handed<
    ScreenInputs[Name],
    ScreenInputs[Name] | ((place: Place) => ScreenInputs[Name])
  >;
}[ScreenName];

type Load = () => Promise<ComponentType<never>>;

interface Registered {
  /** There once its code has loaded. */
  Component?: ComponentType<Inputs>;
  load: () => Promise<ComponentType<Inputs>>;
}

const screens = new Map<string, Registered>();

/** Tells where each screen's code is. It loads when the screen is first shown, or ahead of that. */
export function registerScreens(loaders: Readonly<Record<string, Load>>): void {
  for (const [name, loader] of Object.entries(loaders)) {
    const load = patient(loader);
    const screen: Registered = {
      load: async () => {
        // A route hands its screen the inputs that the screen's own type asks for: the tables of routes are written by them.
        screen.Component = (await load()) as unknown as ComponentType<Inputs>;
        return screen.Component;
      },
    };
    screens.set(name, screen);
  }
}

/** Has a screen ready whose code is on the page already: without a network it would wait for one. */
export const beginWith = (name: ScreenName): void => void screens.get(name)?.load();

/**
 * Loads code once, and only while there is a link: a browser that has failed to get a file never asks for it again. So a
 * screen that is opened without a network comes by itself when that is back.
 */
function patient(load: Load): Load {
  let loading: Promise<ComponentType<never>> | undefined;
  return () => {
    loading ??= when(isReachable).then(load);
    return loading;
  };
}

const isReachable = () => {
  const { connected, everConnected } = server();
  return connected || !everConnected;
};

/** Loads the code of screens that may come next, one after the other, whenever the page has nothing else to do. */
export async function loadAhead(names: readonly ScreenName[]): Promise<void> {
  await after(pause);
  for (const name of new Set(names)) {
    // All at once they would keep a phone busy for seconds, just when somebody has it in the hand.
    await after(breath);
    await idle();
    // Without a link the code would fail to load, for good.
    if (!navigator.onLine && !(await isServerThere())) await noticedLoss();
    // A screen that can't be loaded now says so when it is shown.
    await screens.get(name)?.load().catch(noticedLoss);
  }
}

/** A link that has just gone seems to stand for a moment. */
const noticedLoss = () => when(() => !isReachable(), { timeout: 5000 }).catch(() => {});

/** Milliseconds. */
const pause = 3000;
const breath = 150;

/** Safari has no word for it. */
const idle = () =>
  new Promise<unknown>((resolve) =>
    'requestIdleCallback' in globalThis ? requestIdleCallback(resolve, { timeout: 2000 }) : setTimeout(resolve, 50),
  );

/** The screen with this name. */
export const Screen = <Name extends ScreenName>({ name, inputs }: { name: Name } & Handed<ScreenInputs[Name]>) =>
  shown(name, inputs && { ...inputs });

/** The screen of a row, as the place has it. */
export const screenAt = ({ screen, inputs }: ScreenRow, place: Place): ReactNode =>
  shown(screen, typeof inputs === 'function' ? inputs(place) : inputs);

function shown(name: ScreenName, inputs: object = {}): ReactNode {
  const found = screens.get(name);
  return found && <Loaded key={name} screen={found} inputs={{ ...inputs }} />;
}

/** Draws as soon as the code is here: React's own way would show what stands there until then for a third of a second. */
function Loaded({ screen, inputs }: { screen: Registered; inputs: Inputs }) {
  const waiting = use(Waiting);
  const [Component, show] = useState(() => screen.Component);
  const [failure, fail] = useState<{ error: unknown }>();
  useEffect(() => {
    if (Component) return;
    screen.load().then(
      (loaded) => show(() => loaded),
      async (error) => (await beginAnew()) || fail({ error }),
    );
  }, [screen, Component]);
  if (failure) throw failure.error;
  return Component ? <Component {...inputs} /> : waiting;
}
