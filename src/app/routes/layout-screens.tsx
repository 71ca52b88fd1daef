import type { ReactNode } from 'react';
import { turnedAway } from '../../frame/coach-only';
import type { HeaderThemeName } from '../../frame/header-themes';
import { type LayoutName, page } from '../../frame/page';
import type { Place, Route } from '../../frame/router';
import { type Inputs, Screen } from '../../frame/screens';
import { turnToPlayer } from './main-steps';

/** How a screen outside the coach's main interface is entered: its layout, and what the layout's bars show. */
export interface LayoutScreen {
  path: string;
  layout: LayoutName;
  /** The screen's name in the registry. */
  screen: string;
  title?: ReactNode | ((place: Place) => ReactNode);
  tab?: number;
  right?: ReactNode | ((place: Place) => ReactNode);
  /** Instead of one step back. */
  back?: () => void;
  /** The screen uses all of a wide window; every other stands in a column. */
  wide?: true;
  /** How the header looks, where it isn't plain. */
  theme?: HeaderThemeName;
  inputs?: Inputs | ((place: Place) => Inputs);
  /** Asks the server for what the screen will show, while the screen's code is on its way. */
  ahead?: (place: Place) => void;
  /** Sends the visitor elsewhere by answering a path. */
  enter?: (place: Place) => string | undefined;
}

export const layoutRoute = ({
  path,
  layout,
  screen,
  title,
  tab,
  right,
  back,
  wide,
  theme,
  inputs,
  ahead,
  enter,
}: LayoutScreen): Route => ({
  path,
  enter: (place) => {
    const elsewhere = enter?.(place);
    if (elsewhere) return elsewhere;
    ahead?.(place);
    const of = <T,>(value: T | ((place: Place) => T)): T => (value instanceof Function ? value(place) : value);
    page.show(layout, <Screen name={screen} inputs={of(inputs)} />, {
      headerTitle: of(title),
      selectedIndex: tab,
      iconElementRight: of(right),
      backFunc: back,
      isWide: wide,
      theme,
    });
    return undefined;
  },
});

/** The same for signed-in coaches alone. */
export const coachRoute = (screen: LayoutScreen): Route => ({
  ...layoutRoute({ ...screen, enter: (place) => turnedAway(place, screen.layout === 'CoachReportLayout') }),
  action: turnToPlayer,
});
