/*
 * Runs shellOf with fake plug-ins: Bluetooth goes to a SimulatedPhone, files to a map, and the
 * others are spies or fixed answers. setUp gives a test a fresh shell, the plug-ins to look into,
 * and `tell`, which plays an event of the native side to the listener that the shell has added.
 * Time is faked, so whatever waits for a timer stands still until the test moves the clock. That
 * is why several tests start a call, advance the time, and await the result only afterwards.
 */
import type { BleClient } from '@capacitor-community/bluetooth-le';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { simulatedScale } from '../src/model/readers/simulated-devices';
import { SimulatedTransmitter } from '../src/model/readers/simulated-transmitter';
import { transmitterProfile } from '../src/model/readers/transmitter-profile';
import type { BluetoothError } from '../src/platform/bluetooth/bluetooth';
import { SimulatedPhone } from '../src/platform/bluetooth/simulated-phone';
import { type Plugins, shellOf } from './shell';

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  // Pending timers go before the real clock returns, so that nothing a test has left waiting
  // reaches the next one.
  vi.clearAllTimers();
  vi.useRealTimers();
});

/**
 * Copies the bytes first, so that the view covers a buffer of its own from offset 0, even if the
 * given array is a part of a larger buffer.
 */
const viewOf = (bytes: Uint8Array) => new DataView(Uint8Array.from(bytes).buffer);

/** The plug-in for Bluetooth as it behaves on a phone with these devices around it. */
function bluetoothOf(around: SimulatedPhone) {
  // Does nothing until a scan has begun, so stopping without one is harmless.
  let endScan = () => {};
  // The simulated phone returns a function that stops a notification, but the plug-in is asked to
  // stop by device, service and characteristic. The map leads from these three to the function.
  const unheard = new Map<string, () => Promise<void>>();
  // Turns the phone's callbacks into the plug-in's promise: it resolves on connecting, and rejects
  // if the phone reports an error. A loss without an error goes to the `lost` callback instead.
  const linked = (id: string, lost?: (id: string) => void) =>
    new Promise<void>((resolve, reject) => {
      const failed = ({ message = '' }: Partial<BluetoothError> = {}) =>
        reject(new Error(`Connection failed: ${message}`));
      around.connect(id, { connected: resolve, lost: (error) => (error ? failed(error) : lost?.(id)) });
    });
  const client: Partial<typeof BleClient> = {
    disableQueue: () => {},
    // Also while it is off.
    initialize: async () => {},
    isEnabled: async () => !around.isOff,
    startEnabledNotifications: vi.fn(async () => {}),
    // The device carries an outdated name and the advertisement the present one, so that a test
    // can see which of them the shell goes by.
    requestLEScan: async (_, hear) => {
      endScan = await around.scan(({ id, name }) =>
        hear({ device: { deviceId: id, name: 'older name' }, localName: name }),
      );
    },
    stopLEScan: async () => endScan(),
    getDevices: vi.fn(async () => []),
    // Only the first of the services asked for is looked up.
    getConnectedDevices: async ([service = '']) =>
      (await around.connectedDevices(service)).map(({ id }) => ({ deviceId: id, name: 'older name' })),
    connect: linked,
    disconnect: (id) => around.disconnect(id),
    getServices: async () => [],
    requestConnectionPriority: (id) => around.prioritize(id),
    read: async (id, service, characteristic) => viewOf(await around.read(id, { service, characteristic })),
    // Takes the whole buffer behind the view, so the view has to span all of it.
    write: (id, service, characteristic, value) =>
      around.write(id, { service, characteristic }, new Uint8Array(value.buffer)),
    startNotifications: async (id, service, characteristic, hear) => {
      const stop = await around.notify(id, { service, characteristic }, (bytes) => hear(viewOf(bytes)));
      unheard.set(`${id} ${service} ${characteristic}`, stop);
    },
    stopNotifications: async (id, service, characteristic) => unheard.get(`${id} ${service} ${characteristic}`)?.(),
  };
  return client as typeof BleClient;
}

