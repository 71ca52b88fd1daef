import ArrowBackIcon from '@mui/icons-material/ArrowBack';
import MenuIcon from '@mui/icons-material/Menu';
import { observer } from 'mobx-react-lite';
import { pathOf, ROUTES } from '../model/routes';
import { switchTeam } from './coach-session';
import { headerThemes } from './header-themes';
import { masterController } from './master-controller';
import { router } from './navigation';
import { EmptyHeaderIcon, HeaderButton, Slot } from './slot';
import { TeamDrawer } from './team-drawer';

const { header } = masterController.plugins;

/** The header of the main screens, with the drawer of teams. Always white. */
export const PrimaryHeader = observer(function PrimaryHeader() {
  const { drawerOpen, openPrimaryHeaderDrawer, closePrimaryHeaderDrawer } = masterController;
  return (
    <header className="app__header" style={headerThemes.light}>
      <HeaderButton label="Menu" onTouchTap={openPrimaryHeaderDrawer}>
        <MenuIcon />
      </HeaderButton>
      <button type="button" className="app__header-title" onClick={() => router.go('/')}>
        {header.title}
      </button>
      <Slot slot={header.right} color={headerThemes.light.color} />
      <TeamDrawer
        open={drawerOpen}
        close={closePrimaryHeaderDrawer}
        goTo={router.go}
        switchTeam={switchTeam}
        paths={{
          addTeam: ROUTES.ADD_TEAM,
          editTeam: (teamId) => pathOf(ROUTES.EDIT_TEAM, { teamId }),
          profile: ROUTES.EDIT_PROFILE,
          feedback: ROUTES.FEEDBACK,
        }}
      />
    </header>
  );
});

/** The header of every other screen, with the way back. It takes the colours of the current theme. */
export const SecondaryHeader = observer(function SecondaryHeader() {
  const { theme, left, right, title } = header;
  return (
    <header className="app__header" style={theme}>
      {left?.visible === false ? (
        <EmptyHeaderIcon />
      ) : (
        (left?.icon ?? (
          <HeaderButton label="Back" onTouchTap={left?.onTouchTap ?? (() => router.back())}>
            <ArrowBackIcon />
          </HeaderButton>
        ))
      )}
      <h1 className="app__header-title">{title}</h1>
      <Slot slot={right} color={theme.color} />
    </header>
  );
});
