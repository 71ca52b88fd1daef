import Button from '@mui/material/Button';
import { useEffect, useState } from 'react';
import { router, unlessLeft } from '../../frame/navigation';
import { DevicePlayer } from '../../frame/player-session';
import { logserver } from '../../model/messages/support.client';
import { playerverification } from '../../model/roster/player-verification.client';
import { Team } from '../../model/roster/team.client';
import { Failure, reasonOf } from '../../platform/failure';
import { saidTime } from '../../platform/time/said-time';
import { zoneHere } from '../../platform/time/zone-names';
import { notify } from '../../ui/notice';
import { PasscodeField } from '../../ui/passcode-field';
import { PhoneNumberField } from '../../ui/phone-number-field';
import { handOver } from './hand-over';
import { unreachable } from './login';
import { PendingPlayer } from './pending-player';
import { SignInPage, TextLink } from './sign-in-page';
import { codePage } from './verify-number';

/** Where every new device begins: a player's phone proves its number here, and coaches go on to their own page. */
export function WelcomePage() {
  const playerId = DevicePlayer.id();
  const timezone = zoneHere();
  useEffect(() => {
    if (playerId) {
      const soon = setTimeout(() => handOver(playerId));
      return () => clearTimeout(soon);
    }
    DevicePlayer.remove();
    logserver({ timezone });
    return undefined;
  }, [playerId, timezone]);

  if (playerId) return null;
  if (timezone.includes('Europe/')) return <OutsideOfService timezone={timezone} />;
  return <FindAccount />;
}

const CoachLink = () => <TextLink onTouchTap={() => router.go('/coach/login')}>Login as a Coach</TextLink>;

/** Texts with codes go to the United States alone. Coaches need none. */
function OutsideOfService({ timezone }: { timezone: string }) {
  useEffect(() => logserver({ timezone, status: 'blocking outside of US' }), [timezone]);
  return (
    <SignInPage>
      <p>Please contact us to setup your account.</p>
      <CoachLink />
    </SignInPage>
  );
}

/** When it is this device's turn, where so many sign in that the server has given it one. */
function turnOf(error: unknown): Date | undefined {
  const isEarly = error instanceof Failure && error.error === 'too-many-requests';
  return isEarly && Number(error.details) > 0 ? new Date(Date.now() + 1000 * Number(error.details)) : undefined;
}

const isUnknown = (error: unknown) => error instanceof Failure && error.error === 'error-number-not-found';

function FindAccount() {
  const [phoneNumber, setPhoneNumber] = useState('');
  const [passcode, setPasscode] = useState('');
  const [asksPasscode, setAsksPasscode] = useState(false);
  const [turn, setTurn] = useState<Date>();

  /** Goes on to the page that takes the code. A number that has got enough texts for now gets no other. */
  const textCode = async (team: { passcode?: string; teamId?: string } = {}) => {
    let hasEnough = false;
    const goOn = unlessLeft(() => router.go(codePage(phoneNumber, hasEnough)));
    hasEnough = (await playerverification.createToken({ phoneNumber, sendSMS: true, ...team })) === false;
    goOn();
  };

  const failed = (error: unknown) => {
    const later = turnOf(error);
    if (later) setTurn(later);
    else notify(reasonOf(error, unreachable));
  };

  const find = async () => {
    setTurn(undefined);
    try {
      await textCode();
      // Somebody else may have begun to join on this device.
      PendingPlayer.end();
    } catch (error) {
      if (!isUnknown(error)) return failed(error);
      if (!asksPasscode) return setAsksPasscode(true);
      if (passcode.trim()) await join();
    }
  };

  /** The number is on no roster: with the team's passcode the player joins by itself. */
  const join = async () => {
    try {
      const [team] = (await Team.verifyPasscode({ passcode: passcode.trim() })) ?? [];
      if (!team) return notify(`No team has the passcode “${passcode.trim()}”. Please ask your coach for it.`);
      PendingPlayer.start({ teamId: team._id, coachId: team.coachId });
      await textCode({ passcode: passcode.trim(), teamId: team._id });
    } catch (error) {
      console.error(error);
      failed(error);
    }
  };

  // With what is typed by then.
  useEffect(() => {
    const timer = turn && setTimeout(find, turn.getTime() - Date.now());
    return () => clearTimeout(timer);
  });

  return (
    <SignInPage onSubmit={find}>
      <h1>Welcome, lets get you setup!</h1>
      <p>Your coach already setup your account, please enter your phone number so we can find it:</p>
      <PhoneNumberField autoFocus onChange={(_, digits) => setPhoneNumber(digits)} />
      {asksPasscode && (
        <PasscodeField
          autoFocus
          label="Team Passcode"
          placeholder="Enter passcode"
          helperText="Your number isn't on a team yet. Enter your team's passcode to join it."
          value={passcode}
          change={setPasscode}
        />
      )}
      <Button type="submit" variant="contained" size="large">
        Find My Account
      </Button>
      {turn && (
        <p role="status">
          Many are signing in from here at the moment. It's your turn at {saidTime(turn, 'h:mm:ss a')}: this page goes
          on by itself then.
        </p>
      )}
      <CoachLink />
    </SignInPage>
  );
}
