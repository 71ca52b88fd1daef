import { type FormEvent, type ReactNode, useState } from 'react';
import './busy-form.css';
import { untilThrough } from './held';
import { Tried } from './kit/checked-field';
import { useOnce } from './kit/once';
import { closeNotice } from './notice';

interface BusyFormInputs {
  children: ReactNode;
  className?: string;
  /** By which a button outside of the form names it. */
  id?: string;
  onSubmit: () => unknown;
}

/**
 * A form that is sent once, however often its button is tapped, and only when none of its `CheckedField`s has a fault. The button
 * keeps the focus while the server answers.
 */
export function BusyForm({ children, className, id, onSubmit }: BusyFormInputs) {
  const [send, isBusy] = useOnce(() => {
    // What was said of the last try no longer counts.
    closeNotice();
    return untilThrough(onSubmit());
  });
  const [isTried, setTried] = useState(false);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    const faulty = event.currentTarget.querySelector<HTMLElement>('[data-fault] :is(input, textarea):enabled');
    setTried(faulty !== null);
    if (faulty) faulty.focus();
    else void send();
  };
  return (
    <form id={id} className={className} onSubmit={submit} aria-busy={isBusy} noValidate>
      <Tried value={isTried}>{children}</Tried>
    </form>
  );
}
