import DeleteIcon from '@mui/icons-material/Delete';
import MoreVertIcon from '@mui/icons-material/MoreVert';
import Divider from '@mui/material/Divider';
import IconButton from '@mui/material/IconButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import Menu from '@mui/material/Menu';
import MenuItem from '@mui/material/MenuItem';
import { useState } from 'react';
import { router } from '../../../frame/navigation';
import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import { reasonOf } from '../../../platform/failure';
import { ConfirmDeleteDialog } from '../../../ui/confirm-delete';
import { closeNotice, notify } from '../../../ui/notice';
import { TeamSessionActions } from '../team-session-actions';

interface Action {
  text: string;
  /** What is said while it runs. It stays until the action has ended. */
  progress: string;
  run: (teamSessionDoc: TeamSessionDoc) => Promise<unknown>;
}

/** Longer than any export. */
const untilDone = { duration: 3_600_000 };

const actions: readonly Action[] = [
  {
    text: 'View Report',
    progress: 'Generating Report...',
    run: async (teamSessionDoc) => {
      const { reportUrl } = await TeamSessionActions.viewReport({ teamSessionDoc });
      closeNotice();
      router.go(reportUrl);
    },
  },
  {
    text: 'Email Report',
    progress: 'Preparing Report...',
    run: async (teamSessionDoc) => {
      const { message } = await TeamSessionActions.emailReport({ teamSessionDoc });
      notify(message, { duration: 2000 });
    },
  },
  {
    text: 'Export Summary',
    progress: 'Preparing Export...',
    run: (teamSessionDoc) => TeamSessionActions.exportSummaryCSV({ teamSessionDoc }).then(closeNotice),
  },
  {
    text: 'Export Summary w/ Tags',
    progress: 'Preparing Export...',
    run: (teamSessionDoc) => TeamSessionActions.exportSummaryCSV({ teamSessionDoc, withTags: true }).then(closeNotice),
  },
  {
    text: 'Export',
    progress: 'Preparing Export...',
    run: (teamSessionDoc) =>
      TeamSessionActions.exportCSV({
        teamSessionDoc,
        onProgress: ({ currentPacketIndex, totalPackets }) =>
          notify(`Exporting - ${currentPacketIndex} / ${totalPackets}`, untilDone),
      }).then(closeNotice),
  },
];

interface MenuInputs {
  session: TeamSessionDoc;
  /** The calendar takes no input while an action runs. */
  setBusy: (busy: boolean) => void;
  onDeleted: () => void;
}

/** What can be done with the selected session. */
export function SessionMenu({ session, setBusy, onDeleted }: MenuInputs) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [asksToDelete, setAsksToDelete] = useState(false);

  const perform = async (work: () => Promise<unknown>, failure: string): Promise<boolean> => {
    setBusy(true);
    try {
      await work();
      return true;
    } catch (error) {
      console.error(error);
      notify(reasonOf(error, failure));
      return false;
    } finally {
      setBusy(false);
    }
  };
  const choose = ({ text, progress, run }: Action) => {
    setAnchor(null);
    notify(progress, untilDone);
    return perform(() => run(session), `"${text}" didn't work. Please try again.`);
  };
  const remove = async () => {
    const isGone = await perform(
      () => TeamSessionActions.deleteTeamSession({ teamSessionDoc: session }),
      'The session could not be deleted. Please try again.',
    );
    if (isGone) onDeleted();
    else setAsksToDelete(true);
  };
  return (
    <>
      <IconButton aria-label="More" aria-haspopup="menu" onClick={({ currentTarget }) => setAnchor(currentTarget)}>
        <MoreVertIcon />
      </IconButton>
      <Menu anchorEl={anchor} open={anchor !== null} onClose={() => setAnchor(null)}>
        {actions.map((action) => (
          <MenuItem key={action.text} onClick={() => choose(action)}>
            {action.text}
          </MenuItem>
        ))}
        <Divider />
        <MenuItem
          sx={{ color: 'var(--red-deep)' }}
          onClick={() => {
            setAnchor(null);
            setAsksToDelete(true);
          }}
        >
          <ListItemIcon>
            <DeleteIcon sx={{ color: 'var(--red-deep)' }} />
          </ListItemIcon>
          Delete
        </MenuItem>
      </Menu>
      <ConfirmDeleteDialog
        dialogTitle="Session"
        showConfirmDelete={asksToDelete}
        dialogBodyText="Are you sure you want to delete this session?"
        onConfirmDelete={remove}
        updateConfirmDialog={setAsksToDelete}
      />
    </>
  );
}
