import { Kiosk } from '../../frame/kiosk';
import { DevicePlayer } from '../../frame/player-session';
import type { Route } from '../../frame/router';
import { logserver } from '../../model/messages/support.client';
import { ROUTES } from '../../model/routes';
import { account } from '../../platform/server.client';
import { coachRoute, type LayoutScreen, layoutRoute } from './layout-screens';

/** Sends each device to its own start: the kiosk, the coach's summary, the player's surveys, or the set-up. */
function start(): string {
  logserver({ status: 'main route' });
  // Also where a coach is signed in: a player's device has none of the coach's screens.
  if (DevicePlayer.id()) return '/player/surveys';
  if (!account.userId) return '/setup';
  return Kiosk.path() ?? ROUTES.TEAM_SUMMARY;
}

/** Pages for everybody: how a device gets its coach or its player, and the way to support. */
const openScreens: readonly LayoutScreen[] = [
  {
    path: '/enroll-account/:token',
    layout: 'Welcome',
    screen: 'ResetPassword',
    title: 'Welcome',
    inputs: ({ parameters: { token } }) => ({ token, mode: 'enrollment', isInvited: true }),
  },
  {
    path: '/reset-password/:token',
    layout: 'Welcome',
    screen: 'ResetPassword',
    title: 'New Password',
    inputs: ({ parameters: { token } }) => ({ token, mode: 'enrollment' }),
  },
  { path: '/setup', layout: 'Welcome', screen: 'WelcomePage', title: 'Set Up' },
  { path: '/feedback', layout: 'FeedbackLayout', screen: 'Feedback' },
];

const demonstrations: readonly LayoutScreen[] = [
  { path: '/home', layout: 'Layout', screen: 'DemoHome' },
  { path: '/team', layout: 'SecondaryLayout', screen: 'TeamStatus', title: 'Brovik' },
  { path: '/players', layout: 'SecondaryLayout', screen: 'TeamStatus', title: 'Brovik' },
  { path: '/playerdetails', layout: 'SecondaryLayout', screen: 'PlayerDetailsHome', title: 'Brovik' },
  { path: '/playerdetails/movement', layout: 'SecondaryLayout', screen: 'PlayerDetailsMovement', title: 'Brovik' },
  {
    path: '/playerdetails/movement/trends',
    layout: 'SecondaryLayout',
    screen: 'PlayerDetailsMovementTrends',
    title: 'Brovik',
  },
  { path: '/playerdetails/hr/trends', layout: 'SecondaryLayout', screen: 'PlayerDetailsHrTrends', title: 'Brovik' },
  { path: '/playerdemo', layout: 'SecondaryLayout', screen: 'PlayerDemo', title: 'BROVIK' },
];

export const entryScreens: readonly LayoutScreen[] = [...openScreens, ...demonstrations];

/** The routes that every device has. */
export const entryRoutes: readonly Route[] = [
  { path: '/', enter: start },
  ...openScreens.map(layoutRoute),
  ...demonstrations.map(coachRoute),
];
