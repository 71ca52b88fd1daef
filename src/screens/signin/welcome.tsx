import Button from '@mui/material/Button';
import Snackbar from '@mui/material/Snackbar';
import TextField from '@mui/material/TextField';
import { useEffect, useState } from 'react';
import { router } from '../../frame/navigation';
import { DevicePlayer } from '../../frame/player-session';
import { reportStatus } from '../../frame/report-status';
import { playerverification } from '../../model/roster/player-verification.client';
import { Team } from '../../model/roster/team.client';
import { deviceZone } from '../../platform/device.client';
import { Failure } from '../../platform/failure';
import { PhoneNumberErrors } from '../../ui/phone-number';
import { PhoneNumberField } from '../../ui/phone-number-field';
import { handOver } from './hand-over';
import { PendingPlayer } from './pending-player';
import { SignInPage, TextLink } from './sign-in-page';

/** Where every new device begins: a player's phone proves its number here, and coaches go on to their own page. */
export function WelcomePage() {
  const playerId = DevicePlayer.id();
  const timezone = deviceZone();
  useEffect(() => {
    if (playerId) {
      const soon = setTimeout(() => handOver(playerId));
      return () => clearTimeout(soon);
    }
    DevicePlayer.remove();
    reportStatus({ timezone });
    return undefined;
  }, [playerId, timezone]);

  if (playerId) return null;
  if (timezone.includes('Europe/')) return <OutsideOfService timezone={timezone} />;
  return <FindAccount />;
}

function OutsideOfService({ timezone }: { timezone: string }) {
  useEffect(() => reportStatus({ timezone, status: 'blocking outside of US' }), [timezone]);
  return (
    <SignInPage>
      <p>Please contact us to setup your account.</p>
    </SignInPage>
  );
}

function FindAccount() {
  const [phoneNumber, setPhoneNumber] = useState('');
  const [passcode, setPasscode] = useState('');
  const [asksPasscode, setAsksPasscode] = useState(false);
  const [message, setMessage] = useState<string>(PhoneNumberErrors.numberNotFound);
  const [open, setOpen] = useState(false);

  const verify = () => router.go(`/player/verifynumber/${phoneNumber}`);

  const find = async () => {
    if (phoneNumber.length !== 10) {
      setMessage(PhoneNumberErrors.invalidPhoneNumber);
      return setOpen(true);
    }
    try {
      await playerverification.createToken({ phoneNumber, sendSMS: true });
      return verify();
    } catch (error) {
      if (!(error instanceof Failure && error.error === 'error-number-not-found')) return verify();
    }
    setMessage(PhoneNumberErrors.numberNotFound);
    if (!asksPasscode) return setAsksPasscode(true);
    if (passcode) await join();
  };

  /** The number is on no roster: with the team's passcode the player joins by itself. */
  const join = async () => {
    const [team] = (await Team.verifyPasscode({ passcode }).catch(() => undefined)) ?? [];
    if (!team) return setOpen(true);
    PendingPlayer.start({ teamId: team._id, coachId: team.coachId });
    try {
      await playerverification.createToken({ phoneNumber, sendSMS: true, passcode, teamId: team._id });
      verify();
    } catch (error) {
      console.error(error);
    }
  };

  return (
    <SignInPage onSubmit={find}>
      <h1>Welcome, lets get you setup!</h1>
      <p>Your coach already setup your account, please enter your phone number so we can find it:</p>
      <PhoneNumberField autoFocus onChange={(_, digits) => setPhoneNumber(digits)} />
      {asksPasscode && (
        <TextField
          autoFocus
          label="Team Passcode"
          placeholder="Enter passcode"
          value={passcode}
          onChange={({ target }) => setPasscode(target.value)}
        />
      )}
      <Button type="submit" variant="contained" size="large">
        Find My Account
      </Button>
      <TextLink onTouchTap={() => router.go('/coach/login')}>Login as a Coach</TextLink>
      <Snackbar open={open} message={message} autoHideDuration={4000} onClose={() => setOpen(false)} />
    </SignInPage>
  );
}
