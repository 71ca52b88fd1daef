import { Kiosk } from '../../frame/kiosk';
import { DevicePlayer } from '../../frame/player-session';
import { reportStatus } from '../../frame/report-status';
import type { Route } from '../../frame/router';
import { ROUTES } from '../../model/routes';
import { account } from '../../platform/server.client';
import { type LayoutScreen, layoutRoute } from './layout-screens';

/** Sends each device to its own start: the kiosk, the coach's summary, the player's surveys, or the set-up. */
function start(): string {
  reportStatus({ status: 'main route' });
  // Also where a coach is signed in: a player's device has none of the coach's screens.
  if (DevicePlayer.id()) return '/player/surveys';
  if (!account.userId) return '/setup';
  return Kiosk.path() ?? ROUTES.TEAM_SUMMARY;
}

const newPassword = { screen: 'ResetPassword', layout: 'Welcome' } as const;
const withToken = ({ parameters }: { parameters: Readonly<Record<string, string>> }) => ({
  token: parameters.token,
  mode: 'enrollment',
});

export const entryScreens: readonly LayoutScreen[] = [
  { path: '/enroll-account/:token', ...newPassword, inputs: withToken },
  { path: '/reset-password/:token', ...newPassword, inputs: withToken },
  { path: '/setup', layout: 'Welcome', screen: 'WelcomePage' },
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
  { path: '/feedback', layout: 'FeedbackLayout', screen: 'Feedback' },
];

/** The routes that every device has. */
export const entryRoutes: readonly Route[] = [{ path: '/', enter: start }, ...entryScreens.map(layoutRoute)];
