import { type SimulatedDevice, sending } from '../../platform/bluetooth/simulated-phone';
import { firstGarment, laterGarment, type ModuleKind, polledModule } from './module-profile';
import { scaleProfile } from './scale-profile';
import { transmitterProfile } from './transmitter-profile';

/** Whatever else a simulated phone may find beside transmitters. */

/** Somebody stands on it: it begins with a notification that says no weight yet. */
export function simulatedScale(kilos: number | (() => number), name = `${scaleProfile.name}-ISSE-US`): SimulatedDevice {
  const weigh = typeof kilos === 'number' ? () => kilos : kilos;
  const { service, characteristic } = scaleProfile.weight;
  let told = 0;
  const next = () => {
    const bytes = new Uint8Array(told++ === 0 ? 14 : 20);
    if (bytes.length > 14) new DataView(bytes.buffer).setUint16(13, Math.round(100 * weigh()));
    return bytes;
  };
  return { id: `id-of-${name}`, name, services: { [service]: { [characteristic]: { notify: sending(400, next) } } } };
}

/** For the chest. */
export function simulatedStrap(name: string, beats = () => 70 + Math.round(20 * Math.random())): SimulatedDevice {
  const { service, characteristic } = transmitterProfile.heartRate;
  const notify = sending(1000, () => Uint8Array.of(0, beats()));
  return { id: `id-of-${name}`, name, services: { [service]: { [characteristic]: { notify } } } };
}

/** An older module of a garment, of both generations at once. Each notification has a count for its last word. */
export function simulatedModule(name: string, kind: ModuleKind): SimulatedDevice {
  const services: Record<string, SimulatedDevice['services'][string]> = {};
  for (const { service, characteristic } of [...firstGarment[kind], ...laterGarment[kind]]) {
    services[service] = { ...services[service], [characteristic]: { notify: sending(50, countingWords()) } };
  }
  return { id: `id-of-${name}`, name, services };
}

/** An older module that says something only when it is read. */
export function simulatedPolledModule(name: string): SimulatedDevice {
  const { a, b } = polledModule;
  const held = { [a.characteristic]: { read: countingWords() }, [b.characteristic]: { read: countingWords() } };
  return { id: `id-of-${name}`, name, services: { [a.service]: held } };
}

function countingWords(): () => Uint8Array {
  let count = 0;
  return () => new Uint8Array(Uint16Array.of(100, 200, 300, 400, 500, 600, 700, 800, 900, ++count).buffer);
}