/** What the native side says by itself, and what it was asked to do. */
function setUp(around = new SimulatedPhone(), platform = 'android') {
  // The app and push plug-ins share this map. It holds one listener for each event name, so a
  // second one for the same name replaces the first.
  const told = new Map<string, (event: unknown) => void>();
  const listen = async (name: string, hear: (event: unknown) => void) => void told.set(name, hear);
  // Texts by their full path, folder included; readdir gives back just the part after the last
  // slash.
  const kept = new Map<string, string>();
  const plugins = {
    platform,
    bluetooth: bluetoothOf(around),
    app: {
      addListener: listen,
      getLaunchUrl: async () => ({ url: 'wearbrovik:///player/surveys' }),
      minimizeApp: vi.fn(async () => {}),
    },
    badge: { set: vi.fn(async () => {}) },
    push: {
      addListener: listen,
      requestPermissions: async () => ({ receive: 'granted' }),
      register: vi.fn(async () => {}),
      createChannel: async () => {},
      removeAllDeliveredNotifications: vi.fn(async () => {}),
    },
    service: { startForegroundService: vi.fn(async () => {}), stopForegroundService: vi.fn(async () => {}) },
    opener: { open: vi.fn(async () => {}) },
    files: {
      mkdir: async () => {},
      readdir: async () => ({
        files: [...kept.keys()].map((path) => ({ type: 'file', name: path.split('/').at(-1) })),
      }),
      writeFile: async ({ path, data }: { path: string; data: string }) => void kept.set(path, data),
      readFile: async ({ path }: { path: string }) => ({ data: kept.get(path) }),
      getUri: async ({ path }: { path: string }) => ({ uri: `file:///private/${path}` }),
      deleteFile: async ({ path }: { path: string }) => void kept.delete(path),
      rename: async ({ from, to }: { from: string; to: string }) => {
        kept.set(to, kept.get(from) ?? '');
        kept.delete(from);
      },
    },
  };
  // The fakes have only the methods that these tests need, hence the cast by way of unknown.
  const shell = shellOf(plugins as unknown as Plugins, 'https://monitor.example.org');
  return { shell, plugins, tell: (name: string, event: unknown = {}) => told.get(name)?.(event) };
}

test('the app tells a notification that started it from a later one, and knows the phone’s push service', async () => {
  const { shell, tell } = setUp(undefined, 'ios');
  const heard = vi.fn();
  const hear =
    (name: string) =>
    (...told: unknown[]) =>
      heard(name, ...told);
  shell.registerPush({
    token: hear('token'),
    message: hear('message'),
    startedFrom: hear('started'),
    failed: hear('failed'),
  });
  // The shell adds its push listeners one after another, awaiting each. Advancing by 0 ms lets
  // these promises finish; before that, an event could find no listener.
  await vi.advanceTimersByTimeAsync(0);
  const payload = { action: 'loadSurvey' };
  tell('registration', { value: 'abc' });
  tell('pushNotificationActionPerformed', { notification: { data: payload } });
  // The shell takes a tapped notification for the one that started the app during its first 3000
  // ms. The first tap comes at 0 ms and goes to startedFrom, the second at 60,000 ms and goes to
  // message.
  await vi.advanceTimersByTimeAsync(60_000);
  tell('pushNotificationActionPerformed', { notification: { data: payload } });
  tell('pushNotificationReceived', { data: payload });
  expect(heard.mock.calls).toEqual([
    ['token', 'abc', 'APN'],
    ['started', { payload, foreground: false }],
    ['message', { payload, foreground: false }],
    ['message', { payload, foreground: true }],
  ]);
});

test('opening the app, or coming back to it, clears its notifications from an Android phone', () => {
  const { shell, plugins, tell } = setUp();
  const ignored = () => {};
  shell.registerPush({ token: ignored, message: ignored, startedFrom: ignored, failed: ignored });
  // No time has to pass here: registerPush clears the notifications and adds its resume listener
  // before it returns.
  expect(plugins.push.removeAllDeliveredNotifications).toHaveBeenCalledTimes(1);
  tell('resume');
  expect(plugins.push.removeAllDeliveredNotifications).toHaveBeenCalledTimes(2);
});

test('the back button of an Android phone goes back in the app, and leaves it on the first screen', () => {
  const back = vi.fn();
  // The shell goes back by window.history, so this is all the window it needs.
  vi.stubGlobal('window', { history: { back } });
  const { plugins, tell } = setUp();
  tell('backButton', { canGoBack: true });
  // The pair counts the calls of back and minimizeApp so far: [1, 0] after going back, then [1, 1]
  // once the app has been left.
  expect([back, plugins.app.minimizeApp].map((done) => done.mock.calls.length)).toEqual([1, 0]);
  tell('backButton', { canGoBack: false });
  expect([back, plugins.app.minimizeApp].map((done) => done.mock.calls.length)).toEqual([1, 1]);
  vi.unstubAllGlobals();
});

