import Button, { type ButtonProps } from '@mui/material/Button';
import { untilThrough } from './held';
import { useOnce } from './kit/once';

/** A button outside of a form that has the server do something, once however often it is tapped. */
export function BusyButton({ run, ...button }: Omit<ButtonProps, 'onClick'> & { run: () => unknown }) {
  const [tap] = useOnce(() => untilThrough(run()));
  return <Button {...button} onClick={() => tap()} />;
}
