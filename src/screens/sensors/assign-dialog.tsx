/*
 * Shows who wears one transmitter and passes it to another player or to nobody. Both action
 * buttons run the same request, which differs by whether a player's id comes with it. After a
 * success the caller is told of the move and then asked to close the dialog.
 */
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import { useId, useState } from 'react';
import type { PlayerDoc } from '../../model/people/roster';
import { CalyxaDevices } from '../../model/sensors/devices.client';
import { Dialog } from '../../ui/dialog';
import { useOnce } from '../../ui/kit/once';
import { save } from '../../ui/kit/saving';
import { PlayerChooser, type PlayerOptionRecord } from '../../ui/player-chooser';
import { holderOf, nameAndNbr } from './listed-devices';

interface DialogInputs {
  orgId?: string | undefined;
  transmitterId: string;
  /**
   * Serves both to find the present holder and to fill the list of choices.
   */
  playerData: readonly PlayerDoc[];
  /** Somebody wears it whom the coach doesn't see. */
  isOthers?: boolean | undefined;
  /**
   * Called on cancelling and also after a successful move.
   */
  onClose: () => void;
  /** The server has done it. */
  onMoved: () => void;
}

/** Gives a transmitter to a player, or takes it away. What fails is said, and the dialog stays for another try. */
export function AssignCalyxaDialog({ orgId, transmitterId, playerData, isOthers, onClose, onMoved }: DialogInputs) {
  const title = useId();
  const [chosen, setChosen] = useState<PlayerOptionRecord | null>(null);
  // Undefined when nobody in `playerData` wears the device, which `isOthers` may explain. So
  // `worn` decides on the current player and the note below the chooser, while `holder` decides on
  // Unassign and the label "Reassign".
  const holder = playerData.find((player) => player.transmitterId === transmitterId);
  const worn = holderOf(holder, isOthers);
  // The holder comes from this same array, so comparing by reference is enough to leave that
  // player out. Without a holder, everybody stays in.
  const players = playerData
    .filter((player) => player !== holder)
    .map((player) => ({ _id: player._id, fullName: nameAndNbr(player) }));
  const moved = () => {
    onMoved();
    onClose();
  };
  // Without an id the device is taken away, with one it is assigned, and the failure text follows
  // the same test. Unassign therefore calls `move()` inside an arrow function: passed directly, it
  // would receive the click event as the id. `isMoving` disables both buttons meanwhile.
  const [move, isMoving] = useOnce((newPlayerId?: string) =>
    save(
      () => CalyxaDevices.reassignTransmitter({ orgId, transmitterId, newPlayerId }),
      moved,
      newPlayerId
        ? 'The device could not be assigned. Please try again.'
        : 'The device could not be unassigned. Please try again.',
    ),
  );
  return (
    <Dialog open close={onClose} fullWidth maxWidth="xs" aria-labelledby={title}>
      <DialogTitle id={title}>Assign Device</DialogTitle>
      <DialogContent className="assign-device">
        <dl>
          <dt>Device ID:</dt>
          <dd>{transmitterId}</dd>
          {worn && (
            <>
              <dt>Current Player:</dt>
              <dd>{worn}</dd>
            </>
          )}
        </dl>
        <h3>Assign Device To:</h3>
        <PlayerChooser players={players} chosen={chosen} onPlayerChosen={setChosen} />
        {worn && <p>What the device still holds will count for the new player.</p>}
      </DialogContent>
      <DialogActions>
        <Button onClick={onClose}>Cancel</Button>
        {holder && (
          <Button color="error" disabled={isMoving} onClick={() => move()}>
            Unassign
          </Button>
        )}
        <Button variant="contained" disabled={isMoving} onClick={() => chosen && move(chosen._id)}>
          {holder ? 'Reassign' : 'Assign'}
        </Button>
      </DialogActions>
    </Dialog>
  );
}
