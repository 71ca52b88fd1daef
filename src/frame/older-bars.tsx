/*
 * Builds the bars that the older layouts put above and below a screen, from the settings that the
 * route gives. The headers differ in what stands left of the title: a menu button comes with a
 * drawer, a back arrow leads away from the screen. Routes pass one shared settings type, and each
 * bar picks from it only what it shows.
 */
import AnnouncementIcon from '@mui/icons-material/Announcement';
import ChatIcon from '@mui/icons-material/Chat';
import ExitToAppIcon from '@mui/icons-material/ExitToApp';
import PeopleIcon from '@mui/icons-material/People';
import SettingsIcon from '@mui/icons-material/Settings';
import Divider from '@mui/material/Divider';
import List from '@mui/material/List';
import { ROUTES } from '../model/routes';
import { BackArrow, Bar, MenuButton } from './bar';
import { switchTeam } from './coach-session';
import { AppDrawer, DrawerItem } from './drawer';
import { headerThemes } from './header-themes';
import { Navigation, router } from './navigation';
import type { BarSettings } from './page';
import { signOutPlayer } from './player-session';
import { Slot } from './slot';
import { type Tab, TabBar } from './tab-bar';
import { TeamDrawer } from './team-drawer';

/** The bars around the screens outside the coach's main interface. */

const paths = {
  addTeam: '/coach/teams/add',
  // A function, since the address needs the team's id: for lions it gives /coach/teams/lions/edit.
  editTeam: (teamId: string) => `/coach/teams/${teamId}/edit`,
  profile: '/coach/editprofile',
  feedback: '/feedback',
};

/** The coach's bar with the drawer of teams. A switch of team opens that team's summary. */
export function BrovikHeader({ headerTitle }: BarSettings) {
  // The team is switched before the summary opens, so that the summary doesn't start out on the
  // team just left.
  const switchAndShow = (teamId: string) => {
    switchTeam(teamId);
    Navigation.goToTeamSummary();
  };
  return (
    <>
      <Bar title={headerTitle} onTitleTap={() => router.go('/')} left={<MenuButton />} />
      <TeamDrawer switchTeam={switchAndShow} paths={paths} />
    </>
  );
}

/** Left out of the print. */
export const BrovikSecondPageHeader = ({
  headerTitle = 'Brovik',
  backFunc,
  iconElementRight,
  theme = 'light',
}: BarSettings) => (
  <Bar
    className="brovik-header-no-print"
    style={headerThemes[theme]}
    title={headerTitle}
    left={<BackArrow backFunc={backFunc} />}
    right={<Slot visible icon={iconElementRight} />}
  />
);

/**
 * Takes only the title. A backFunc, a theme or a right-hand icon in the route's settings has no
 * effect here, unlike in the coach's second-page header.
 */
export const BrovikSecondPageHeaderPlayer = ({ headerTitle }: BarSettings) => (
  <Bar title={headerTitle} left={<BackArrow />} />
);

/**
 * Has no way back and no menu, and its title is fixed, whatever the route says.
 */
export const BrovikHeaderSimple = () => <Bar title="BROVIK" />;

export const BrovikFeedbackHeader = () => <Bar title="FEEDBACK" left={<BackArrow />} />;

/** The player's bar, with the way out in its drawer. */
export const BrovikPlayerHome = ({ headerTitle }: BarSettings) => (
  <>
    <Bar className="app__header--capitals" title={headerTitle} left={<MenuButton />} />
    <AppDrawer>
      <Divider />
      <List>
        <DrawerItem icon={<ChatIcon />} text="Feedback" onTouchTap={() => router.go(paths.feedback)} />
        <DrawerItem icon={<ExitToAppIcon />} text="Logout" onTouchTap={signOutPlayer} />
      </List>
    </AppDrawer>
  </>
);

/**
 * The indexes start at 1, which leaves 0 free to mean that no tab is selected.
 */
const coachTabs: readonly Tab[] = [
  { index: 1, label: 'Players', icon: <PeopleIcon />, path: () => '/main' },
  { index: 2, label: 'Announcements', icon: <AnnouncementIcon />, path: () => ROUTES.ANNOUNCEMENTS },
  { index: 3, label: 'Settings', icon: <SettingsIcon />, path: () => ROUTES.COACH_SETTINGS },
];

/**
 * A route that sets no selectedIndex gets 0, which matches none of the tabs.
 */
export const CoachBottomNav = ({ selectedIndex = 0 }: BarSettings) => (
  <TabBar tabs={coachTabs} selectedIndex={selectedIndex} />
);
