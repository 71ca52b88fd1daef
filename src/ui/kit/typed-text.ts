import { useCallback, useRef, useState } from 'react';

type TextField = HTMLInputElement | HTMLTextAreaElement;

/** What is typed to find something isn't missed, and nobody keeps a password for somebody else to see. */
const isKept = ({ type, role }: HTMLInputElement) => type !== 'password' && type !== 'search' && role !== 'combobox';

const isTextField = (target: EventTarget | null): target is TextField =>
  target instanceof HTMLTextAreaElement || (target instanceof HTMLInputElement && isKept(target));

/** What is being sent isn't lost. */
const isOpen = (field: TextField, before: string): boolean =>
  field.isConnected && field.value !== before && field.form?.getAttribute('aria-busy') !== 'true';

/** Whether the text fields within an element hold what somebody has typed. `area` is the element's `ref`. */
export function useTypedText() {
  /** What the fields held before. */
  const before = useRef(new Map<TextField, string>());
  const [isTyped, setTyped] = useState(false);
  const hasTyped = useCallback(() => [...before.current].some(([field, text]) => isOpen(field, text)), []);
  const area = useCallback(
    (element: HTMLElement | null) => {
      if (!element) return;
      const keep = ({ target }: Event) => {
        if (isTextField(target) && !before.current.has(target)) before.current.set(target, target.value);
      };
      const look = () => setTyped(hasTyped());
      element.addEventListener('beforeinput', keep);
      // On the document, so that the field itself hears of it first: drawn before that, it would have its old text again.
      document.addEventListener('input', look);
      return () => {
        element.removeEventListener('beforeinput', keep);
        document.removeEventListener('input', look);
      };
    },
    [hasTyped],
  );
  return { area, isTyped, hasTyped };
}
