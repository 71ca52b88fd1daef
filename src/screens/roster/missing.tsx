import Button from '@mui/material/Button';
import { goTo } from '../../frame/navigation';
import { Empty } from '../../ui/kit/states';

/** What stands in the place of a player or a group that the coach doesn't see, or no longer. */

export const NoPlayer = () => (
  <Empty action={<Button onClick={() => goTo('TEAM_PLAYER_LIST')}>My Players</Button>}>
    This player doesn't exist.
  </Empty>
);

export const NoGroup = () => (
  <Empty action={<Button onClick={() => goTo('TEAM_GROUPS_LIST')}>Groups</Button>}>
    This group doesn't exist any more.
  </Empty>
);
