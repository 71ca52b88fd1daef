/*
 * Offers reports, exports and deletion of one session behind a menu button. Each action runs
 * through busily, which tells the owner of the menu when work begins and ends. Deletion asks for
 * confirmation first, and the owner hears of it only once it has succeeded.
 */
import DeleteIcon from '@mui/icons-material/Delete';
import Divider from '@mui/material/Divider';
import ListItemIcon from '@mui/material/ListItemIcon';
import MenuItem from '@mui/material/MenuItem';
import { useState } from 'react';
import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import { ConfirmDeleteDialog } from '../../../ui/confirm-delete';
import { MenuButton } from '../../../ui/overflow-menu';
import { deletion, exportActions, perform, reportActions } from '../session-actions';

interface MenuInputs {
  session: TeamSessionDoc;
  /** The calendar takes no input while an action runs. */
  setBusy: (busy: boolean) => void;
  onDeleted: () => void;
}

/** What can be done with the selected session. */
export function SessionMenu({ session, setBusy, onDeleted }: MenuInputs) {
  const [asksToDelete, setAsksToDelete] = useState(false);

  // The work has already begun when it gets here, since its promise is the argument. Its answer is
  // passed on because remove depends on it.
  const busily = async (work: Promise<boolean>): Promise<boolean> => {
    setBusy(true);
    try {
      return await work;
    } finally {
      // Runs also when the work throws; otherwise the calendar would go on refusing input.
      setBusy(false);
    }
  };
  // After a deletion that didn't succeed the question is put again, so the coach can retry or
  // cancel.
  const remove = async () => {
    const isGone = await busily(perform(deletion, session));
    if (isGone) onDeleted();
    else setAsksToDelete(true);
  };
  return (
    <>
      <MenuButton>
        {[...reportActions, ...exportActions].map((action) => (
          <MenuItem key={action.text} onClick={() => busily(perform(action, session))}>
            {action.text}
          </MenuItem>
        ))}
        <Divider />
        <MenuItem sx={{ color: 'var(--red-deep)' }} onClick={() => setAsksToDelete(true)}>
          <ListItemIcon>
            <DeleteIcon sx={{ color: 'var(--red-deep)' }} />
          </ListItemIcon>
          Delete
        </MenuItem>
      </MenuButton>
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
