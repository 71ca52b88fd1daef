/*
 * Checks the stores behind the live charts without drawing anything: the window that keeps the
 * newest points, the follower of a growing list, and the step from a transmitter's packet to a
 * point on its line.
 */
import { expect, test } from 'vitest';
import { TeamUnits } from '../../../model/biometrics/team-units';
import { ListFollower, SampleWindow } from './sample-window';
import { type PacketFigure, TransmitterLines } from './transmitter-lines';

test('a live chart keeps the newest points in the order of their times', () => {
  // Room for three, so the fourth point pushes out the one with the earliest time, though it
  // wasn't the first one given.
  const window = new SampleWindow(3, [
    { at: 20, value: 2 },
    { at: 10, value: 1 },
  ]);
  window.add(40, 4);
  window.add(30, 3);
  expect(window.points.map(({ value }) => value)).toEqual([2, 3, 4]);
});

test('a live chart takes each entry of a growing list once', () => {
  const follower = new ListFollower<number>();
  const list = Array.from({ length: 5 }, (_, index) => index);
  follower.follow(list, 3);
  expect(follower.entries).toEqual([2, 3, 4]);
  list.push(5, 6);
  // The last argument is where reading ends: the entry at index 6 stays out, though there is room
  // for ten.
  follower.follow(list, 10, 6);
  expect(follower.entries).toEqual([2, 3, 4, 5]);
  follower.clear();
  // After clearing, entries already taken may come again, here the last two.
  follower.follow(list, 2);
  expect(follower.entries).toEqual([5, 6]);
});

const now = Date.now();
const speed: PacketFigure = { playerDataKey: 'speed.cadence.avgSpeed' };
/**
 * 31 seconds old, which is too old by its own stamp but not by the clock here.
 */
const packet = { transmitterId: 'a', dateStamp: now - 31_000, speed: { cadence: { avgSpeed: 250 } } };

test.each([
  ['as sent', { ...packet, dateStamp: now }, speed, [250]],
  ['in the units of the team', { ...packet, dateStamp: now }, { ...speed, metricType: 'speedCMS', roundTo: 1 }, [5.6]],
  ['without the figure', { transmitterId: 'a', dateStamp: now }, speed, [0]],
  ['from long ago', packet, speed, undefined],
  ['from long ago, by the clock here', packet, { ...speed, useClientTime: true }, [250]],
] as const)('the point of a packet in a live chart: %s', (_, sent, figure, values) => {
  const units = new TeamUnits();
  units.setTeamMetrics({ distance: 'miles', speed: 'mph' });
  const transmitters = new TransmitterLines(units);
  transmitters.add(sent, figure, now);
  expect(transmitters.lines[0]?.window.points.map(({ value }) => value)).toEqual(values);
});
