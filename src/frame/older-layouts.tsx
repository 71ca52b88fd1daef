/*
 * Puts a header, the connection notice, the screen and sometimes a footer together for the layouts
 * outside the main interface. The layout's name picks the bars from a table, and the route's
 * settings, laid over the table's defaults, go to header and footer alike.
 */
import type { ComponentType, ReactNode } from 'react';
import { ConnectionNotice } from './connection-notice';
import {
  BrovikFeedbackHeader,
  BrovikHeader,
  BrovikHeaderSimple,
  BrovikPlayerHome,
  BrovikSecondPageHeader,
  BrovikSecondPageHeaderPlayer,
  CoachBottomNav,
} from './older-bars';
import type { BarSettings, LayoutName } from './page';
import { PlayerBottomNav } from './player-bottom-nav';
import { Region } from './region';

type Bar = ComponentType<BarSettings>;

interface OlderLayout {
  header?: Bar;
  footer?: Bar;
  /** What the bars show where the route doesn't say. */
  defaults?: BarSettings;
}

/**
 * Partial, because the names that the page view lays out itself have no entry here.
 */
const layouts: Partial<Record<LayoutName, OlderLayout>> = {
  Layout: { header: BrovikHeader },
  CoachMainLayout: { header: BrovikHeader, footer: CoachBottomNav, defaults: { headerTitle: 'Brovik' } },
  PlayerMainLayout: { header: BrovikPlayerHome, footer: PlayerBottomNav, defaults: { headerTitle: 'Brovik' } },
  SecondaryLayout: { header: BrovikSecondPageHeader },
  SecondaryLayoutPlayer: { header: BrovikSecondPageHeaderPlayer },
  SecondaryLayoutPlayerSurvey: { header: BrovikSecondPageHeaderPlayer },
  SimpleLayout: { header: BrovikHeaderSimple },
  PlayerHomeHeader: { header: BrovikPlayerHome },
  FeedbackLayout: { header: BrovikFeedbackHeader },
};

/** The bars around the screens outside the coach's main interface. */
export function OlderLayout({
  name,
  settings,
  content,
}: {
  name: LayoutName;
  settings: BarSettings;
  content: ReactNode;
}) {
  // A name without an entry yields no bars, and the screen still shows with the connection notice.
  const { header: Header, footer: Footer, defaults } = layouts[name] ?? {};
  // The route wins over the defaults: with CoachMainLayout, a selectedIndex of 2 alone gives the
  // title Brovik and tab 2. A headerTitle passed explicitly as undefined would erase the default.
  const shown = { ...defaults, ...settings };
  return (
    <div className="app__container">
      {Header && <Header {...shown} />}
      <ConnectionNotice />
      <main className={`app__content-container${settings.isWide ? ' app__content-container--wide' : ''}`} tabIndex={-1}>
        <Region>{content}</Region>
      </main>
      {Footer && <Footer {...shown} />}
    </div>
  );
}
