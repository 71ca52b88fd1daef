import ArrowBackIcon from '@mui/icons-material/ArrowBack';
import Button from '@mui/material/Button';
import Dialog from '@mui/material/Dialog';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import TextField from '@mui/material/TextField';
import { observer } from 'mobx-react-lite';
import { type FormEvent, useEffect, useRef, useState } from 'react';
import { users } from '../model/roster/records.client';
import { Team } from '../model/roster/team.client';
import { pathOf, ROUTES } from '../model/routes';
import { account } from '../platform/server.client';
import { Kiosk } from './kiosk';
import { masterController } from './master-controller';
import { router } from './navigation';
import { EmptyHeaderIcon, HeaderButton } from './slot';

/** Gives the header its own back arrow again when the button goes. */
const useOwnArrowAfterwards = () => useEffect(() => masterController.plugins.header.resetLeftIcon, []);

/** Leaves for a fixed path. While a player takes a survey in the kiosk it only leads back to the kiosk's list. */
export function BackButtonWithPath({ navTo, onNav }: { navTo: string; onNav?: () => void }) {
  useOwnArrowAfterwards();
  const leave = () => {
    if (isTakingSurvey()) return router.go(kioskPath());
    onNav?.();
    router.go(navTo);
  };
  return (
    <HeaderButton label="Back" onTouchTap={leave}>
      <ArrowBackIcon />
    </HeaderButton>
  );
}

const isTakingSurvey = () => /\/kiosk-mode\/.*\/take-surveys\//.test(router.place.path);
const kioskPath = () => pathOf(ROUTES.COACH_SETTINGS_KIOSK_MODE, { teamId: Team.getCurrentTeamId() });

/** Leaves the kiosk only with the coach's password. */
export const BackButtonPassword = observer(function BackButtonPassword() {
  useOwnArrowAfterwards();
  const [open, setOpen] = useState(false);
  const [password, setPassword] = useState('');
  const [error, setError] = useState('');
  const field = useRef<HTMLInputElement>(null);

  const unlock = async (event: FormEvent) => {
    event.preventDefault();
    const user = users().get(account.userId);
    try {
      await account.signIn(user?.username ?? '', password);
    } catch {
      setError('Invalid password');
      setPassword('');
      field.current?.focus();
      return;
    }
    Kiosk.end();
    router.go(ROUTES.COACH_SETTINGS);
  };
  const cancel = () => {
    setOpen(false);
    setError('');
    setPassword('');
  };

  return (
    <>
      <HeaderButton label="Back" onTouchTap={() => setOpen(true)}>
        <ArrowBackIcon />
      </HeaderButton>
      <Dialog open={open} fullWidth maxWidth="xs">
        <form onSubmit={unlock}>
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
            <Button onClick={cancel}>Cancel</Button>
            <Button type="submit">Unlock</Button>
          </DialogActions>
        </form>
      </Dialog>
    </>
  );
});

/**
 * The way out of the kiosk: with a password where the coach's record asks for it. Until that record is there, which
 * after a reload takes a moment, there is no way out.
 */
export const KioskBackButton = observer(function KioskBackButton() {
  const user = users().get(account.userId);
  if (!user) return <EmptyHeaderIcon />;
  return user.isKioskModeProtected ? (
    <BackButtonPassword />
  ) : (
    <BackButtonWithPath navTo={ROUTES.COACH_SETTINGS} onNav={Kiosk.end} />
  );
});
