/*
 * Drives the phone's Bluetooth for a garment's sensor modules, from the scan to the readings. A
 * scan fills `BluetoothDeviceCache`; `connectToDeviceNotifications` then clears the old link,
 * connects, discovers services and subscribes, and the reports go through `sendDataToServer` to
 * `gatewayStream`. `connectedDevices` follows the links as `link` hears of them, and `streams`
 * holds what ends each subscription. Fixed waits keep the steps apart, and `traced` logs an
 * outcome without changing it.
 */
import { after } from '../../platform/after';
import type { Bluetooth, BluetoothDevice, BluetoothService, Characteristic } from '../../platform/bluetooth/bluetooth';
import { isFault } from '../../platform/bluetooth/links';
import { noBluetooth } from '../../platform/bluetooth/none';
import { phoneShell } from '../../platform/phone-shell';
import type { Selector } from '../../platform/store/documents';
import { logserver } from '../messages/support.client';
import { wordsOf } from '../packets/transmitter-bytes';
import { gatewayStream } from '../sensors/gateway-stream.client';
import { firstGarment, garmentService, type ModuleKind, readingOf } from './module-profile';
import { BluetoothDeviceCache, type ScannedModule } from './scanned-modules.client';

interface At {
  address: string;
}

/** What is known of a link. */
interface LinkStatus extends At {
  isConnected?: boolean;
  wasConnected?: boolean;
  neverConnected?: boolean;
}

type Place = At & Characteristic;

/** What a module said. */
interface ModuleReport extends Place {
  value: Uint8Array;
  name?: string | undefined;
}

/** Milliseconds. */
const scanFor = 5000;
/**
 * A pause, not a time limit: connecting isn't given up after it.
 */
const untilLinked = 5000;
const untilLinkedAgain = 2000;
const betweenSteps = 200;
/**
 * Has to outlast the unsubscribing, which starts one place every 200 ms. There is room for 30 of
 * them, the last starting at 5.8 seconds.
 */
const untilUnlinked = 6000;

const trace = (status: string, detail: object = {}) => logserver({ status, ...detail });

/** Writes into the server's log how a step went, and hands on its outcome. */
async function traced<T>(step: Promise<T>, done: string, failed: string): Promise<T> {
  try {
    const result = await step;
    trace(done, { result });
    return result;
  } catch (error) {
    trace(failed, { error: String(error) });
    throw error;
  }
}

/** Finds the older sensor modules, links to them, reads them, and passes on what they say by themselves. */
export class BluetoothCore {
  /**
   * Places whose subscription succeeded, kept so that disconnecting knows what to end for an
   * address.
   */
  currentBleSubscriptions: Place[] = [];
  /**
   * Replaced by a new array at each change and not altered in place, so one taken earlier stays as
   * it was.
   */
  connectedDevices: string[] = [];
  /** What was heard last of any link. */
  deviceState: Partial<LinkStatus> = {};
  /** Hears of each device of which no scan has told before. */
  onNewDevice: ((device: ScannedModule) => void) | undefined;

  /**
   * Set for as long as a scan runs, so it also tells whether one does.
   */
  private endScan: (() => void) | undefined;
  private readonly streams = new Map<string, () => Promise<void>>();

  constructor(private readonly bluetooth: Bluetooth = phoneShell.bluetooth ?? noBluetooth) {
    // A browser has nothing to get ready.
    if (bluetooth === noBluetooth) return;
    trace('new bluetoothCore');
    // A constructor can't wait. `traced` has logged a failure by the time it gets here, and the
    // empty catch keeps it from becoming an unhandled rejection.
    this.initialize()
      .then(() => trace('new bluetoothCore created'))
      .catch(() => {});
  }

  /** Asks for the permission too, where it is missing. */
  async initialize(): Promise<true> {
    trace('initialize called');
    await traced(this.bluetooth.initialize(), 'initialize result', 'initialize error');
    return true;
  }

  /**
   * Doesn't answer false: whatever the reason why `initialize` fails, the caller gets the same
   * rejection.
   */
  async hasPermission(): Promise<true> {
    try {
      await this.bluetooth.initialize();
      return true;
    } catch {
      throw new Error('hasPermission is false');
    }
  }

  requestPermission = (): Promise<void> => this.bluetooth.initialize();

  async ensurePermissions(): Promise<void> {
    // Resolves in either case. The second request isn't waited for, so the permission may still be
    // missing when this returns.
    await this.hasPermission().catch(() => void this.requestPermission().catch(() => {}));
  }

