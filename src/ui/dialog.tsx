import Button from '@mui/material/Button';
import MuiDialog, { type DialogProps } from '@mui/material/Dialog';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogContentText from '@mui/material/DialogContentText';
import DialogTitle from '@mui/material/DialogTitle';
import { type ReactNode, useEffect, useId, useState } from 'react';
import { pageHistory } from '../platform/page-history.client';
import { useLayer } from './kit/layer';
import { useTypedText } from './kit/typed-text';

interface DialogInputs extends Omit<DialogProps, 'onClose' | 'ref'> {
  close: () => void;
  /** A tap beside it closes it too. */
  closesOutside?: boolean;
}

/**
 * Lies over the screen until its buttons, the Escape key or a step back close it. The last two ask first where text has been
 * typed.
 */
export function Dialog({ open, close, closesOutside = false, ...dialog }: DialogInputs) {
  const { area, hasTyped } = useTypedText();
  const [asked, ask] = useState<{ leave: () => void }>();
  const leave = () => (hasTyped() ? ask({ leave: close }) : close());
  const discard = (way: () => void) =>
    ask({
      leave: () => {
        close();
        way();
      },
    });
  useLayer(open, leave, { isThere: hasTyped, discard });
  return (
    <>
      <MuiDialog
        ref={area}
        open={open}
        onClose={(_, reason) => (closesOutside || reason === 'escapeKeyDown') && leave()}
        // What is tapped or sent in the dialog is not meant for the row or the form that it belongs to.
        onClick={(event) => event.stopPropagation()}
        onSubmit={(event) => event.stopPropagation()}
        {...dialog}
      />
      {open && asked && <DiscardDialog close={() => ask(undefined)} discard={asked.leave} />}
    </>
  );
}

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
export const ConfirmDialog = ({ verb, close, confirm, ...question }: ConfirmInputs) => (
  <ChoiceDialog
    {...question}
    choices={[verb]}
    cancel={close}
    choose={() => {
      close();
      confirm();
    }}
  />
);

interface ChoiceInputs {
  title: string;
  /** What the buttons say, besides "Cancel". The last one goes on with what was begun. */
  choices: readonly string[];
  open: boolean;
  cancel: () => void;
  choose: (place: number) => void;
  children: ReactNode;
}

export function ChoiceDialog({ title, choices, open, cancel, choose, children }: ChoiceInputs) {
  const body = useId();
  return (
    <Dialog open={open} role="alertdialog" aria-describedby={body} close={cancel}>
      <DialogTitle>{title}</DialogTitle>
      <DialogContent>
        <DialogContentText id={body} component="div" sx={{ overflowWrap: 'anywhere' }}>
          {children}
        </DialogContentText>
      </DialogContent>
      <DialogActions sx={{ flexWrap: 'wrap', rowGap: 1 }}>
        <Button onClick={cancel}>Cancel</Button>
        {choices.map((choice, place) => (
          <Button
            key={choice}
            {...(place === choices.length - 1 && { variant: 'contained', color: 'error' })}
            onClick={() => choose(place)}
          >
            {choice}
          </Button>
        ))}
      </DialogActions>
    </Dialog>
  );
}

const DiscardDialog = ({ close, discard }: { close: () => void; discard: () => void }) => (
  <ConfirmDialog open title="Discard what you typed?" verb="Discard" close={close} confirm={discard}>
    It has not been saved.
  </ConfirmDialog>
);

/** Around fields that are part of a screen: whoever leaves what was typed in them by a step back is asked first. */
export function TypedArea({ children }: { children: ReactNode }) {
  const { area, isTyped, hasTyped } = useTypedText();
  const [asked, ask] = useState<{ leave: () => void }>();
  useEffect(() => {
    if (!isTyped) return undefined;
    return pageHistory.lay({
      close: (leave) => (hasTyped() ? ask({ leave }) : leave()),
      typed: { isThere: hasTyped, discard: (leave) => ask({ leave }) },
    });
  }, [isTyped, hasTyped]);
  return (
    <div ref={area} style={{ display: 'contents' }}>
      {children}
      {asked && <DiscardDialog close={() => ask(undefined)} discard={asked.leave} />}
    </div>
  );
}
