/*
 * Turns the coach's main screens into routes whose `enter` sets up one shared frame: header,
 * bottom bar and content area. A guard runs first, and the path it returns sends the visitor
 * elsewhere before the frame is touched. Since the header and bar outlive a screen, entering sets
 * or clears both icons and the bar's visibility, so nothing of these is left over from the screen
 * before.
 */
import type { ReactNode } from 'react';
import { loginFirst, turnedAway } from '../../frame/coach-only';
import { masterController } from '../../frame/master-controller';
import { page } from '../../frame/page';
import type { Place, Route } from '../../frame/router';
import { Screen, screenAt } from '../../frame/screens';
import { Slot } from '../../frame/slot';
import { ROUTES } from '../../model/routes';
import { coachRoute } from './layout-screens';
import { type HeaderIcon, type MainScreen, mainScreens } from './main-screens';
import { turnToPlayer } from './main-steps';

/** The routes of the coach's main interface: each prepares the frame for its screen and hands it over. */

const { header, bottomNav } = masterController.plugins;

const routeOf = (screen: MainScreen): Route => ({
  path: ROUTES[screen.key],
  enter: (place) => {
    const { tab, title, theme, right, kiosk, report = false, wide = false, before } = screen;
    // Both guards take the same arguments; `kiosk` only decides which of them is asked.
    const elsewhere = (kiosk ? loginFirst : turnedAway)(place, report);
    if (elsewhere) return elsewhere;
    page.show('MasterView');
    // Runs ahead of `title()` and `right(place)` below, so these can read what it has prepared.
    before?.();
    header.visible = true;
    bottomNav.visible = tab !== undefined;
    if (tab) bottomNav.selectedIndex = tab;
    if (title) header.title = typeof title === 'function' ? title() : title;
    // Not waited for: the content is set while the theme may still be loading.
    if (theme) void header.selectTheme(theme);
    if (kiosk) header.changeLeftIcon({ icon: <Slot visible icon={<Screen name="KioskBackButton" />} /> });
    else header.resetLeftIcon();
    if (right) header.changeRightIcon(elementOf(typeof right === 'function' ? right(place) : right, place));
    else header.removeRightIcon();
    masterController.set({
      isPrimaryView: tab !== undefined,
      isReportView: report,
      isWide: wide,
      content: screenAt(screen, place),
    });
    return undefined;
  },
  // On a shared device the path names the team too.
  action: screen.afterwards ?? (screen.kiosk ? undefined : turnToPlayer),
  exit: screen.exit,
});

/**
 * The test for `'place'` has to come first, because `in` throws a TypeError on a string. An icon
 * that names a screen is drawn for the current place; other icons are passed on as they are.
 */
function elementOf(icon: HeaderIcon, place: Place): { icon?: ReactNode; onTouchTap?: () => void } {
  if (icon === 'place') return {};
  return 'screen' in icon ? { icon: screenAt(icon, place) } : icon;
}

const home = () => ROUTES.TEAM_SUMMARY;

export const mainRoutes: readonly Route[] = [
  { path: '/teamplayers', enter: home },
  { path: ROUTES.HOME, enter: home },
  // Its paths would also fit the report of one session, with "weekly" as the kind of report.
  coachRoute({
    path: ROUTES.GENERATED_TEAM_BIOMETRIC_WEEKLY_REPORTS,
    layout: 'CoachReportLayout',
    screen: 'GeneratedBiometricWeeklyReportsContainer',
    title: 'Biometric Weekly Report',
  }),
  {
    path: ROUTES.NEW_COACH_SETUP,
    // Each step of the set-up has a header of its own.
    enter: (place) => {
      const elsewhere = turnedAway(place);
      if (elsewhere) return elsewhere;
      page.show('MasterView');
      header.title = 'Welcome';
      // `routeOf` brings the left icon back with `resetLeftIcon` or a kiosk button when another
      // main screen opens.
      header.removeLeftIcon();
      header.removeRightIcon();
      bottomNav.visible = false;
      masterController.set({
        isPrimaryView: false,
        isReportView: false,
        isWide: false,
        content: <Screen name="NewCoachSetupContainer" />,
      });
      return undefined;
    },
  },
  ...mainScreens.map(routeOf),
];
