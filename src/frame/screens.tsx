import { type ComponentType, lazy } from 'react';

/** The inputs that a route hands its screen. */
export type Inputs = Readonly<Record<string, unknown>>;

type Load = () => Promise<ComponentType<never>>;

interface Registered {
  Component: ComponentType<Inputs>;
  load: Load;
}

const screens = new Map<string, Registered>();

/** Tells where each screen's code is. It loads when the screen is first shown. */
export function registerScreens(loaders: Readonly<Record<string, Load>>): void {
  for (const [name, load] of Object.entries(loaders)) {
    // A route hands its screen the inputs that the screen's own type asks for: the tables of routes are written by them.
    const Component = lazy(async () => ({ default: (await load()) as unknown as ComponentType<Inputs> }));
    screens.set(name, { Component, load });
  }
}

export const isBuilt = (name: string): boolean => screens.has(name);

/** Loads the code of screens that are likely to come next, once the page has nothing else to do. */
export function loadAhead(names: readonly string[]): void {
  setTimeout(async () => {
    // A screen that can't be loaded now is loaded when it is shown.
    for (const name of names)
      await screens
        .get(name)
        ?.load()
        .catch(() => {});
  }, pause);
}

const pause = 3000;

/** The screen with this name, or, where it isn't built yet, its name. */
export function Screen({ name, inputs = {} }: { name: string; inputs?: Inputs | undefined }) {
  const found = screens.get(name);
  return found ? (
    <found.Component {...inputs} />
  ) : (
    <div className="app__message">
      <p>{name}</p>
      <small>This screen isn't built yet.</small>
    </div>
  );
}
