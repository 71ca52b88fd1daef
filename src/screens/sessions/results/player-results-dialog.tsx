/*
 * Puts the PlayerSessionData screen into a dialog that closes by its button or by a click outside,
 * and passes the player and the session on as the screen's inputs.
 */
import CloseIcon from '@mui/icons-material/Close';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import IconButton from '@mui/material/IconButton';
import { Region } from '../../../frame/region';
import { Screen } from '../../../frame/screens';
import { Dialog } from '../../../ui/dialog';
import './player-results-dialog.css';

/**
 * The two ids go on to the screen together, while the title stays with the dialog. An id added
 * here would reach the screen as an input too.
 */
export interface ShownPlayer {
  teamSessionId: string;
  playerId: string;
  /** Such as "Carter, Ben". */
  title: string;
}

/** One player's results of a session, over the screen on which the player was tapped. */
export const PlayerResultsDialog = ({ title, close, ...of }: ShownPlayer & { close: () => void }) => (
  <Dialog open closesOutside close={close} fullWidth maxWidth={false} className="player-results">
    <DialogTitle>
      {title}
      <IconButton aria-label="Close" onClick={close}>
        <CloseIcon />
      </IconButton>
    </DialogTitle>
    <DialogContent>
      <Region>
        <Screen name="PlayerSessionData" inputs={of} />
      </Region>
    </DialogContent>
  </Dialog>
);
