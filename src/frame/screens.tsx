import { type ComponentType, lazy, Suspense } from 'react';
import { LoadingIndicator } from '../ui/loading-indicator';

/** The inputs that a route hands its screen. */
export type Inputs = Readonly<Record<string, unknown>>;

type Load = () => Promise<ComponentType<never>>;

const screens = new Map<string, ComponentType<Inputs>>();

/** Tells where each screen's code is. It loads when the screen is first shown. */
export function registerScreens(loaders: Readonly<Record<string, Load>>): void {
  for (const [name, load] of Object.entries(loaders)) {
    // A route hands its screen the inputs that the screen's own type asks for: the tables of routes are written by them.
    screens.set(
      name,
      lazy(async () => ({ default: (await load()) as unknown as ComponentType<Inputs> })),
    );
  }
}

/** The screen with this name, or, where it isn't built yet, its name. */
export function Screen({ name, inputs = {} }: { name: string; inputs?: Inputs | undefined }) {
  const Found = screens.get(name);
  if (!Found) return <p className="screen__missing">{name}</p>;
  return (
    <Suspense fallback={<LoadingIndicator />}>
      <Found {...inputs} />
    </Suspense>
  );
}
