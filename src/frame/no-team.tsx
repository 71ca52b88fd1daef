import Button from '@mui/material/Button';
import { isAssistant } from '../model/people/access';
import { Empty } from '../ui/kit/states';
import { masterController } from './master-controller';
import { goTo } from './navigation';

/** The way on for a coach who left the set-up before there was a team, or has deleted the last one. */
export const NoTeam = () =>
  isAssistant(masterController.user) ? (
    <Empty>You have no access to a team at the moment. Please ask your head coach.</Empty>
  ) : (
    <Empty
      action={
        <Button variant="contained" onClick={() => goTo('NEW_COACH_SETUP')}>
          Create Team
        </Button>
      }
    >
      You don't have a team yet.
    </Empty>
  );