test('the app keeps files, opens them in other apps, and follows the link that has opened it', async () => {
  const { shell, plugins } = setUp();
  await shell.files?.write('one.csv', 'a,b');
  await shell.files?.rename('one.csv', 'two.csv');
  await shell.files?.view('two.csv', 'text/csv');
  expect([await shell.files?.names(), await shell.files?.read('two.csv')]).toEqual([['two.csv'], 'a,b']);
  expect(plugins.opener.open).toHaveBeenCalledWith({
    filePath: 'file:///private/assessments/two.csv',
    contentType: 'text/csv',
  });
  const opened = vi.fn();
  shell.onDeepLink(opened);
  // The launch address comes from a promise, so the handler hears of it only after the pending
  // promises have run.
  await vi.advanceTimersByTimeAsync(0);
  expect(opened).toHaveBeenCalledWith('wearbrovik:///player/surveys');
});

test('Bluetooth of the phone reads, writes and hears devices, links again after a loss, and shows its notice meanwhile', async () => {
  const transmitter = new SimulatedTransmitter('Brovik-1');
  const around = new SimulatedPhone([transmitter, simulatedScale(73)]);
  const { shell, plugins } = setUp(around);
  const { bluetooth } = shell;
  if (!bluetooth) throw new Error('The shell has no Bluetooth');
  // Has to come before the link: without a notice the shell returns early when the number of links
  // changes, and starts no service.
  shell.setBackgroundNotice({ title: 'Collecting', text: 'data' });

  const found = vi.fn();
  const endScan = await bluetooth.scan(({ name }) => found(name));
  await vi.advanceTimersByTimeAsync(1000);
  endScan();
  // A device may be heard more than once during the scan, so the names are compared as sets.
  expect(new Set(found.mock.calls.flat())).toEqual(new Set(['Brovik-1', 'YUNMAI-ISSE-US']));

  const told: string[] = [];
  const reports = { connected: () => told.push('connected'), lost: () => told.push('lost') };
  // With `again` the link is to be made anew after a loss, without another call of connect.
  bluetooth.connect(transmitter.id, reports, { again: true });
  await vi.advanceTimersByTimeAsync(500);
  expect(plugins.service.startForegroundService).toHaveBeenCalledWith(expect.objectContaining({ title: 'Collecting' }));
  around.lose(transmitter.id);
  await vi.advanceTimersByTimeAsync(2000);
  expect(told).toEqual(['connected', 'lost', 'connected']);

  // Awaiting these at once would hang, since the simulated answers need time and only the test
  // moves the clock.
  const asked = Promise.all([
    bluetooth.read(transmitter.id, transmitterProfile.battery),
    bluetooth.write(transmitter.id, transmitterProfile.control, Uint8Array.of(5)),
    bluetooth.prioritize(transmitter.id),
  ]);
  await vi.advanceTimersByTimeAsync(100);
  expect((await asked)[0]).toEqual(Uint8Array.of(80));
  const beats = vi.fn();
  const listening = bluetooth.notify(transmitter.id, transmitterProfile.heartRate, beats);
  // Two beats arrive in these 2100 ms. After stopping, 3000 ms more leave the count at two, which
  // shows that the notifications have ended.
  await vi.advanceTimersByTimeAsync(2100);
  const stop = await listening;
  expect(beats).toHaveBeenCalledTimes(2);
  const stopping = stop();
  await vi.advanceTimersByTimeAsync(3000);
  await stopping;
  expect(beats).toHaveBeenCalledTimes(2);

  await bluetooth.close(transmitter.id);
  // A link that was closed on purpose is neither reported as lost nor made again, so the three
  // earlier reports remain the only ones.
  await vi.advanceTimersByTimeAsync(5000);
  expect(told).toHaveLength(3);
  expect(plugins.service.stopForegroundService).toHaveBeenCalled();
  // Closing also makes the shell forget the device, so asking for it fails as for one that was
  // never connected.
  await expect(bluetooth.isConnected(transmitter.id)).rejects.toMatchObject({ name: 'neverConnected' });
});

