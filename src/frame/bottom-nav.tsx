/*
 * Draws the coach's tabs from the `bottomNav` state of `masterController`, which decides both
 * whether the bar shows and which tab is marked.
 */
import BarChartIcon from '@mui/icons-material/BarChart';
import HomeIcon from '@mui/icons-material/Home';
import PeopleIcon from '@mui/icons-material/People';
import SettingsIcon from '@mui/icons-material/Settings';
import { observer } from 'mobx-react-lite';
import { ROUTES } from '../model/routes';
import { phoneShell } from '../platform/phone-shell';
import { masterController } from './master-controller';
import { type Tab, TabBar } from './tab-bar';

/** The team reports need a window of this width. */
const reportsWidth = 1000;

/**
 * Worked out at each call, so a resized window counts from the next call on: 999 pixels lead to
 * the session list, 1000 to the team reports. The phone app gets the list at any width.
 */
const reportsPath = () =>
  phoneShell.isPhoneApp || window.innerWidth < reportsWidth ? ROUTES.TEAM_SESSION_LIST : ROUTES.TEAM_REPORTS;

const tabs: readonly Tab[] = [
  { index: 1, label: 'Home', icon: <HomeIcon />, path: () => '/main' },
  { index: 2, label: 'Reports', icon: <BarChartIcon />, path: reportsPath },
  { index: 3, label: 'Players', icon: <PeopleIcon />, path: () => ROUTES.TEAM_PLAYER_LIST },
  { index: 4, label: 'Settings', icon: <SettingsIcon />, path: () => ROUTES.COACH_SETTINGS },
];

/** The tabs below the coach's main screens. */
export const BottomNav = observer(function BottomNav() {
  // Read inside the observer, so that a change of this state draws the bar anew.
  const { visible, selectedIndex } = masterController.plugins.bottomNav;
  return visible ? <TabBar tabs={tabs} selectedIndex={selectedIndex} /> : null;
});
