import type { FormEvent, ReactNode, Ref } from 'react';
import './busy-form.css';
import { untilThrough } from './held';
import { useOnce } from './kit/once';
import { closeNotice } from './notice';

interface BusyFormInputs {
  children: ReactNode;
  className?: string;
  /** By which a button outside of the form names it. */
  id?: string;
  ref?: Ref<HTMLFormElement>;
  onSubmit: () => unknown;
}

/** A form that is sent once, however often its button is tapped. The button keeps the focus while the server answers. */
export function BusyForm({ children, className, id, ref, onSubmit }: BusyFormInputs) {
  const [send, isBusy] = useOnce(() => {
    // What was said of the last try no longer counts.
    closeNotice();
    return untilThrough(onSubmit());
  });
  const submit = (event: FormEvent) => {
    event.preventDefault();
    void send();
  };
  return (
    <form ref={ref} id={id} className={className} onSubmit={submit} aria-busy={isBusy} noValidate>
      {children}
    </form>
  );
}
