import AddCircleIcon from '@mui/icons-material/AddCircle';
import DeleteIcon from '@mui/icons-material/Delete';
import MoreHorizIcon from '@mui/icons-material/MoreHoriz';
import MoreVertIcon from '@mui/icons-material/MoreVert';
import { TwoLines } from '../../frame/bar';
import { goTo, router } from '../../frame/navigation';
import type { Place } from '../../frame/router';
import { Team } from '../../model/roster/team.client';
import type { RouteKey } from '../../model/routes';
import { server } from '../../platform/server.client';
import { colors } from '../../ui/colors';
import { DeleteIconWithConfirm } from '../../ui/confirm-delete';
import { OverflowMenu } from '../../ui/overflow-menu';
import type { HeaderIcon } from './main-screens';
import { isStillAt, sortOf } from './main-steps';

/** What stands at the right of some headers. */

export const add = (key: RouteKey): HeaderIcon => ({
  icon: <AddCircleIcon titleAccess="Add" sx={{ color: colors.blue }} />,
  onTouchTap: () => goTo(key),
});

export const groupsMore: HeaderIcon = { icon: <MoreHorizIcon /> };
export const more: HeaderIcon = { icon: <MoreVertIcon /> };

export const playerListMenu =
  (listType: 'team' | 'group') =>
  (place: Place): HeaderIcon => ({
    screen: 'PlayerListOverflowMenu',
    inputs: { listType, sortType: sortOf(place), ...(listType === 'group' && { dotColor: 'white' }) },
  });

const today = { month: 'short', day: '2-digit', year: 'numeric' } as const;

export const todaysWeights = () => (
  <span style={{ textTransform: 'uppercase' }}>
    <TwoLines first="Today's Weights" second={new Date().toLocaleDateString('en-US', today)} />
  </span>
);

/** The player whose muscle activity is shown to try the screen. */
const demonstrationPath = '/coach/players/demo/muscle';

export const liveDataMenu: HeaderIcon = {
  icon: (
    <OverflowMenu
      items={{
        'New Session': () => router.load(router.place.url),
        'Muscle Activity': () => router.go(demonstrationPath),
      }}
    />
  ),
};

const deletions = {
  session: ['deleteSession', 'sessionId'],
  tag: ['deleteTag', 'tagId'],
  teamSession: ['deleteTeamSession', 'teamSessionId'],
  recordedSession: ['deleteTeamSession', 'teamSessionId'],
} as const;

/** Deletes what the screen edits and goes back, whatever the server answers. */
export const deletes =
  (what: keyof typeof deletions) =>
  (place: Place): HeaderIcon => {
    const [method, id] = deletions[what];
    const remove = async () => {
      const teamId = Team.getCurrentTeamId();
      if (teamId) {
        await server()
          .call(method, { teamId, [id]: place.parameters[id] })
          .catch((error) => console.error(error));
      }
      if (isStillAt(place)) router.back();
    };
    return what === 'recordedSession'
      ? {
          icon: (
            <DeleteIconWithConfirm
              deleteIconColor={colors.red}
              title="Session"
              message="Are you sure you want to delete this session"
              onConfirmDelete={remove}
            />
          ),
        }
      : { icon: <DeleteIcon titleAccess="Delete" sx={{ color: 'grey' }} />, onTouchTap: remove };
  };
