import Button, { type ButtonProps } from '@mui/material/Button';
import { useRef } from 'react';

/** A button outside of a form that has the server do something, once however often it is tapped. */
export function BusyButton({ run, ...button }: Omit<ButtonProps, 'onClick'> & { run: () => unknown }) {
  const busy = useRef(false);
  const tap = async () => {
    if (busy.current) return;
    busy.current = true;
    try {
      await run();
    } finally {
      busy.current = false;
    }
  };
  return <Button {...button} onClick={tap} />;
}
