import { makeObservable, observable, observableRef, runInAction } from 'mobx';
import type { ReactNode } from 'react';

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
}

/** The layout that the page shows, with its screen. `MasterView` has its screen from the master controller. */
class Page {
  layout: LayoutName = 'Bare';
  settings: BarSettings = {};
  content: ReactNode = null;

  constructor() {
    makeObservable(this, { layout: observable, settings: observableRef, content: observableRef });
  }

  show(layout: LayoutName, content: ReactNode = null, settings: BarSettings = {}): void {
    runInAction(() => Object.assign(this, { layout, content, settings }));
  }
}

export const page = new Page();
