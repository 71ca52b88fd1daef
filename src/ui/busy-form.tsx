import { type FormEvent, type ReactNode, useRef, useState } from 'react';
import './busy-form.css';
import { closeNotice } from './notice';

interface BusyFormInputs {
  children: ReactNode;
  className?: string;
  /** By which a button outside of the form names it. */
  id?: string;
  onSubmit: () => unknown;
}

/** A form that is sent once, however often its button is tapped. The button keeps the focus while the server answers. */
export function BusyForm({ children, className, id, onSubmit }: BusyFormInputs) {
  const [busy, setBusy] = useState(false);
  // A second tap can come before the first one is drawn.
  const isSent = useRef(false);
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (isSent.current) return;
    isSent.current = true;
    setBusy(true);
    // What was said of the last try no longer counts.
    closeNotice();
    try {
      await onSubmit();
    } finally {
      isSent.current = false;
      setBusy(false);
    }
  };
  return (
    <form id={id} className={className} onSubmit={submit} aria-busy={busy} noValidate>
      {children}
    </form>
  );
}
