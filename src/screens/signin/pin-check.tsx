/*
 * Takes a code from the address and ends in one of three ways: a single player is handed the
 * device, several teams lead to a choice, and a refusal is shown as text. A choice sends the same
 * code again, now with the chosen player. Where a join is pending on this device, a form for the
 * name is shown instead of the outcome, and its submit adds the player. Both ways to success clear
 * the pending join before they hand over.
 */
import Button from '@mui/material/Button';
import TextField from '@mui/material/TextField';
import { useEffect, useRef, useState } from 'react';
import { router } from '../../frame/navigation';
import { logserver } from '../../model/messages/support.client';
import { Player } from '../../model/roster/player.client';
import { playerverification } from '../../model/roster/player-verification.client';
import type { ClaimingTeamRecord } from '../../model/roster/player-verification.server';
import { reasonOf } from '../../platform/failure';
import { BusyForm } from '../../ui/busy-form';
import { CheckedField } from '../../ui/kit/checked-field';
import { useOnce } from '../../ui/kit/once';
import { Row } from '../../ui/kit/rows';
import { settleScreen } from '../../ui/kit/settling';
import { notify } from '../../ui/notice';
import { handOver } from './hand-over';
import { unreachable } from './login';
import { PendingPlayer } from './pending-player';
import { SignInPage, TextLink } from './sign-in-page';
import { codePage } from './verify-number';

/** Checks the code and makes this the player's device. Somebody who joins with a passcode tells the name first. */
export function PinCheck() {
  const { query } = router.place;
  // `/pc?s=manual&c=123456` gives the code `123456` and the way `manual`. Without `s` the way is
  // null, which goes to the server as undefined.
  const [code, way] = [query.get('c'), query.get('s')];
  // React calls the function for the first draw alone, so `joins` keeps its value after
  // `PendingPlayer.end()` has cleared the storage. Read at each draw, it would turn the form for
  // the name into another page.
  const [joins] = useState(PendingPlayer.exists);
  // Without a code the refusal stands from the start, and the effect below returns before it asks
  // the server.
  const [refusal, setRefusal] = useState(code ? undefined : 'The code is missing.');
  const [teams, setTeams] = useState<readonly ClaimingTeamRecord[]>([]);
  const { cellPhone } = PendingPlayer.details();
  // A ref holds its new value at once and causes no redraw, so a second run of the effect already
  // sees it.
  const checked = useRef(false);

  /** With the player who was chosen, where several teams have the number. */
  const check = async (serverToken: string, playerId?: string) => {
    // Without a choice the key is left out altogether, and not sent as undefined.
    const choice = playerId === undefined ? {} : { playerId };
    const checking = playerverification.validateToken({ serverToken, validationType: way ?? undefined, ...choice });
    // The handler returns nothing, so a failed request goes on below with `answer` undefined and
    // ends in the branch without a player.
    const answer = await checking.catch((error) => {
      console.error(error);
      // The teams stay on show for another try.
      if (playerId) notify(reasonOf(error, unreachable));
      else setRefusal(reasonOf(error, unreachable));
    });
    // Several entries fit the number. The code stays in the address and is sent again with the
    // tapped player.
    if (Array.isArray(answer)) {
      settleScreen();
      return setTeams(answer);
    }
    logserver({ playerId: answer, status: 'register starting' });
    if (!answer) {
      // Only `false`, a real answer, takes the teams away, so that the refusal can be seen. After
      // a failed request the answer is undefined, and the list stays.
      if (answer === false) setTeams([]);
      // The function sees what the handler above has just set: a reason given there stays, and
      // this text fills in only where there is none.
      setRefusal((reason) => reason ?? "This code doesn't work.");
      return logserver({ status: 'no player id found for token' });
    }
    logserver({ playerId: answer, status: 'register complete' });
    // Has to come before the handover: details left in the storage would make a later check on
    // this device ask for a name again.
    PendingPlayer.end();
    handOver(answer);
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: a code is checked once, however often the page is drawn
  useEffect(() => {
    logserver({ status: 'VerifyNumber render' });
    if (!code || checked.current) return;
    // Set before the request starts and not after its answer, or a second run in between would
    // send the code twice.
    checked.current = true;
    logserver({ status: 'onSubmit called with token' });
    void check(code);
  }, [code, way]);

  if (code && teams.length > 0) return <TeamChoice teams={teams} choose={(playerId) => check(code, playerId)} />;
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

interface ChoiceInputs {
  teams: readonly ClaimingTeamRecord[];
  choose: (playerId: string) => Promise<unknown>;
}

/** Any coach can write any number on a roster, and families share phones: only the player knows which one is right. */
function TeamChoice({ teams, choose }: ChoiceInputs) {
  const [tap, busy] = useOnce(choose);
  // One entry with a player's name is enough to ask for the person instead of the team. Rows with
  // a name show the team as their note, the others show the team with its coach.
  const isShared = teams.some(({ playerName }) => playerName);
  return (
    <SignInPage>
      <h1>{isShared ? 'Who are you?' : 'Which team is yours?'}</h1>
      <p>
        {isShared ? 'Several players have this phone number.' : 'Several coaches have your phone number on their list.'}
      </p>
      <div className="sign-in-page__teams" aria-busy={busy}>
        {teams.map(({ playerId, playerName, teamName, coachName }) => (
          <Row
            key={playerId}
            note={playerName ? teamName : coachName && `Coach ${coachName}`}
            onTouchTap={() => tap(playerId)}
          >
            {playerName ?? teamName}
          </Row>
        ))}
      </div>
      <p>Your team isn't here? Please ask your coach to add your number.</p>
    </SignInPage>
  );
}

/** The server adds the player only for a number that this device has proved. */
function JoinForm() {
  const [name, setName] = useState({ firstName: '', lastName: '' });
  const complete = async () => {
    try {
      // The number, team and coach are read from the device at the moment of sending; what is
      // missing there goes as an empty string.
      const player = { ...name, ...PendingPlayer.details(), surveysEnabled: true, announcementsEnabled: true };
      const playerId = await Player.addPlayer(player);
      // The pending join isn't cleared here, so the form can be sent again with the same details.
      if (!playerId) return notify("That didn't work. Please check the code.");
      PendingPlayer.end();
      handOver(playerId);
    } catch (error) {
      console.error(error);
      notify(reasonOf(error, unreachable));
    }
  };
  // One of the two names is enough: the fault appears only while both are blank, though it is
  // shown at the first name.
  return (
    <BusyForm className="sign-in-page__column" onSubmit={complete}>
      <CheckedField
        label="First Name"
        placeholder="Enter First Name"
        fault={!name.firstName.trim() && !name.lastName.trim() && 'Please enter your name.'}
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
