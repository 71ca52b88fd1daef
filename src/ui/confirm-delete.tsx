import DeleteIcon from '@mui/icons-material/Delete';
import Button from '@mui/material/Button';
import Dialog from '@mui/material/Dialog';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogContentText from '@mui/material/DialogContentText';
import DialogTitle from '@mui/material/DialogTitle';
import IconButton from '@mui/material/IconButton';
import { type CSSProperties, type ReactNode, useId, useState } from 'react';

/** For dialogs that a tap beside them must not close; the Escape key may. */
export const onEscape = (cancel: () => void) => (_: unknown, reason: string) => {
  if (reason === 'escapeKeyDown') cancel();
};

interface ConfirmInputs {
  title: string;
  /** What the button says that does it. */
  verb: string;
  open: boolean;
  close: () => void;
  confirm: () => void;
  children: ReactNode;
}

/** Asks before something that can't be taken back. */
export function ConfirmDialog({ title, verb, open, close, confirm, children }: ConfirmInputs) {
  const body = useId();
  return (
    // What is tapped in the dialog is not meant for the row that it belongs to.
    <Dialog
      open={open}
      role="alertdialog"
      aria-describedby={body}
      onClose={onEscape(close)}
      onClick={(event) => event.stopPropagation()}
    >
      <DialogTitle>{title}</DialogTitle>
      <DialogContent>
        <DialogContentText id={body} component="div" sx={{ overflowWrap: 'anywhere' }}>
          {children}
        </DialogContentText>
      </DialogContent>
      <DialogActions>
        <Button onClick={close}>Cancel</Button>
        <Button
          variant="contained"
          color="error"
          onClick={() => {
            close();
            confirm();
          }}
        >
          {verb}
        </Button>
      </DialogActions>
    </Dialog>
  );
}

interface ConfirmDeleteDialogInputs {
  /** What is to be deleted, such as "Player". */
  dialogTitle: string | undefined;
  showConfirmDelete: boolean;
  dialogBodyText: ReactNode;
  onConfirmDelete: () => void;
  updateConfirmDialog: (open: boolean) => void;
}

export const ConfirmDeleteDialog = (inputs: ConfirmDeleteDialogInputs) => (
  <ConfirmDialog
    title={`Delete ${inputs.dialogTitle}?`}
    verb="Delete"
    open={inputs.showConfirmDelete}
    close={() => inputs.updateConfirmDialog(false)}
    confirm={inputs.onConfirmDelete}
  >
    {inputs.dialogBodyText}
  </ConfirmDialog>
);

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
