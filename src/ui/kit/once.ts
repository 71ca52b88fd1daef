import { useRef, useState } from 'react';

/** Runs work once at a time, however often it is asked for, and tells whether it runs now. */
export function useOnce<Given extends unknown[]>(
  work: (...given: Given) => unknown,
): [run: (...given: Given) => Promise<void>, isBusy: boolean] {
  const [isBusy, setBusy] = useState(false);
  // A second tap can come before the first one is drawn.
  const isRunning = useRef(false);
  const run = async (...given: Given) => {
    if (isRunning.current) return;
    isRunning.current = true;
    setBusy(true);
    try {
      await work(...given);
    } finally {
      isRunning.current = false;
      setBusy(false);
    }
  };
  return [run, isBusy];
}