test('an iPhone whose Bluetooth is switched off loses its links without a word, and has them again when it is on', async () => {
  const transmitter = new SimulatedTransmitter('Brovik-1');
  const { shell, plugins } = setUp(new SimulatedPhone([transmitter]), 'ios');
  const { bluetooth } = shell;
  const told: string[] = [];
  const reports = { connected: () => told.push('connected'), lost: () => told.push('lost') };
  bluetooth?.connect(transmitter.id, reports, { again: true });
  await vi.advanceTimersByTimeAsync(500);
  // Picks the callback that the shell gave to the plug-in, out of the first recorded call. The
  // empty default keeps the destructuring from throwing if there was none.
  const [[tell] = []] = vi.mocked(plugins.bluetooth.startEnabledNotifications).mock.calls;
  // Set before the callback is called, so that the shell finds Bluetooth off whether it listens or
  // asks.
  const isEnabled = vi.spyOn(plugins.bluetooth, 'isEnabled').mockResolvedValue(false);
  tell?.(false);
  await expect(bluetooth?.initialize()).rejects.toMatchObject({ name: 'initialize' });
  await vi.advanceTimersByTimeAsync(5000);
  // splice empties the list while handing it over, so the last check sees only what came after
  // switching on. Failed attempts to link again may report a loss repeatedly, so the others are
  // compared as a set.
  const [first, ...others] = told.splice(0);
  expect([first, new Set(others)]).toEqual(['connected', new Set(['lost'])]);
  isEnabled.mockResolvedValue(true);
  await vi.advanceTimersByTimeAsync(2000);
  expect(told).toEqual(['connected']);
});

test('a renamed device goes by the name that it has told, though an iPhone remembers the old one', async () => {
  const transmitter = new SimulatedTransmitter('Brovik-1');
  const { bluetooth } = setUp(new SimulatedPhone([transmitter]), 'ios').shell;
  // The scan has to come first: the advertisement is where the shell learns the present name. The
  // plug-in's list of connected devices still says "older name".
  const endScan = await bluetooth?.scan(() => {});
  await vi.advanceTimersByTimeAsync(1000);
  endScan?.();
  bluetooth?.connect(transmitter.id, { connected: () => {} });
  await vi.advanceTimersByTimeAsync(500);
  expect(await bluetooth?.connectedDevices('180D')).toMatchObject([{ name: 'Brovik-1' }]);
});

test('a phone that has no link left is told from a device that is out of range', async () => {
  const transmitters = Array.from({ length: 8 }, (_, index) => new SimulatedTransmitter(`Brovik-${index}`));
  const around = new SimulatedPhone(transmitters);
  const { bluetooth } = setUp(around).shell;
  const failures: unknown[] = [];
  for (const { id } of transmitters)
    bluetooth?.connect(id, { connected: () => {}, lost: (error) => failures.push(error?.name) });
  await vi.advanceTimersByTimeAsync(1000);
  // Eight devices are asked for and one fails as busy, so seven links fit on this phone.
  expect(failures.splice(0)).toEqual(['busy']);
  // Frees one of the seven links, so the next failure can't be blamed on a full phone.
  await bluetooth?.close('id-of-Brovik-0');
  around.takeAway('id-of-Brovik-7');
  // From here each attempt to connect ends at once with a timeout. With a link free, the shell has
  // to report it as "failed" and not as "busy".
  vi.spyOn(around, 'connect').mockImplementation((_, { lost }) =>
    lost?.(new Error('Connection timeout.') as BluetoothError),
  );
  bluetooth?.connect('id-of-Brovik-7', { connected: () => {}, lost: (error) => failures.push(error?.name) });
  await vi.advanceTimersByTimeAsync(1000);
  expect(failures).toEqual(['failed']);
});

test('a device that answers too late loses its link, so that no answer is taken for another', async () => {
  const transmitter = new SimulatedTransmitter('Brovik-1');
  const { shell, plugins } = setUp(new SimulatedPhone([transmitter]));
  const lost = vi.fn();
  shell.bluetooth?.connect(transmitter.id, { connected: () => {}, lost });
  await vi.advanceTimersByTimeAsync(500);
  // Only the next read times out; later ones would reach the simulated phone again.
  vi.spyOn(plugins.bluetooth, 'read').mockRejectedValueOnce(new Error('Read timeout.'));
  await expect(shell.bluetooth?.read(transmitter.id, transmitterProfile.data)).rejects.toMatchObject({
    name: 'isDisconnected',
  });
  // The failed read has cost the device its link, and the caller of connect hears of that exactly
  // once.
  expect(lost).toHaveBeenCalledOnce();
});
