import {
  simulatedModule,
  simulatedPolledModule,
  simulatedScale,
  simulatedStrap,
} from '../src/model/readers/simulated-devices';
import { SimulatedTransmitter } from '../src/model/readers/simulated-transmitter';
import { SimulatedPhone } from '../src/platform/bluetooth/simulated-phone';

/** What is around the phone. */
export interface Around {
  /** By their ids. */
  transmitters?: readonly string[];
  straps?: readonly string[];
  /** Older modules of garments, by name. */
  tops?: readonly string[];
  bottoms?: readonly string[];
  polled?: readonly string[];
  /** Kilograms of whoever stands on the scale. */
  scale?: number;
}

declare global {
  /** For a test that wants to lose a link, or to bring a device. */
  var simulatedPhone: SimulatedPhone;
}

/** Runs in the page before the client does: it takes this for the phone app. */
export function enterPhoneApp(around: Around): void {
  const { transmitters = [], straps = [], tops = [], bottoms = [], polled = [], scale } = around;
  globalThis.simulatedPhone = new SimulatedPhone([
    ...transmitters.map((name, index) => new SimulatedTransmitter(name, index + 1)),
    ...straps.map((name) => simulatedStrap(name)),
    ...tops.map((name) => simulatedModule(name, 'top')),
    ...bottoms.map((name) => simulatedModule(name, 'bottom')),
    ...polled.map(simulatedPolledModule),
    ...(scale === undefined ? [] : [simulatedScale(scale)]),
  ]);
  const ignored = () => {};
  globalThis.nativeShell = {
    isPhoneApp: true,
    registerPush: ignored,
    setBadge: ignored,
    onReady: ignored,
    onResume: ignored,
    onDeepLink: ignored,
    setBackgroundNotice: ignored,
    bluetooth: globalThis.simulatedPhone,
  };
}
