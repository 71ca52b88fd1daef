import { observer } from 'mobx-react-lite';
import { type FormEvent, type ReactNode, useEffect } from 'react';
import { isLinkBroken } from './broken-link';
import './busy-form.css';
import { useOnce } from './kit/once';
import { closeNotice, notify, takeBack } from './notice';

interface BusyFormInputs {
  children: ReactNode;
  className?: string;
  /** By which a button outside of the form names it. */
  id?: string;
  onSubmit: () => unknown;
}

/** A form that is sent once, however often its button is tapped. The button keeps the focus while the server answers. */
export function BusyForm({ children, className, id, onSubmit }: BusyFormInputs) {
  const [send, isBusy] = useOnce(() => {
    // What was said of the last try no longer counts.
    closeNotice();
    return onSubmit();
  });
  const submit = (event: FormEvent) => {
    event.preventDefault();
    void send();
  };
  return (
    <form id={id} className={className} onSubmit={submit} aria-busy={isBusy} noValidate>
      {children}
      {isBusy && <WaitingForLink />}
    </form>
  );
}

const sentLater = 'This is sent as soon as there is a connection. Please keep this page open.';

/** Tells why a form that was sent isn't through. */
const WaitingForLink = observer(function WaitingForLink() {
  const isBroken = isLinkBroken();
  useEffect(() => {
    if (!isBroken) return;
    notify(sentLater, { duration: null });
    return () => takeBack(sentLater);
  }, [isBroken]);
  return null;
});
