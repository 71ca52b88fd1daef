import StopIcon from '@mui/icons-material/Stop';
import Button, { type ButtonProps } from '@mui/material/Button';
import { useState } from 'react';
import { ConfirmDialog } from '../../../ui/dialog';

interface StopInputs extends Pick<ButtonProps, 'color'> {
  iconColor?: 'error';
  stop: () => void;
}

/** Ends a session. It ends for all who look at it, so a question comes first. */
export function StopSessionButton({ iconColor, stop, ...button }: StopInputs) {
  const [asks, setAsks] = useState(false);
  return (
    <>
      <Button {...button} startIcon={<StopIcon color={iconColor} />} onClick={() => setAsks(true)}>
        Stop
      </Button>
      <ConfirmDialog title="Stop this session?" verb="Stop" open={asks} close={() => setAsks(false)} confirm={stop}>
        It ends now, for all coaches and players.
      </ConfirmDialog>
    </>
  );
}
