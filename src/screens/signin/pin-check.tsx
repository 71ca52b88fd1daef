import Button from '@mui/material/Button';
import TextField from '@mui/material/TextField';
import { useEffect, useRef, useState } from 'react';
import { router } from '../../frame/navigation';
import { logserver } from '../../model/messages/support.client';
import { Player } from '../../model/roster/player.client';
import { playerverification } from '../../model/roster/player-verification.client';
import { reasonOf } from '../../platform/failure';
import { BusyForm } from '../../ui/busy-form';
import { notify } from '../../ui/notice';
import { handOver } from './hand-over';
import { unreachable } from './login';
import { PendingPlayer } from './pending-player';
import { SignInPage, TextLink } from './sign-in-page';
import { codePage } from './verify-number';

/** Checks the code and makes this the player's device. Somebody who joins with a passcode tells the name first. */
export function PinCheck() {
  const { query } = router.place;
  const [code, way] = [query.get('c'), query.get('s')];
  const [joins] = useState(PendingPlayer.exists);
  const [refusal, setRefusal] = useState(code ? undefined : 'The code is missing.');
  const { cellPhone } = PendingPlayer.details();
  const checked = useRef(false);

  useEffect(() => {
    logserver({ status: 'VerifyNumber render' });
    if (!code || checked.current) return;
    checked.current = true;
    logserver({ status: 'onSubmit called with token' });
    void (async () => {
      const checking = playerverification.validateToken({ serverToken: code, validationType: way ?? undefined });
      const playerId = await checking.catch((error) => {
        console.error(error);
        setRefusal(reasonOf(error, unreachable));
      });
      logserver({ playerId, status: 'register starting' });
      if (!playerId) {
        setRefusal((reason) => reason ?? "This code doesn't work.");
        return logserver({ status: 'no player id found for token' });
      }
      logserver({ playerId, status: 'register complete' });
      PendingPlayer.end();
      handOver(playerId);
    })();
  }, [code, way]);

  return (
    <SignInPage>
      {/* Who joins is on no roster yet, so that only the whole sign-up tells whether the code was right. */}
      <h1 role="status">{joins ? 'What is your name?' : (refusal ?? 'Setting up account...')}</h1>
      {joins && <JoinForm />}
      <p>
        Not working?{' '}
        <TextLink onTouchTap={() => router.go(cellPhone ? codePage(cellPhone, true) : '/setup')}>
          {way === 'manual' ? 'Try Again.' : 'Click Here to Enter Pin Manually'}
        </TextLink>
      </p>
    </SignInPage>
  );
}

/** The server adds the player only for a number that this device has proved. */
function JoinForm() {
  const [name, setName] = useState({ firstName: '', lastName: '' });
  const complete = async () => {
    if (!name.firstName.trim() && !name.lastName.trim()) return notify('Please enter your name.');
    try {
      const player = { ...name, ...PendingPlayer.details(), surveysEnabled: true, announcementsEnabled: true };
      const playerId = await Player.addPlayer(player);
      if (!playerId) return notify("That didn't work. Please check the code.");
      PendingPlayer.end();
      handOver(playerId);
    } catch (error) {
      console.error(error);
      notify(reasonOf(error, unreachable));
    }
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
    </BusyForm>
  );
}
