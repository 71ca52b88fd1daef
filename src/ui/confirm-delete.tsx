import DeleteIcon from '@mui/icons-material/Delete';
import Button from '@mui/material/Button';
import Dialog from '@mui/material/Dialog';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogContentText from '@mui/material/DialogContentText';
import DialogTitle from '@mui/material/DialogTitle';
import IconButton from '@mui/material/IconButton';
import { type CSSProperties, type ReactNode, useId, useState } from 'react';

interface ConfirmDeleteDialogInputs {
  /** What is to be deleted, such as "Player". */
  dialogTitle: string | undefined;
  showConfirmDelete: boolean;
  dialogBodyText: ReactNode;
  onConfirmDelete: () => void;
  updateConfirmDialog: (open: boolean) => void;
}

/** For dialogs that a tap beside them must not close; the Escape key may. */
export const onEscape = (cancel: () => void) => (_: unknown, reason: string) => {
  if (reason === 'escapeKeyDown') cancel();
};

/** Asks before something is deleted. */
export function ConfirmDeleteDialog({
  dialogTitle,
  showConfirmDelete,
  dialogBodyText,
  onConfirmDelete,
  updateConfirmDialog,
}: ConfirmDeleteDialogInputs) {
  const body = useId();
  const cancel = () => updateConfirmDialog(false);
  const remove = () => {
    cancel();
    onConfirmDelete();
  };
  return (
    // What is tapped in the dialog is not meant for the row that it belongs to.
    <Dialog
      open={showConfirmDelete}
      role="alertdialog"
      aria-describedby={body}
      onClose={onEscape(cancel)}
      onClick={(event) => event.stopPropagation()}
    >
      <DialogTitle>Delete {dialogTitle}?</DialogTitle>
      <DialogContent>
        <DialogContentText id={body} component="div" sx={{ overflowWrap: 'anywhere' }}>
          {dialogBodyText}
        </DialogContentText>
      </DialogContent>
      <DialogActions>
        <Button onClick={cancel}>Cancel</Button>
        <Button variant="contained" color="error" onClick={remove}>
          Delete
        </Button>
      </DialogActions>
    </Dialog>
  );
}

interface DeleteIconInputs {
  title?: string;
  message?: ReactNode;
  onConfirmDelete?: () => void;
  deleteIconColor?: string | undefined;
  outerStyle?: CSSProperties;
}

/** A bin that asks before it deletes. */
export function DeleteIconWithConfirm({
  title,
  message,
  onConfirmDelete = () => {},
  deleteIconColor = 'var(--soft)',
  outerStyle,
}: DeleteIconInputs) {
  const [open, setOpen] = useState(false);
  return (
    <div style={outerStyle}>
      <IconButton
        aria-label={`Delete ${title ?? ''}`.trim()}
        sx={{ color: deleteIconColor }}
        onClick={(event) => {
          event.stopPropagation();
          event.preventDefault();
          setOpen(true);
        }}
      >
        <DeleteIcon />
      </IconButton>
      <ConfirmDeleteDialog
        dialogTitle={title}
        showConfirmDelete={open}
        dialogBodyText={message}
        onConfirmDelete={onConfirmDelete}
        updateConfirmDialog={setOpen}
      />
    </div>
  );
}