  // What is in range.

  async startScan(): Promise<void> {
    await this.stopScan();
    // The platform's `id` is the `address` by which the cache and the methods here know a device.
    const scan = () => this.bluetooth.scan(({ id, ...device }) => this.cacheResults({ ...device, address: id }));
    const end = await this.again(scan).catch((error) => {
      trace('startScan errer', { error: String(error) });
      throw error;
    });
    // Another one may have begun meanwhile.
    this.endScan?.();
    this.endScan = end;
    // The timer ends only its own scan. If one starts at 0 s and another at 3 s, the first timer
    // finds a different `endScan` at 5 s and leaves it alone, and the second scan runs until 8 s.
    setTimeout(() => this.endScan === end && this.stopScan(), scanFor);
  }

  async isScanning(): Promise<true> {
    // No scan means a rejection, not false, so callers need a catch.
    if (!this.endScan) throw new Error('No scan is running');
    return true;
  }

  async stopScan(): Promise<void> {
    this.endScan?.();
    this.endScan = undefined;
  }

  cacheResults(report: Omit<ScannedModule, '_id'>): void {
    const { address } = report;
    // Only the first report of an address counts. A scan can tell of a device many times, and the
    // later reports neither change the cache nor reach the listener.
    if (!address || BluetoothDeviceCache.get(address)) return;
    const device = { ...report, _id: address };
    // Called before the device is in the cache, so a listener must use what it is handed and not
    // look it up.
    this.onNewDevice?.(device);
    BluetoothDeviceCache.apply({ msg: 'added', collection: 'bluetoothDevices', id: address, fields: { ...device } });
  }

  /** Looks around. What the returned function gives is observable. */
  devicesInRange({ filter }: { filter: Selector<ScannedModule> }): () => ScannedModule[] {
    trace('devicesInRange was called');
    this.startScan().catch((error) => console.error(error));
    return () => BluetoothDeviceCache.find(filter);
  }

  retrieveConnected = (): Promise<readonly BluetoothDevice[]> =>
    traced(
      this.again(() => this.bluetooth.connectedDevices(garmentService)),
      'retrieveConnected result',
      'retrieveConnected error',
    );

  async disconnectPreviousModules(): Promise<void> {
    const devices = await this.retrieveConnected();
    trace('disconnectPreviousModules - retrieveConnected resolved');
    // Only the list is waited for. The disconnects run on by themselves, and one that fails
    // doesn't hold up the others.
    for (const { id } of devices) this.disconnect({ address: id }).catch(() => {});
  }

  // Links.

  connect = ({ address }: At): Promise<LinkStatus> => traced(this.link(address), 'connect result', 'connect error');

  reconnect = ({ address }: At): Promise<LinkStatus> =>
    traced(this.link(address), 'reconnect result', 'reconnect error');

  /** One that is linked to nothing is disconnected as well. */
  async disconnect({ address }: At): Promise<At> {
    // Comes off the list before the platform is asked, so it is gone from there even if the
    // disconnect fails.
    this.removeConnectedDevice(address);
    try {
      await this.bluetooth.disconnect(address);
      trace('disconnect result');
    } catch (error) {
      const isDone = isFault(error, 'isDisconnected');
      trace(isDone ? 'disconnect error - isDisconnected' : 'disconnect error', { error: String(error) });
      if (!isDone) throw error;
    }
    return { address };
  }

  /**
   * Passes on a failure of whatever kind, and leaves `connectedDevices` as it is.
   */
  async close({ address }: At): Promise<LinkStatus> {
    await traced(this.bluetooth.close(address), 'close result', 'close error');
    return this.updateDeviceState({ address, isConnected: false });
  }

  async isConnected({ address }: At): Promise<LinkStatus> {
    trace('isConnected 1');
    try {
      const isConnected = await this.bluetooth.isConnected(address);
      trace(isConnected ? 'isConnected 2' : 'isConnected 3');
      return this.updateDeviceState({ address, isConnected });
    } catch (error) {
      // That a module was never linked is an answer, not a failure. The status returned then has
      // no `isConnected`, which `ensureConnection` takes as not linked.
      if (!isFault(error, 'neverConnected')) {
        trace('isConnected 4', { error: String(error) });
        throw error;
      }
      trace('isConnected 6');
      this.updateDeviceState({ address, wasConnected: false, neverConnected: true });
      return { address };
    }
  }

