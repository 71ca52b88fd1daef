import AnnouncementIcon from '@mui/icons-material/Announcement';
import ArrowBackIcon from '@mui/icons-material/ArrowBack';
import ChatIcon from '@mui/icons-material/Chat';
import ExitToAppIcon from '@mui/icons-material/ExitToApp';
import MenuIcon from '@mui/icons-material/Menu';
import PeopleIcon from '@mui/icons-material/People';
import SettingsIcon from '@mui/icons-material/Settings';
import BottomNavigation from '@mui/material/BottomNavigation';
import BottomNavigationAction from '@mui/material/BottomNavigationAction';
import Divider from '@mui/material/Divider';
import Drawer from '@mui/material/Drawer';
import List from '@mui/material/List';
import Paper from '@mui/material/Paper';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { Player } from '../model/roster/player.client';
import { Team } from '../model/roster/team.client';
import { account } from '../platform/server.client';
import { colors } from '../ui/colors';
import { Logo } from '../ui/logo';
import { switchTeam } from './coach-session';
import { DrawerItem } from './drawer-item';
import { headerThemes } from './header-themes';
import { Navigation, router } from './navigation';
import type { BarSettings } from './page';
import { signOutPlayer } from './player-session';
import { EmptyHeaderIcon, HeaderButton } from './slot';
import { TeamDrawer } from './team-drawer';

/** The bars around the screens outside the coach's main interface. */

interface BarInputs {
  title?: ReactNode;
  left?: ReactNode;
  right?: ReactNode;
  onTitleTap?: () => void;
  className?: string;
  color?: string;
}

const Bar = ({ title, left, right, onTitleTap, className = '', color = headerThemes.light.color }: BarInputs) => (
  <header className={`app__header ${className}`} style={{ ...headerThemes.light, color }}>
    {left ?? <EmptyHeaderIcon />}
    {onTitleTap ? (
      <button type="button" className="app__header-title" onClick={onTitleTap}>
        {title}
      </button>
    ) : (
      <h1 className="app__header-title">{title}</h1>
    )}
    {right ? <span className="app__header-slot">{right}</span> : <EmptyHeaderIcon />}
  </header>
);

const BackArrow = ({ backFunc = () => router.back() }: { backFunc?: (() => void) | undefined }) => (
  <HeaderButton label="Back" onTouchTap={backFunc}>
    <ArrowBackIcon />
  </HeaderButton>
);

const MenuButton = ({ onTouchTap }: { onTouchTap: () => void }) => (
  <HeaderButton label="Menu" onTouchTap={onTouchTap}>
    <MenuIcon />
  </HeaderButton>
);

const paths = {
  addTeam: '/coach/teams/add',
  editTeam: (teamId: string) => `/coach/teams/${teamId}/edit`,
  profile: '/coach/editprofile',
  feedback: '/feedback',
};

/** The coach's bar with the drawer of teams. A switch of team opens that team's summary. */
export function BrovikHeader({ headerTitle }: BarSettings) {
  const [open, setOpen] = useState(false);
  const switchAndShow = (teamId: string) => {
    switchTeam(teamId);
    Navigation.goToTeamSummary();
  };
  return (
    <Bar
      title={headerTitle}
      onTitleTap={() => router.go('/')}
      left={
        <>
          <MenuButton onTouchTap={() => setOpen(true)} />
          <TeamDrawer
            open={open}
            close={() => setOpen(false)}
            goTo={router.go}
            switchTeam={switchAndShow}
            paths={paths}
          />
        </>
      }
    />
  );
}

/** Left out of the print. */
export const BrovikSecondPageHeader = ({ headerTitle = 'Brovik', backFunc, iconElementRight }: BarSettings) => (
  <Bar
    className="brovik-header-no-print"
    title={headerTitle}
    left={<BackArrow backFunc={backFunc} />}
    right={iconElementRight}
  />
);

export const BrovikSecondPageHeaderPlayer = ({ headerTitle }: BarSettings) => (
  <Bar title={headerTitle} left={<BackArrow />} />
);

export const BrovikHeaderSimple = () => <Bar title="BROVIK" />;

export const BrovikFeedbackHeader = () => <Bar title="FEEDBACK" left={<BackArrow />} />;

/** The player's bar, with the way out in its drawer. */
export function BrovikPlayerHome({ headerTitle }: BarSettings) {
  const [open, setOpen] = useState(false);
  const close = () => setOpen(false);
  return (
    <Bar
      color={colors.darkgrey}
      title={<span style={{ textTransform: 'uppercase' }}>{headerTitle}</span>}
      left={
        <>
          <MenuButton onTouchTap={() => setOpen(true)} />
          <Drawer open={open} onClose={close} slotProps={{ paper: { sx: { width: 280, maxWidth: '85vw' } } }}>
            <div style={{ padding: '24px 16px' }}>
              <Logo />
            </div>
            <Divider />
            <List>
              <DrawerItem
                icon={<ChatIcon />}
                text="Feedback"
                onTouchTap={() => {
                  close();
                  router.go(paths.feedback);
                }}
              />
              <DrawerItem icon={<ExitToAppIcon />} text="Logout" onTouchTap={signOutPlayer} />
            </List>
          </Drawer>
        </>
      }
    />
  );
}

const coachTabs = [
  { index: 1, label: 'Players', icon: <PeopleIcon />, path: '/main' },
  { index: 2, label: 'Announcements', icon: <AnnouncementIcon />, path: '/main/coach/announcements' },
  { index: 3, label: 'Settings', icon: <SettingsIcon />, path: '/main/coach/settings' },
];

export const CoachBottomNav = ({ selectedIndex = 0 }: BarSettings) => (
  <Paper elevation={3} component="nav" sx={{ flex: 'none', pb: 'env(safe-area-inset-bottom)' }}>
    <BottomNavigation showLabels value={selectedIndex}>
      {coachTabs.map(({ index, label, icon, path }) => (
        <BottomNavigationAction key={index} value={index} label={label} icon={icon} onClick={() => router.go(path)} />
      ))}
    </BottomNavigation>
  </Paper>
);

/** Such as "#17 - Miller"; nothing while the coach can't see the player. */
export const PlayerName = observer(function PlayerName({ playerId }: { playerId: string }) {
  const player = Player.getPlayer(playerId, account.userId, Team.getCurrentTeamId() ?? undefined);
  return player ? `#${player.playerNumber ?? ''} - ${player.lastName}` : null;
});
