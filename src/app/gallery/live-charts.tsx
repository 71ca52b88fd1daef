/*
 * Feeds the live charts from the clock, without any sensors. Loading the module installs the
 * readings, lifts the pause and starts a timer that runs for as long as the page is open. Some
 * charts get a function to ask for the current value, while the timer pushes samples into one
 * shared array and packets to the functions in another. Removable and Listeners show whether a
 * chart that is taken away also leaves that second array.
 */
import { useEffect, useState } from 'react';
import { liveFlags, liveSource } from '../../ui/charts/live/live-source';
import { PlayerAccelerationGraph, PlayerHeartGraph, PlayerSpeedGraph } from '../../ui/charts/live/reading-graphs';
import { DebugGraph, DualEMGGraph } from '../../ui/charts/live/rolling-graphs';
import { type PacketReceiver, SessionGraph, SessionGraphMultiLine } from '../../ui/charts/live/session-graphs';
import { type MuscleSample, SixChannelEMGGraph } from '../../ui/charts/live/six-channel-emg-graph';
import { chance, wave } from './figures';
import type { Examples } from './gallery';

/** Something that moves like what sensors send. */
const moving = (pace: number, from: number, to: number) => () => {
  // Only the clock decides the value, so two functions made with the same arguments agree at any
  // moment.
  const now = Date.now() / 1000;
  // The two waves add at most 0.4 + 0.1 to either side of 0.5, so the share stays within 0 to 1
  // and the result between from and to.
  return from + (to - from) * (0.5 + 0.4 * Math.sin(now * pace) + 0.1 * Math.sin(7 * now * pace));
};

// Set while the module loads, and so before any chart in the examples below renders.
liveSource.readings = {
  getAcceleration: moving(1.3, 0, 4),
  getSpeed: moving(0.7, 0, 15),
  getHeartRateTenAverage: moving(0.2, 90, 170),
};
liveFlags.pauseDataFeed = false;

const muscles: MuscleSample[] = [];
/**
 * Each channel adds its own offset to the time, or all of them would rise and fall together as the
 * same number scaled.
 */
const sample = (ts: number): MuscleSample => ({
  ts,
  quad_left: 90 * chance(ts),
  quad_right: 70 * chance(ts + 1),
  ham_left: 60 * chance(ts + 2),
  ham_right: 80 * chance(ts + 3),
  glute_left: 50 * chance(ts + 4),
  glute_right: 50 * chance(ts + 5),
  quad_frequency_left: 90 * chance(ts + 6),
  quad_frequency_right: 90 * chance(ts + 7),
  hamstring_frequency_left: 90 * chance(ts + 8),
  hamstring_frequency_right: 90 * chance(ts + 9),
  glute_frequency_left: 90 * chance(ts + 10),
  glute_frequency_right: 90 * chance(ts + 11),
});
/**
 * The same array is handed to the chart as cb, read by the timer and counted by Listeners. It must
 * be changed in place: a new array would leave the others holding the old one.
 */
const receivers: PacketReceiver[] = [];

setInterval(() => {
  muscles.push(sample(Date.now()));
  // Every receiver gets four packets a tick, one for each transmitter, and has to tell them apart
  // by transmitterId.
  for (const [index, transmitterId] of ['TX-104', 'TX-117', 'TX-122', 'TX-131'].entries()) {
    // A new function each time still gives a smooth curve, because it holds no state. The paces
    // run from 0.3 to 0.6, so the four lines drift apart. The chart finds the figure by the path
    // "speed.avgSpeed", which has to match this shape.
    const packet = { transmitterId, dateStamp: Date.now(), speed: { avgSpeed: moving(0.3 + index / 10, 0, 7)() } };
    for (const receive of receivers) receive(packet);
  }
}, 250);

/**
 * One point a minute, oldest first: index 0 lies 45 minutes back and index 44 one minute back,
 * where the live values take over.
 */
const minutes = wave(45, 60, 150).map((y, index) => ({ x: Date.now() - (45 - index) * 60_000, y }));

/** A chart that has gone listens no longer. */
function Removable() {
  const [isShown, show] = useState(true);
  return (
    <>
      <button type="button" onClick={() => show(!isShown)}>
        {isShown ? 'Remove' : 'Show'}
      </button>
      {isShown && <SessionGraphMultiLine playerDataKey="speed.avgSpeed" cb={receivers} roundTo={2} />}
      <Listeners />
    </>
  );
}

function Listeners() {
  const [count, setCount] = useState(0);
  // React doesn't notice when an array changes in place, so the count is polled. Clearing the
  // timer on unmount stops it from outliving the component.
  useEffect(() => {
    const timer = setInterval(() => setCount(receivers.length), 250);
    return () => clearInterval(timer);
  }, []);
  return <p>Listeners: {count}</p>;
}

export const examples: Examples = {
  Acceleration: <PlayerAccelerationGraph />,
  Speed: <PlayerSpeedGraph />,
  'Heart rate': <PlayerHeartGraph />,
  'Anything that a function answers': <DebugGraph chartId="debug" graphData={moving(1, 0, 100)} />,
  'Both sides of a muscle': (
    <DualEMGGraph chartId="dual" graphData={moving(1.2, 0, 100)} rightEMGData={moving(1.5, 0, 100)} />
  ),
  'A running session': (
    <SessionGraph
      chartId="session"
      enableAutoSize
      previousData={() => minutes}
      graphData={moving(0.1, 100, 150)}
      graphUpdateInterval={5000}
    />
  ),
  'Speed by transmitter': <Removable />,
  'Six channels': <SixChannelEMGGraph chartId="muscles" emgDataArray={muscles} chartUpdateMS={250} />,
};
