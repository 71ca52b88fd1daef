/**
 * The reader of the older sensor modules, which a phone polls over Bluetooth. Nothing here has Bluetooth yet, so that it
 * finds no modules.
 */
export interface ScannedModule {
  _id: string;
  name: string;
  address: string;
}

export interface ModuleReader {
  /** Of the module that is read. */
  address: string | undefined;
  /** Looks for modules; the answered function gives those that were found, and is observable. */
  listAvailableModules: () => () => readonly ScannedModule[];
  getDevice: (asked: { deviceId: string }) => ScannedModule | undefined;
  connectToModule: (asked: { address: string }) => Promise<unknown>;
  verifyServices: () => void;
  /** Reads both characteristics each `interval` milliseconds and has the server keep them. */
  startReadData: (asked: { interval?: number }) => void;
  stopReadData: () => void;
  /** The words of the latest reading of each. Observable. */
  sensorDataA: () => readonly number[];
  sensorDataB: () => readonly number[];
}

export const brovikModule: ModuleReader = {
  address: undefined,
  listAvailableModules: () => () => [],
  getDevice: () => undefined,
  connectToModule: async () => {
    throw new Error('This device has no Bluetooth');
  },
  verifyServices: () => {},
  startReadData: () => {},
  stopReadData: () => {},
  sensorDataA: () => [],
  sensorDataB: () => [],
};
