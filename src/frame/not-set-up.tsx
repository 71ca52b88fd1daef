import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { Empty } from '../ui/kit/states';
import { DevicePlayer, signInAgain } from './player-session';

/** Who follows the link of a text message answers a survey on any device. All else is on the player's own. */
export const NotSetUp = observer(function NotSetUp() {
  if (DevicePlayer.isRemoved()) return <PlayerRemoved />;
  return <Empty action={<Button href="/setup">Find My Account</Button>}>This phone hasn't been set up yet.</Empty>;
});

export const PlayerRemoved = () => (
  <Empty
    action={
      <Button variant="contained" onClick={signInAgain}>
        Sign In Again
      </Button>
    }
  >
    Your coach has removed you from the team. If you are back on it, sign in again with your phone number.
  </Empty>
);
