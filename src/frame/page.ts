import { makeObservable, observable, observableRef, runInAction } from 'mobx';
import type { ReactNode } from 'react';
import type { HeaderThemeName } from './header-themes';

/** What stands around a screen that isn't one of the coach's main ones. */
export type LayoutName =
  | 'MasterView'
  | 'Layout'
  | 'CoachMainLayout'
  | 'PlayerMainLayout'
  | 'SecondaryLayout'
  | 'SecondaryLayoutPlayer'
  | 'SecondaryLayoutPlayerSurvey'
  | 'SimpleLayout'
  | 'Welcome'
  | 'PlayerHomeHeader'
  | 'FeedbackLayout'
  | 'CoachReportLayout'
  | 'Bare';

/** What a route tells the bars of its layout. */
export interface BarSettings {
  headerTitle?: ReactNode;
  /** The highlighted tab. */
  selectedIndex?: number;
  /** With a tap action of its own. */
  iconElementRight?: ReactNode;
  /** Instead of one step back. */
  backFunc?: () => void;
  /** The screen uses all of a wide window. */
  isWide?: boolean;
  theme?: HeaderThemeName;
}

/** The layout that the page shows, with its screen. `MasterView` has its screen from the master controller. */
class Page {
  layout: LayoutName = 'Bare';
  settings: BarSettings = {};
  content: ReactNode = null;
  /** The drawer of the layouts that have one. It never outlives the screen that it was opened on. */
  drawerOpen = false;

  constructor() {
    makeObservable(this, {
      layout: observable,
      settings: observableRef,
      content: observableRef,
      drawerOpen: observable,
    });
  }

  show(layout: LayoutName, content: ReactNode = null, settings: BarSettings = {}): void {
    runInAction(() => Object.assign(this, { layout, content, settings, drawerOpen: false }));
  }

  openDrawer = (): void => this.moveDrawer(true);
  closeDrawer = (): void => this.moveDrawer(false);

  private moveDrawer(open: boolean): void {
    runInAction(() => {
      this.drawerOpen = open;
    });
  }
}

export const page = new Page();
