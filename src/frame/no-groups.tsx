import AddCircleIcon from '@mui/icons-material/AddCircle';
import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { mayAddGroup } from '../model/people/access';
import { Empty } from '../ui/kit/states';
import { masterController } from './master-controller';
import { goTo } from './navigation';
import { EmptyHeaderIcon, HeaderButton } from './slot';

/** Whether the coach can add a group to the team. Observable. */
export const groupsAreOpen = (): boolean => {
  const { user, teamId } = masterController;
  return user !== undefined && teamId !== null && mayAddGroup(user, teamId);
};

const add = () => goTo('COACH_SETTINGS_GROUPS_ADD');

/** In the place of a team's groups, with the way to the first one. */
export const NoGroups = observer(function NoGroups() {
  return groupsAreOpen() ? (
    <Empty action={<Button onClick={add}>Add Group</Button>}>This team has no groups yet.</Empty>
  ) : (
    <GroupsClosed />
  );
});

export const GroupsClosed = () => <Empty>You see only some players of this team, so its groups aren't shown.</Empty>;

export const AddGroupIcon = observer(function AddGroupIcon() {
  if (!groupsAreOpen()) return <EmptyHeaderIcon />;
  return (
    <HeaderButton onTouchTap={add}>
      <AddCircleIcon titleAccess="Add" color="primary" />
    </HeaderButton>
  );
});
