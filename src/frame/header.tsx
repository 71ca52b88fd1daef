import { observer } from 'mobx-react-lite';
import { Team } from '../model/roster/team.client';
import { pathOf, ROUTES } from '../model/routes';
import { BackArrow, Bar, MenuButton } from './bar';
import { switchTeam } from './coach-session';
import { masterController } from './master-controller';
import { router } from './navigation';
import { EmptyHeaderIcon, Slot } from './slot';
import { TeamDrawer } from './team-drawer';

const { header } = masterController.plugins;

const paths = {
  addTeam: ROUTES.ADD_TEAM,
  editTeam: (teamId: string) => pathOf(ROUTES.EDIT_TEAM, { teamId }),
  profile: ROUTES.EDIT_PROFILE,
  feedback: ROUTES.FEEDBACK,
};

/** The header of the main screens, with the name and the drawer of teams. Always white. */
export const PrimaryHeader = observer(function PrimaryHeader() {
  const teamId = Team.getCurrentTeamId();
  const team = teamId ? Team.getOneTeamById({ teamId }) : undefined;
  return (
    <>
      <Bar
        title={header.title}
        under={team && <span className="app__header-team">{team.teamName}</span>}
        onTitleTap={() => router.go('/')}
        left={<MenuButton />}
        right={<Slot {...header.right} />}
      />
      <TeamDrawer switchTeam={switchTeam} paths={paths} />
    </>
  );
});

/** The header of every other screen, with the way back. It takes the colours of the current theme. */
export const SecondaryHeader = observer(function SecondaryHeader() {
  const { theme, themeName, left, right, title } = header;
  const wayBack = left?.icon ?? <BackArrow backFunc={left?.onTouchTap} />;
  return (
    <Bar
      title={title}
      className={themeName === 'light' ? '' : 'app__header--dark'}
      style={theme}
      left={left?.visible === false ? <EmptyHeaderIcon /> : wayBack}
      right={<Slot {...right} />}
    />
  );
});
