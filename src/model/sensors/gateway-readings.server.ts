/*
 * Takes batches of live readings from gateways and hands them straight to live feeds, storing none
 * of them itself. The schemas settle the shape of a batch, the gateway's key decides whether it
 * may come in, and pass then looks up who wears each transmitter. Muscles, heartbeats and module
 * values go to separate feeds, and one reading may serve several of them.
 */
import { z } from 'zod';
import { date, id, number, optional, text } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { type Sender, wearerOf } from '../packets/wearers.server';
import { hasGatewayKey } from './gateway-key.server';
import { heartFeed, muscleFeed, readingFeed } from './live-feeds.server';

/** What gateways pass on as sensors say it, beside the packets: muscles, heartbeats, and readings of the older modules. */

const numbers = <const Names extends readonly string[]>(names: Names) =>
  z.object(Object.fromEntries(names.map((name) => [name, number])) as Record<Names[number], typeof number>);

const words = z.array(number).max(1000);

const muscles = numbers([
  ...(['quad_right', 'quad_left', 'ham_right', 'ham_left', 'glute_right', 'glute_left'] as const),
  ...(['quad_frequency_right', 'quad_frequency_left', 'hamstring_frequency_right'] as const),
  ...(['hamstring_frequency_left', 'glute_frequency_right', 'glute_frequency_left'] as const),
]);

const heart = numbers(['hr1', 'hr2', 'hr3', 'hr4', 'hr5', 'hr6']).extend({ c: words });

const module = z.object({
  char: text,
  sensorData: words.optional(),
  service: text.optional(),
  moduleTime: date.optional(),
  deviceId: text.optional(),
  deviceName: text.optional(),
  packetCounter: number.optional(),
});

const reading = z.object({
  transmitterId: id,
  muscles: optional(muscles),
  heart: optional(heart),
  module: optional(module),
});

interface Passed extends Sender {
  readings: readonly z.output<typeof reading>[];
}

async function pass({ readings, ...sender }: Passed): Promise<void> {
  const worn = { playerId: undefined, reportTime: new Date() };
  // One after another, so the feeds get the readings in the order of the batch; a lookup that
  // fails ends the loop after the earlier ones have gone out.
  for (const { transmitterId, muscles, heart, module } of readings) {
    const about = { transmitterId, playerId: await wearerOf({ ...worn, transmitterId }, sender) };
    if (muscles) muscleFeed.send({ data: muscles }, about);
    // Heartbeats go out without transmitter or player, so subscribers can't be picked by either.
    if (heart) heartFeed.send({ data: heart });
    if (module) readingFeed.send({ data: { data: module } }, about);
  }
}

export const gatewayReadingMethods = methods({
  sendLiveReadings: {
    args: { gatewayName: id, key: optional(text), readings: z.array(reading).max(1000) },
    may: hasGatewayKey,
    run: pass,
  },
});
