import {
  simulatedModule,
  simulatedPolledModule,
  simulatedScale,
  simulatedStrap,
} from '../src/model/readers/simulated-devices';
import { SimulatedTransmitter } from '../src/model/readers/simulated-transmitter';
import { SimulatedPhone } from '../src/platform/bluetooth/simulated-phone';
import type { PhoneFiles } from '../src/platform/phone-shell';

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
  /** What the phone has shown. */
  var viewedFiles: string[];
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
  globalThis.viewedFiles = [];
  globalThis.nativeShell = {
    isPhoneApp: true,
    registerPush: ignored,
    setBadge: ignored,
    onReady: ignored,
    onResume: ignored,
    onDeepLink: ignored,
    setBackgroundNotice: ignored,
    bluetooth: globalThis.simulatedPhone,
    files: simulatedFiles(),
  };
}

/** They outlive a page, as a phone's do. */
function simulatedFiles(): PhoneFiles {
  const prefix = 'file ';
  const read = (name: string) => {
    const text = localStorage.getItem(prefix + name);
    if (text === null) throw new Error(`There is no file ${name}`);
    return text;
  };
  return {
    names: async () =>
      Object.keys(localStorage).flatMap((key) => (key.startsWith(prefix) ? key.slice(prefix.length) : [])),
    read: async (name) => read(name),
    write: async (name, text) => localStorage.setItem(prefix + name, text),
    rename: async (name, newName) => {
      localStorage.setItem(prefix + newName, read(name));
      localStorage.removeItem(prefix + name);
    },
    remove: async (name) => localStorage.removeItem(prefix + name),
    view: async (name) => {
      read(name);
      globalThis.viewedFiles.push(name);
    },
  };
}
