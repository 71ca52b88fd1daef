/*
 * Lists the transmitters of a session and lets the coach give one's measurements to another player
 * or leave it out of what counts. Exclusions changed here are kept by transmitter in the list's
 * own state and win over the rows handed in; the names come from the rows alone, so a reassignment
 * has those fetched again. Excluding takes three steps: the box changes, the server is told, then
 * `rebuildSession` renews the session's figures. Neither action waits for the surrounding form to
 * be saved.
 */
import Button from '@mui/material/Button';
import Checkbox from '@mui/material/Checkbox';
import FormControlLabel from '@mui/material/FormControlLabel';
import { useState } from 'react';
import { PlayerBiometrics } from '../../../model/biometrics/player-biometrics.client';
import { fullNameOf } from '../../../model/people/roster';
import type { SessionDeviceRecord } from '../../../model/sessions/session-devices.server';
import { TeamSession } from '../../../model/sessions/team-session.client';
import { reasonOf } from '../../../platform/failure';
import { Card } from '../../../ui/kit/card';
import { useOnce } from '../../../ui/kit/once';
import { notify } from '../../../ui/notice';
import type { PlayerOptionRecord } from '../../../ui/player-chooser';
import { PlayerChooser } from '../../../ui/player-chooser';
import { rebuildSession } from './saving';

interface OfSession {
  teamId: string;
  teamSessionId: string;
}

interface DevicesInputs extends OfSession {
  sessionTransmittersAndPlayers: readonly SessionDeviceRecord[];
  /**
   * The container doesn't name it: it travels to the cards in the rest object `session`, together
   * with both ids.
   */
  playerData: readonly PlayerOptionRecord[];
  fetchDevicesForSession: () => void;
}

/** Which transmitters were worn in the session, and by whom. What is changed here counts at once. */
export function SessionDevicesContainer({
  sessionTransmittersAndPlayers,
  fetchDevicesForSession,
  ...session
}: DevicesInputs) {
  // On a phone the drills below would be far away.
  const [isOpen, setIsOpen] = useState(() => window.innerWidth >= 724);
  // Cards that were hidden meanwhile come back as they were left.
  const [changed, setChanged] = useState<Readonly<Record<string, boolean>>>({});
  const count = sessionTransmittersAndPlayers.length;
  // The hooks stand above this return because React needs the same ones in each render, and the
  // count may rise from zero once devices are fetched.
  if (count === 0) return null;
  return (
    <Card
      title="Devices Used in Session:"
      side={<Button onClick={() => setIsOpen(!isOpen)}>{isOpen ? 'Hide' : `Show ${count}`}</Button>}
    >
      {isOpen &&
        sessionTransmittersAndPlayers.map(({ transmitterId, isExcluded, ...player }) => (
          <EditSessionDeviceCard
            key={transmitterId}
            {...session}
            transmitterId={transmitterId}
            playerName={fullNameOf(player)}
            isExcluded={changed[transmitterId] ?? isExcluded}
            onExclude={(next) => setChanged((before) => ({ ...before, [transmitterId]: next }))}
            onReassign={fetchDevicesForSession}
          />
        ))}
    </Card>
  );
}

interface DeviceInputs extends OfSession {
  transmitterId: string;
  playerName: string;
  playerData: readonly PlayerOptionRecord[];
  isExcluded: boolean;
  /**
   * Takes the value to show rather than flipping the present one, so a failed change is undone by
   * a second call with the opposite value.
   */
  onExclude: (isExcluded: boolean) => void;
  onReassign: () => void;
}

/** One transmitter: whose it was, and whether it counts. */
export function EditSessionDeviceCard({
  playerName,
  playerData,
  isExcluded,
  onExclude,
  onReassign,
  ...of
}: DeviceInputs) {
  return (
    <section className="session-device" aria-label={of.transmitterId}>
      <div className="session-device__who">
        <strong>{of.transmitterId}</strong>
        <span>{playerName}</span>
      </div>
      <ReassignOrEditContainer {...of} playerData={playerData} onReassign={onReassign} />
      <ToggleExcludeTransmitterFromSessionContainer {...of} isExcluded={isExcluded} onExclude={onExclude} />
    </section>
  );
}

interface OfTransmitter extends OfSession {
  transmitterId: string;
}

interface ReassignInputs extends OfTransmitter {
  playerData: readonly PlayerOptionRecord[];
  onReassign: () => void;
}

/** Gives what the transmitter measured in the session to another player. */
function ReassignOrEditContainer({ playerData, onReassign, ...of }: ReassignInputs) {
  const [player, setPlayer] = useState<PlayerOptionRecord | null>(null);
  const [reassign, busy] = useOnce(async () => {
    // The button is disabled without a choice; the check also rules out null for `player._id`
    // below.
    if (!player) return;
    try {
      await PlayerBiometrics.reassignTransmitterForSession({ ...of, newPlayerId: player._id });
      // Comes after the call, so a throw skips it: the list isn't fetched again and the choice
      // stays for another try.
      onReassign();
    } catch (error) {
      console.error(error);
      notify(reasonOf(error, 'The device could not be reassigned. Please try again.'));
    }
  });
  return (
    <div className="session-device__reassign" aria-busy={busy}>
      <PlayerChooser players={playerData} chosen={player} onPlayerChosen={setPlayer} />
      <Button disabled={!player || busy} onClick={() => reassign()}>
        Reassign
      </Button>
    </div>
  );
}

interface ExcludeInputs extends OfTransmitter {
  isExcluded: boolean;
  onExclude: (isExcluded: boolean) => void;
}

/** Shows at once what was asked for, and takes it back when the server doesn't have it. */
function ToggleExcludeTransmitterFromSessionContainer({ isExcluded, onExclude, transmitterId, ...of }: ExcludeInputs) {
  const toggle = async () => {
    // Worked out once from the value at the click, so that display, request and undo agree even if
    // the card is drawn anew during the wait. From an unticked box it is true: shown as true, sent
    // as true, and put back to false on a throw.
    const shouldExcludeTransmitter = !isExcluded;
    onExclude(shouldExcludeTransmitter);
    try {
      await TeamSession.excludeTransmitterFromSession({ ...of, transmitterId, shouldExcludeTransmitter });
    } catch (error) {
      console.error(error);
      onExclude(!shouldExcludeTransmitter);
      return notify(reasonOf(error, 'The device could not be changed. Please try again.'));
    }
    // Reached only when the call above hasn't thrown, so a failure here leaves the box as it is.
    // The session then still stands among the outdated ones in `rebuildSession`'s module, and
    // saving the form rebuilds it even if nothing else was altered.
    await rebuildSession(of).catch((error) => {
      console.error(error);
      notify("The session's figures could not be updated. Save the session to try again.");
    });
  };
  return (
    <FormControlLabel control={<Checkbox checked={isExcluded} onChange={toggle} />} label="Exclude from session" />
  );
}
