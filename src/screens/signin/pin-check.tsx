import Button from '@mui/material/Button';
import Snackbar from '@mui/material/Snackbar';
import TextField from '@mui/material/TextField';
import { useEffect, useRef, useState } from 'react';
import { router } from '../../frame/navigation';
import { reportStatus } from '../../frame/report-status';
import { Player } from '../../model/roster/player.client';
import { playerverification } from '../../model/roster/player-verification.client';
import { BusyForm } from '../../ui/busy-form';
import { handOver } from './hand-over';
import { PendingPlayer } from './pending-player';
import { SignInPage, TextLink } from './sign-in-page';

/** Checks the code and makes this the player's device. Somebody who joins with a passcode tells the name first. */
export function PinCheck() {
  const { query } = router.place;
  const [code, way] = [query.get('c'), query.get('s')];
  const [joins] = useState(PendingPlayer.exists);
  const { cellPhone } = PendingPlayer.details();
  const checked = useRef(false);

  useEffect(() => {
    reportStatus({ status: 'VerifyNumber render' });
    if (!code || checked.current) return;
    checked.current = true;
    reportStatus({ status: 'onSubmit called with token' });
    void (async () => {
      const playerId = await playerverification
        .validateToken({ serverToken: code, validationType: way ?? undefined })
        .catch((error) => console.error(error));
      reportStatus({ playerId, status: 'register starting' });
      if (!playerId) return reportStatus({ status: 'no player id found for token' });
      reportStatus({ playerId, status: 'register complete' });
      PendingPlayer.end();
      handOver(playerId);
    })();
  }, [code, way]);

  return (
    <SignInPage>
      <h1>Setting up account...</h1>
      {joins && <JoinForm />}
      <p>
        Not working?{' '}
        <TextLink onTouchTap={() => router.go(cellPhone ? `/player/verifynumber/${cellPhone}` : '/setup')}>
          {way === 'manual' ? 'Try Again.' : 'Click Here to Enter Pin Manually'}
        </TextLink>
      </p>
    </SignInPage>
  );
}

/** The server adds the player only for a number that this device has proved. */
function JoinForm() {
  const [name, setName] = useState({ firstName: '', lastName: '' });
  const [refused, setRefused] = useState(false);
  const complete = async () => {
    const playerId = await Player.addPlayer({
      ...name,
      ...PendingPlayer.details(),
      surveysEnabled: true,
      announcementsEnabled: true,
    }).catch((error) => console.error(error));
    if (!playerId) return setRefused(true);
    PendingPlayer.end();
    handOver(playerId);
  };
  return (
    <BusyForm className="sign-in-page__column" onSubmit={complete}>
      <TextField
        label="First Name"
        placeholder="Enter First Name"
        autoComplete="given-name"
        value={name.firstName}
        onChange={({ target }) => setName({ ...name, firstName: target.value })}
      />
      <TextField
        label="Last Name"
        placeholder="Enter Last Name"
        autoComplete="family-name"
        value={name.lastName}
        onChange={({ target }) => setName({ ...name, lastName: target.value })}
      />
      <Button type="submit" variant="contained" size="large">
        Complete Setup
      </Button>
      <Snackbar
        open={refused}
        message="That didn't work. Please check the code."
        autoHideDuration={5000}
        onClose={() => setRefused(false)}
      />
    </BusyForm>
  );
}