  async wasConnected({ address }: At): Promise<LinkStatus> {
    trace('wasConnected called');
    // Whether the platform says yes or no doesn't matter here: that it can answer at all means
    // there has been a link. Only the `neverConnected` fault means no.
    const known = this.bluetooth.isConnected(address).then(
      () => true,
      (error) => {
        if (isFault(error, 'neverConnected')) return false;
        throw error;
      },
    );
    const wasConnected = await traced(known, 'wasConnected result', 'wasConnected error');
    return this.updateDeviceState({ address, wasConnected });
  }

  /** A link that stands is kept. One that was lost is cleared away before the next. */
  async ensureConnection({ address }: At): Promise<LinkStatus> {
    trace('ensureConnection 1');
    // Linked: the status is returned and nothing else happens. Known but down: wait 2 seconds,
    // close, connect. Never linked, or the question itself failed: connect at once.
    const status = await this.isConnected({ address }).catch(() => undefined);
    if (status?.isConnected) return status;
    const before = status && (await this.wasConnected({ address }).catch(() => undefined));
    if (before?.wasConnected) {
      trace('ensureConnection 2');
      await after(untilLinkedAgain);
      // A failed close is passed on, and then no new link is tried.
      await this.close({ address });
    }
    trace('ensureConnection 3');
    return this.connect({ address });
  }

  async resetPreviousConnections({ address }: At): Promise<At> {
    trace('resetPreviousConnections');
    // A close that fails is no reason to stop: it is logged, and the link is noted as down either
    // way.
    await traced(
      this.bluetooth.close(address),
      'resetPreviousConnections - close result',
      'resetPreviousConnections - close error',
    ).catch(() => {});
    this.updateDeviceState({ address, isConnected: false });
    return { address };
  }

  // What a device offers and says.

  discover({ address }: At): Promise<readonly BluetoothService[]> {
    trace('discover called');
    return traced(this.bluetooth.discover(address), 'discover result', 'discover error');
  }

  getDeviceServices({ address }: At): Promise<readonly BluetoothService[]> {
    trace('getDeviceServices called');
    return traced(this.bluetooth.discover(address), 'discover success', 'getDeviceServices - discover error');
  }

  /** The report as it came, its bytes, and these as words. */
  async read({ address, ...at }: Place): Promise<{ s: ModuleReport; bytes: Uint8Array; sensorData: number[] }> {
    try {
      const bytes = await this.bluetooth.read(address, at);
      return { s: { address, ...at, value: bytes }, bytes, sensorData: wordsOf(bytes) };
    } catch (error) {
      console.error(error);
      throw error;
    }
  }

  async subscribeToChar({
    notificationCallback,
    ...place
  }: Place & { notificationCallback: (report: ModuleReport) => void }): Promise<void> {
    const { address, service, characteristic } = place;
    trace('subscribeToChar called');
    // Looked up once, so the reports of this subscription carry the name known now, or none if the
    // module isn't in the cache.
    const name = BluetoothDeviceCache.get(address)?.name;
    const hear = (value: Uint8Array) => notificationCallback({ ...place, name, value });
    const listening = this.bluetooth.notify(address, { service, characteristic }, hear);
    this.streams.set(keyOf(place), await traced(listening, 'subscribeToChar success', 'subscribeToChar error'));
  }

  async unsubscribeToChar(place: Place): Promise<void> {
    const stop = this.streams.get(keyOf(place));
    // Taken out before the wait, so a second call finds nothing and ends quietly.
    this.streams.delete(keyOf(place));
    await stop?.();
  }

  // A garment's modules, which send by themselves.

  /** Ends where a step fails. */
  async connectToDeviceNotifications(address: string, kind: ModuleKind): Promise<void> {
    trace('running connectToDeviceNotifications');
    try {
      // The answers of this check and the next aren't used, and a module that was never linked
      // passes both. Another fault ends the run here, before the old link is touched.
      await this.isConnected({ address });
      trace('isConnected resolved');
      await this.wasConnected({ address });
      trace('wasConnected resolved');
      await this.resetPreviousConnections({ address });
      // Gives the phone time to let go of the old link before a new one is asked for.
      await after(untilLinked);
      await this.connect({ address });
      trace('connectToDeviceNotifications - connect resolved');
      // Has to come before the subscriptions, as a link's characteristics can be used only once
      // its services are discovered.
      await this.discover({ address });
      for (const at of firstGarment[kind]) {
        // One after the other, and noted only on success. If the second fails, the list still
        // holds the first, so `disconnectFromDeviceNotifications` can end it.
        await this.subscribeToChar({ address, ...at, notificationCallback: (report) => this.sendDataToServer(report) });
        this.currentBleSubscriptions.push({ address, ...at });
      }
    } catch (error) {
      // The error stops here, so the promise resolves even when no link came about. Whoever needs
      // to know must look at `connectedDevices` or `deviceState`.
      console.error(error);
    }
  }

