/*
 * Feeds raw sensor messages to one `GatewayStream` and reads the figures back through its getters.
 * Each test has a stream of its own, made under fake timers, so time passes only where a test
 * advances it, and both the spacing of messages and the silence after them are exact. Figures that
 * need many readings are reached by sending the same message hundreds of times, with the getters
 * read on both sides of the threshold.
 */
import { autorun } from 'mobx';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { GatewayStream } from './gateway-stream.client';

const chars = {
  angle: '00000303000200020000000000000000',
  position: '00000303000200010000000000000000',
  heart: '2a37',
  emg: '00000303000200030000000000000000',
  muscles: '00000303000200040000000000000000',
  jump: '22222222222222222222222222222222',
};

let stream: GatewayStream;
beforeEach(() => {
  vi.useFakeTimers();
  stream = new GatewayStream();
});
afterEach(() => vi.useRealTimers());

const say = (kind: keyof typeof chars, ...sensorData: number[]) =>
  stream.sendLocalData({ char: chars[kind], sensorData });
const times = (count: number, work: (index: number) => void) => {
  for (let index = 0; index < count; index++) work(index);
};

test('live jumps within a tenth of a second count once, and only while the stream is active', () => {
  const shown: number[] = [];
  // `autorun` runs once at the start, which gives the first 0, and then again when what it read
  // changes.
  const stop = autorun(() => shown.push(stream.getJumps()));
  // Speeds are signed 16-bit numbers: 65,535 is -1.
  say('position', 0, 0, 0, 65_535);
  say('jump', 12);
  vi.advanceTimersByTime(50);
  // At 50 ms this is too close to the first jump and isn't counted. The next, at 200 ms, is the
  // second.
  say('jump', 20);
  vi.advanceTimersByTime(150);
  say('jump', 9);
  expect([stream.getJumps(), stream.getPlayerJumpHeight(), stream.getSpeed()]).toEqual([2, 9, -1]);
  expect(stream.getMaxJumps()).toBe(9);
  vi.advanceTimersByTime(499);
  expect(stream.isActive()).toBe(true);
  vi.advanceTimersByTime(1);
  expect([stream.isActive(), stream.getJumps(), stream.getSpeed(), stream.getNumJumps()]).toEqual([false, 0, 0, 2]);
  expect(shown.filter((count, index) => count !== shown[index - 1])).toEqual([0, 1, 2, 0]);
  stop();
});

test('live figures of the heart are shown only once there are enough heartbeats', () => {
  expect([stream.getpNN50(), stream.getSSDN(), stream.getHrv()]).toEqual(['', '0.00', 'loading...']);
  times(10, () => say('heart', 120, 500));
  expect([stream.uniqueHeartBeatIntervalStorageCounter, stream.getpNN50()]).toEqual([1, '0%']);
  // Ten equal intervals in a row counted as one, so with these three there are four, and an NN50
  // of 1 is 25%.
  for (const interval of [551, 500, 550]) say('heart', 120, interval);
  expect([stream.getNN50(), stream.getpNN50()]).toEqual([1, '25%']);
  // Makes 600 readings, still too few. The 601st brings the figures: from 120 to 90 is 25%, from
  // 500 to 400 is 20%.
  times(587, () => say('heart', 120, 500));
  expect([stream.getHeartRateRecovery(), stream.getHeartRateTenAverage()]).toEqual(['loading...', 120]);
  say('heart', 90, 400);
  expect([stream.getHeartRateRecovery(), stream.getHrv()]).toEqual(['25%', '20%']);
  times(60, (index) => say('heart', 90, index % 2 ? 400 : 600));
  // The expected 100.00 is the deviation of the sixty values before, each 100 away from their mean
  // of 500. This 700 isn't in it.
  say('heart', 90, 700);
  expect(stream.getSSDN()).toBe('100.00');
  times(700, () => say('heart', 90, 400));
  expect(stream.heartRateStorage).toHaveLength(650);
});

test('live muscle readings are shown as shares, and their averages only once there are enough', () => {
  say('muscles', 19, 20, 5000, 11, 0);
  // Shares are per cent of 25,000: 20 gives 0.08 and 5000 gives 20, while 19 is shown as 0.
  expect([stream.getLeftQuad(), stream.getRightQuad(), stream.getLeftHamstring()]).toEqual([0, 0.08, 20]);
  expect([stream.emgLeftStorage, stream.emgRightStorage]).toEqual([
    [19, 5000],
    [20, 11],
  ]);
  times(598, () => say('muscles', 4600));
  expect(stream.getEmg2Average()).toBe('loading...');
  times(600, () => say('muscles', 4600));
  say('emg', 2300);
  expect([stream.getEmg2Average(), stream.getEmgEfficiency()]).toEqual(['20%', '50%']);
});

test.each([
  [0, 100, 0],
  [100, 0, 1.5 * Math.PI],
  [65_436, 0, Math.PI / 2],
  [0, 0, 0],
])('the magnetic field x %i, z %i is the heading %f', (x, z, expected) => {
  // 65,436 is -100 as a signed number. Headings run from 0 up to a full turn, so a quarter turn
  // back is 1.5 π.
  say('angle', x, 0, z);
  expect(stream.getMagneticFieldVector()).toBeCloseTo(expected);
});

test('live distance and acceleration are worked out from the speeds', () => {
  // From 0 to 10 miles an hour within five seconds, and as long at that speed.
  times(101, (index) => {
    say('position', 0, 0, 0, Math.min(10, Math.floor(index / 5)));
    if (index === 40) expect(stream.getAcceleration()).toBeCloseTo(0.89, 1);
    vi.advanceTimersByTime(100);
  });
  expect(stream.getVelocity()).toBeCloseTo(4.47);
  expect(stream.getAcceleration()).toBe(0);
  expect(stream.getDeltaLength()).toBeGreaterThan(31);
  expect(stream.getDeltaLength()).toBeLessThan(35);
  // A minute of silence adds no distance, though at 4.47 m/s it would be some 268 metres.
  vi.advanceTimersByTime(60_000);
  say('position', 0, 0, 0, 10);
  expect(stream.getDeltaLength()).toBeLessThan(35);
});

test('a live message without a known reading marks the stream as active, and changes no figure', () => {
  stream.sendLocalData({ char: 'unknown', sensorData: [1] });
  stream.sendLocalData({ char: chars.heart });
  stream.sendLocalData({ char: chars.jump });
  expect([stream.isActive(), stream.getHeartRate(), stream.getNumJumps()]).toEqual([true, undefined, 0]);
});
