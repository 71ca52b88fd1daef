/*
 * Sends made-up live readings to a running program over its websocket, turn after turn, until the
 * caller's signal stops it or the program answers with an error. All values are worked out from
 * the number of the turn, so the course of a run is the same each time except for its timestamps.
 * Each batch waits for the answer to the one before, and a status goes out at the start and at
 * regular turns after that.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { WireClient } from './wire';

interface Passing {
  /** Of the program, such as http://localhost:3000. */
  url: string;
  /** The `GATEWAY_KEY` of the program. */
  key: string;
  /**
   * Each of these gets a runner of its own, one second ahead of the one before.
   */
  transmitterIds: readonly string[];
  gatewayName?: string;
  until?: AbortSignal;
}

/** Readings a second. */
const rate = 12;

/** Plays a gateway beside the field: it passes on how the wearers' muscles, hearts and older modules do while they run. */
export async function passOn({ url, key, transmitterIds, gatewayName = 'Simulation', until }: Passing): Promise<void> {
  const gateway = await WireClient.connect(`${url.replace(/^http/, 'ws').replace(/\/$/, '')}/websocket`);
  for (let turn = 0; !until?.aborted; turn++) {
    const seconds = turn / rate;
    // Every 360 turns, beginning with the first. The readings don't wait for its answer.
    if (turn % (30 * rate) === 0) {
      void gateway.call('updateGateway', { gatewayName, key, gatewayObj: statusAfter(seconds, transmitterIds) });
    }
    const readings = transmitterIds.flatMap((transmitterId, index) => readingsOf(transmitterId, seconds + index, turn));
    const { error } = await gateway.call('sendLiveReadings', { gatewayName, key, readings });
    if (error) throw new Error(error.reason);
    // Nobody reads the messages here, and over a long run they would pile up.
    gateway.messages.length = 0;
    // The pause comes on top of the time the answer took, so 12 turns last somewhat more than a
    // second.
    await pause(1000 / rate);
  }
  gateway.socket.close();
}

/** A runner's leg works in each stride, and a muscle at the back when those at the front rest. */
function readingsOf(transmitterId: string, seconds: number, turn: number) {
  // Swings between 0.2 and 1, once in about 57 seconds.
  const effort = 0.6 + 0.4 * Math.sin(seconds / 9);
  // There are 1.3 strides a second, and a phase of 0.5 is half a stride later. The floor of 0.05
  // keeps the base positive, as a negative one to the power of 1.5 would be NaN. At full effort
  // 190 thus goes from 190 down to 2.
  const work = (strongest: number, phase: number) =>
    Math.round(strongest * effort * Math.max(0.05, Math.sin(2 * Math.PI * (1.3 * seconds + phase))) ** 1.5);
  const muscles = {
    ...{ quad_left: work(190, 0), quad_right: work(150, 0.5) },
    ...{ ham_left: work(120, 0.5), ham_right: work(130, 0) },
    ...{ glute_left: work(90, 0.3), glute_right: work(95, 0.8) },
    ...{ quad_frequency_left: 80 + work(40, 0), quad_frequency_right: 80 + work(40, 0.5) },
    ...{ hamstring_frequency_left: 70 + work(40, 0.5), hamstring_frequency_right: 70 + work(40, 0) },
    ...{ glute_frequency_left: 60 + work(30, 0.3), glute_frequency_right: 60 + work(30, 0.8) },
  };
  const { quad_left, quad_right, ham_left, ham_right, glute_left, glute_right } = muscles;
  const heading = seconds / 4;
  // Thousandths in 16 bits, with negative ones as two's complement: -1 becomes -1000 and is sent
  // as 64536.
  const angle = [Math.sin(heading), 0, Math.cos(heading)].map((part) => Math.round(1000 * part) & 0xffff);
  const speed = Math.round(9 + 5 * Math.sin(seconds / 5));
  const bpm = Math.round(130 + 30 * Math.sin(seconds / 20));
  const module = (char: string, ...sensorData: number[]) => ({
    transmitterId,
    module: { char, sensorData, moduleTime: new Date(), deviceName: transmitterId },
  });
  // The same muscle values go out in several forms, so all of them tell of the same moment. The
  // last one joins only every 84 turns, with a value from 14 to 18.
  return [
    { transmitterId, muscles, heart: { c: [bpm, bpm + 1], hr1: bpm, hr2: 460, hr3: 0, hr4: 0, hr5: 0, hr6: 0 } },
    module('00000303000200040000000000000000', quad_left, quad_right, ham_left, ham_right, glute_left, glute_right),
    module('00000303000200030000000000000000', 100 * quad_left, 100 * quad_right),
    module('00000303000200010000000000000000', 0, 0, 0, speed),
    module('00000303000200020000000000000000', ...angle),
    module('11111111111111111111111111111111', quad_left, quad_right, ham_left, ham_right, glute_left, glute_right),
    module('2a37', bpm, Math.round(60_000 / bpm)),
    ...(turn % (7 * rate) === 0 ? [module('22222222222222222222222222222222', 14 + (turn % 5))] : []),
  ];
}

/** What a gateway tells of itself. */
const statusAfter = (seconds: number, transmitterIds: readonly string[]) => ({
  info: { org: 'Harbor City', location: 'Main pitch', receiver: 'North', details: 'Simulated' },
  server: { cpu: 12, memoryMB: 410, disk: { freeMB: 20_480 } },
  nodeUptimeSecs: Math.round(seconds),
  nodeVersion: process.version,
  gatewayVersion: '1.0.0',
  transmitterIds,
  ipAddress: '192.168.1.20',
  httpForwardAddress: '10.0.0.5,127.0.0.1',
  gatewaysHost: 'localhost',
  ddpLiveHost: 'localhost',
  apiUrl: '',
  hasAWS: false,
  isConnected: true,
});
