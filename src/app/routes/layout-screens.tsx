import type { ReactNode } from 'react';
import { turnedAway } from '../../frame/coach-only';
import type { HeaderThemeName } from '../../frame/header-themes';
import { type LayoutName, page } from '../../frame/page';
import type { Place, Route } from '../../frame/router';
import { type ScreenRow, screenAt } from '../../frame/screens';
import { turnToPlayer } from './main-steps';

/** How a screen outside the coach's main interface is entered: its layout, and what the layout's bars show. */
interface Layout {
  path: string;
  layout: LayoutName;
  title?: ReactNode | ((place: Place) => ReactNode);
  tab?: number;
  right?: ReactNode | ((place: Place) => ReactNode);
  /** Instead of one step back. */
  back?: () => void;
  /** The screen uses all of a wide window; every other stands in a column. */
  wide?: true;
  /** How the header looks, where it isn't plain. */
  theme?: HeaderThemeName;
  /** Asks the server for what the screen will show, while the screen's code is on its way. */
  ahead?: (place: Place) => void;
  /** Sends the visitor elsewhere by returning a path. */
  enter?: (place: Place) => string | undefined;
}

export type LayoutScreen = Layout & ScreenRow;

export const layoutRoute = (screen: LayoutScreen): Route => ({
  path: screen.path,
  enter: (place) => {
    const { layout, title, tab, right, back, wide, theme, ahead, enter } = screen;
    const elsewhere = enter?.(place);
    if (elsewhere) return elsewhere;
    ahead?.(place);
    const of = <T,>(value: T | ((place: Place) => T)): T => (value instanceof Function ? value(place) : value);
    page.show(layout, screenAt(screen, place), {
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