  /** In steps, as the modules take no two questions at once. */
  async disconnectFromDeviceNotifications(address: string): Promise<void> {
    // The address's places leave the shared list before anything is awaited, so a second call
    // doesn't try to end the same streams again.
    const own = this.currentBleSubscriptions.filter((subscription) => subscription.address === address);
    this.currentBleSubscriptions = this.currentBleSubscriptions.filter((subscription) => !own.includes(subscription));
    for (const [index, place] of own.entries()) {
      // Starts at 0, 200, 400 ms and so on, whether or not the one before has finished.
      setTimeout(() => this.unsubscribeToChar(place).catch((error) => console.error(error)), betweenSteps * index);
    }
    await after(untilUnlinked);
    // The link goes only after the streams have had their time to stop. A failed disconnect
    // mustn't keep the close from running.
    await this.disconnect({ address }).catch(() => {});
    await this.close({ address }).catch(() => {});
  }

  async disconnectAllDevices(): Promise<void> {
    for (const [index, address] of this.connectedDevices.entries()) {
      trace('trying to disconnect');
      // Each module's ending starts 200 ms after the one before and then runs beside the others.
      setTimeout(() => void this.disconnectFromDeviceNotifications(address), betweenSteps * index);
    }
    await after(untilLinked);
    this.connectedDevices = [];
  }

  /** To the screens, which hear it as if a gateway had passed it on. */
  sendDataToServer({ address, name, value, ...at }: ModuleReport): void {
    // `at` is what is left of the report, the service and the characteristic, by which `readingOf`
    // gets to know where the bytes are from.
    gatewayStream.sendLocalData({ ...readingOf(at, value), deviceId: address, deviceName: name ?? '' });
  }

  /**
   * Merges into the shared state but returns the given status alone, as the merged one can hold
   * fields of another link: after `wasConnected` for one address and `isConnected` for a second,
   * it has both.
   */
  updateDeviceState(status: LinkStatus): LinkStatus {
    this.deviceState = { ...this.deviceState, ...status };
    return status;
  }

  addConnectedDevice(address: string): void {
    if (!this.connectedDevices.includes(address)) this.connectedDevices = [...this.connectedDevices, address];
  }

  removeConnectedDevice(address: string): void {
    this.connectedDevices = this.connectedDevices.filter((connected) => connected !== address);
  }

  /**
   * The callbacks outlive the promise. A `lost` before `connected` is a failed attempt and
   * rejects. One that comes later still updates the list and the state, but its reject has no
   * effect.
   */
  private link(address: string): Promise<LinkStatus> {
    return new Promise((resolve, reject) => {
      this.bluetooth.connect(address, {
        connected: () => {
          this.addConnectedDevice(address);
          resolve(this.updateDeviceState({ address, isConnected: true }));
        },
        lost: (error) => {
          trace('disconnected, need to reconnect');
          this.removeConnectedDevice(address);
          this.updateDeviceState({ address, isConnected: false });
          reject(error ?? new Error('The link was lost'));
        },
      });
    });
  }

  /** A phone that wasn't ready is asked once more when it is. */
  private async again<T>(ask: () => Promise<T>): Promise<T> {
    try {
      return await ask();
    } catch (error) {
      // Other faults go straight to the caller. The second try is the last, so if it or
      // `initialize` fails, the caller gets that error.
      if (!isFault(error, 'initialize')) throw error;
      trace('resolving issue');
      await this.initialize();
      return await ask();
    }
  }
}

const keyOf = ({ address, service, characteristic }: Place) => `${address} ${service} ${characteristic}`;

/**
 * Shared by those who import it. Creating it already asks the phone to get Bluetooth ready, where
 * there is any.
 */
export const bluetoothCore = new BluetoothCore();

// For looking into it from the browser's console.
Object.assign(globalThis, { bleCore: bluetoothCore });
