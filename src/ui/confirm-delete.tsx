/*
 * Puts a question between a tap on a bin and the deletion. The icon component owns whether the
 * question is open and passes its state setter down, while the dialog component holds no state and
 * can also be driven by another owner. On confirmation ConfirmDialog closes first and then calls
 * onConfirmDelete, so the owner's state is already told to close when the deletion starts.
 */
import DeleteIcon from '@mui/icons-material/Delete';
import IconButton from '@mui/material/IconButton';
import { type CSSProperties, type ReactNode, useState } from 'react';
import { ConfirmDialog } from './dialog';

interface ConfirmDeleteDialogInputs {
  /** What is to be deleted, such as "Player". */
  dialogTitle: string | undefined;
  showConfirmDelete: boolean;
  dialogBodyText: ReactNode;
  onConfirmDelete: () => void;
  /**
   * Called with false alone, on cancelling as well as on confirming; opening is up to the owner.
   */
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
  /**
   * Names the thing both in the question and in the button's label for screen readers.
   */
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
          // The bin may lie inside a row or a link that reacts to clicks itself. Without these two
          // calls, asking could also open that row or follow that link.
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
