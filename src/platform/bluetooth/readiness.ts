import { after } from '../after';
import type { Bluetooth } from './bluetooth';

/** What people read then. */
export const bluetoothOff = 'Bluetooth is off or not allowed.';

/** Milliseconds. */
const lookEvery = 2000;

/** Tells whether the phone can use its Bluetooth, now and with each change, until the returned function is called. */
export function followReadiness(bluetooth: Bluetooth, tell: (isReady: boolean) => void): () => void {
  let isOver = false;
  void (async () => {
    let known: boolean | undefined;
    while (!isOver) {
      const isReady = await bluetooth.initialize().then(
        () => true,
        () => false,
      );
      if (!isOver && isReady !== known) tell(isReady);
      known = isReady;
      await after(lookEvery);
    }
  })();
  return () => {
    isOver = true;
  };
}
