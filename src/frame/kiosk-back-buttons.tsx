import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import TextField from '@mui/material/TextField';
import { observer } from 'mobx-react-lite';
import { useRef, useState } from 'react';
import { Team } from '../model/roster/team.client';
import { pathOf, ROUTES } from '../model/routes';
import { Failure, reasonOf } from '../platform/failure';
import { account } from '../platform/server.client';
import { BusyForm } from '../ui/busy-form';
import { Dialog } from '../ui/dialog';
import { settleScreen } from '../ui/kit/settling';
import { BackArrow } from './bar';
import { Kiosk } from './kiosk';
import { masterController } from './master-controller';
import { router } from './navigation';
import { EmptyHeaderIcon } from './slot';

/** Leaves for a fixed path. While a player takes a survey in the kiosk it only leads back to the kiosk's list. */
export function BackButtonWithPath({ navTo, onNav }: { navTo: string; onNav?: () => void }) {
  const leave = () => {
    // The same button of the list leads out of the kiosk.
    settleScreen();
    if (isTakingSurvey()) return router.returnTo(kioskPath(), 1);
    onNav?.();
    // No step back turns the device into a kiosk again.
    router.returnTo(navTo, 1);
  };
  return <BackArrow backFunc={leave} />;
}

const isTakingSurvey = () => /\/kiosk-mode\/.*\/take-surveys\//.test(router.place.path);
const kioskPath = () => pathOf(ROUTES.COACH_SETTINGS_KIOSK_MODE, { teamId: Team.getCurrentTeamId() });

/** Leaves the kiosk only with the coach's password. Whoever has tapped somebody else's survey gets back to the list. */
export function BackButtonPassword() {
  const [open, setOpen] = useState(false);
  const [password, setPassword] = useState('');
  const [error, setError] = useState('');
  const field = useRef<HTMLInputElement>(null);
  /** Changes when the coach stays after all: a player may hold the device before the server has answered. */
  const turn = useRef(0);

  const unlock = async () => {
    const { current } = turn;
    try {
      await account.signIn(masterController.user?.username ?? '', password);
    } catch (failure) {
      if (current !== turn.current) return;
      // After too many wrong ones the server refuses the right one too, and says so.
      const isWrong = failure instanceof Failure && failure.error === 403;
      setError(isWrong ? 'Invalid password' : reasonOf(failure, 'The server could not be reached. Please try again.'));
      setPassword('');
      field.current?.focus();
      return;
    }
    if (current !== turn.current) return;
    Kiosk.end();
    router.returnTo(ROUTES.COACH_SETTINGS, 1);
  };
  const cancel = () => {
    turn.current++;
    setOpen(false);
    setError('');
    setPassword('');
  };

  return (
    <>
      <BackArrow backFunc={() => setOpen(true)} />
      <Dialog open={open} fullWidth maxWidth="xs" close={cancel}>
        <BusyForm onSubmit={unlock}>
          <DialogTitle>Back to Settings</DialogTitle>
          <DialogContent>
            <TextField
              autoFocus
              type="password"
              label="Password"
              placeholder="enter password"
              inputRef={field}
              value={password}
              onChange={({ target }) => setPassword(target.value)}
              error={error !== ''}
              helperText={error}
            />
          </DialogContent>
          <DialogActions>
            {isTakingSurvey() && (
              <Button
                onClick={() => {
                  cancel();
                  router.returnTo(kioskPath(), 1);
                }}
              >
                Back to the list
              </Button>
            )}
            <Button onClick={cancel}>Cancel</Button>
            <Button type="submit">Unlock</Button>
          </DialogActions>
        </BusyForm>
      </Dialog>
    </>
  );
}

/**
 * The way out of the kiosk: with a password where the coach's record asks for it. Until all of that record is there,
 * which after a reload takes a moment, there is no way out.
 */
export const KioskBackButton = observer(function KioskBackButton() {
  const { user } = masterController;
  if (!user) return <EmptyHeaderIcon />;
  return user.isKioskModeProtected ? (
    <BackButtonPassword />
  ) : (
    <BackButtonWithPath navTo={ROUTES.COACH_SETTINGS} onNav={Kiosk.end} />
  );
});
