import DeleteIcon from '@mui/icons-material/Delete';
import MoreVertIcon from '@mui/icons-material/MoreVert';
import Divider from '@mui/material/Divider';
import IconButton from '@mui/material/IconButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import Menu from '@mui/material/Menu';
import MenuItem from '@mui/material/MenuItem';
import { useState } from 'react';
import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import { ConfirmDeleteDialog } from '../../../ui/confirm-delete';
import { deletion, exportActions, perform, reportActions, type SessionAction } from '../session-actions';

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

  const busily = async (work: Promise<boolean>): Promise<boolean> => {
    setBusy(true);
    try {
      return await work;
    } finally {
      setBusy(false);
    }
  };
  const choose = (action: SessionAction) => {
    setAnchor(null);
    return busily(perform(action, session));
  };
  const remove = async () => {
    const isGone = await busily(perform(deletion, session));
    if (isGone) onDeleted();
    else setAsksToDelete(true);
  };
  return (
    <>
      <IconButton aria-label="More" aria-haspopup="menu" onClick={({ currentTarget }) => setAnchor(currentTarget)}>
        <MoreVertIcon />
      </IconButton>
      <Menu anchorEl={anchor} open={anchor !== null} onClose={() => setAnchor(null)}>
        {[...reportActions, ...exportActions].map((action) => (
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
