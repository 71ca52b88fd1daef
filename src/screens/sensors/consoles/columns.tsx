/*
 * Turns a live packet into the cells of a table. A figure goes through the conversion for its kind
 * and then through `exact`, so the rounding comes last. `movement` builds its columns for
 * whichever set of units it is given, while the other sets of columns are fixed. The consoles
 * spread these sets into one object, whose order of keys is the order of the columns.
 */
import type { ReactNode } from 'react';
import { milesPerMetre } from '../../../model/packets/packet';
import type { LivePacket } from '../../../model/sensors/packet-feed.client';
import { saidTime } from '../../../platform/time/said-time';
import { Lines } from '../../../ui/kit/plain-table';
import { viewerZone } from '../../../ui/zones';
import { milesPerHour } from './console-totals';

/** What the tables of the consoles say of a packet, by the heads of their columns. */
export type Columns = Readonly<Record<string, (packet: LivePacket) => ReactNode>>;

/** All the digits that were measured, without those that only the arithmetic has added. */
export const exact = (value: number): number => Number(value.toPrecision(12));

/**
 * Each conversion takes the figure as a packet holds it: speed in metres per second, distance in
 * miles, height in inches.
 */
type Units = Readonly<Record<'speed' | 'distance' | 'height' | 'load', (stored: number) => number>>;

const asStored = (value: number) => value;
/**
 * A load of 250 in the packet is shown as 2.5, the same division by 100 that `ConsoleTotals` makes
 * for its sums.
 */
export const shown: Units = { speed: milesPerHour, distance: asStored, height: asStored, load: (load) => load / 100 };
/**
 * Only the load differs from `shown`; the speed is still turned into miles per hour.
 */
export const stored: Units = { ...shown, load: asStored };
export const metres = (miles: number) => miles / milesPerMetre;
/** Centimetres per second, metres and millimetres, as the transmitter says them. */
export const metric: Units = {
  speed: (speed) => 100 * speed,
  distance: metres,
  height: (inches) => 25.4 * inches,
  load: asStored,
};

export const movement = (units: Units): Columns => {
  // A missing figure falls back to 0 and is shown as 0. The counts and accelerations below bypass
  // this and stay undefined when their group is missing.
  const said = (unit: keyof Units, value = 0) => exact(units[unit](value));
  return {
    'A Spd': ({ speed }) => said('speed', speed?.avgSpeed),
    'M Spd': ({ speed }) => said('speed', speed?.maxSpeed),
    'Tot Dist': ({ distance }) => said('distance', distance?.totalDistance),
    'Avg JH': ({ jumps }) => said('height', jumps?.avgJumpHeight),
    'Max JH': ({ jumps }) => said('height', jumps?.maxJumpHeight),
    '# J': ({ jumps }) => jumps?.numJumps,
    'A Acel': ({ acceleration }) => acceleration?.positiveAcceleration?.avgAcceleration,
    'M Acel': ({ acceleration }) => acceleration?.positiveAcceleration?.maxAcceleration,
    '# Acel': ({ acceleration }) => acceleration?.positiveAcceleration?.numAccelerations,
    'A Decel': ({ acceleration }) => acceleration?.deceleration?.avgDeceleration,
    'M Decel': ({ acceleration }) => acceleration?.deceleration?.maxDeceleration,
    '# Decel': ({ acceleration }) => acceleration?.deceleration?.numDecelerations,
    PL: ({ load }) => said('load', load?.traditionalPlayerLoad),
  };
};

/**
 * Without a `dateStamp` no time is formatted, and the missing value itself becomes the third line.
 */
export const source: Columns = {
  'T / GW': ({ transmitterId, gatewayName, dateStamp }) => (
    <Lines of={[transmitterId, gatewayName, dateStamp && saidTime(dateStamp, 'MM/DD/YYYY hh:mm:ss', viewerZone())]} />
  ),
};

export const session: Columns = {
  'T SID': ({ timeSource, sessionId }) => <Lines of={[timeSource, sessionId]} />,
};

/**
 * A missing group and a missing reading within it both give 0, so a cell can't tell "not measured"
 * from a measured 0.
 */
export const body: Columns = {
  HR: ({ heart }) => heart?.bpm ?? 0,
  'Left Quad': ({ muscle }) => muscle?.leftQuad ?? 0,
  'Right Quad': ({ muscle }) => muscle?.rightQuad ?? 0,
  'Left Hamstring': ({ muscle }) => muscle?.leftHamstring ?? 0,
  'Right Hamstring': ({ muscle }) => muscle?.rightHamstring ?? 0,
  'Left Glute': ({ muscle }) => muscle?.leftGlute ?? 0,
  'Right Glute': ({ muscle }) => muscle?.rightGlute ?? 0,
};
