/*
 * Plays the game against a faked clock and checks which taps count, how the average is made and
 * what is kept on the device. Taps are given explicit times, so their limits can be tested to a
 * tenth of a millisecond. Each test ends by forgetting the game, or the next one would start from
 * its state.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ReactionGame } from './game';

const frame = 16;

beforeEach(() => {
  // performance is faked too, so that the time of a frame advances together with the timers.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  vi.stubGlobal('requestAnimationFrame', (drawn: (at: number) => void) =>
    setTimeout(() => drawn(performance.now()), frame),
  );
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Plays until the target is blue and the stopwatch runs. */
function untilBlue(game: ReactionGame): void {
  // The delay isn't known here, so the clock goes in single milliseconds and stops right at blue.
  // One more frame starts the stopwatch.
  while (game.state.waiting) vi.advanceTimersByTime(1);
  vi.advanceTimersByTime(frame);
}

test.each([
  [149.9, false],
  [150, true],
  [1500, true],
  [1500.1, false],
])('a tap on a target of the reaction game after %s ms counts: %s', (time, counts) => {
  const game = new ReactionGame(undefined);
  game.startGame();
  // A tap on a white target is ignored and isn't marked as invalid.
  game.onTargetTouchTap();
  expect(game.state).toMatchObject({ waiting: true, invalidTime: false, targets: 0 });
  untilBlue(game);
  game.onTargetTouchTap(performance.now() + time);
  expect(game.state).toMatchObject({ waiting: true, invalidTime: !counts, targets: counts ? 1 : 0 });
  game.forget();
});

test('a player who misses a target gets it again, and a finished reaction game stays, with its average', () => {
  const game = new ReactionGame(undefined);
  game.startGame();
  // With 305.6 as the fifth time the sum is 1513.1, and a fifth of it, 302.62, is cut to 302.
  for (const time of [300.4, 301.2, 302.9, 303]) {
    untilBlue(game);
    game.onTargetTouchTap(performance.now() + time);
  }
  // Interrupted here, it would begin again.
  expect(new ReactionGame(undefined).state).toMatchObject({ view: 'home', targets: 0, reactionTimes: [] });
  untilBlue(game);
  // The game gives up one millisecond after the slowest valid time of 1500.
  vi.advanceTimersByTime(1501);
  expect(game.state).toMatchObject({ invalidTime: true, targets: 4 });
  game.onDismissPopup();
  vi.advanceTimersByTime(999);
  expect(game.state).toMatchObject({ waiting: true, invalidTime: false });
  untilBlue(game);
  game.onTargetTouchTap(performance.now() + 305.6);
  expect(game.state).toMatchObject({ view: 'done', averageReactionTimeMs: 302 });

  expect(new ReactionGame({ _id: 'next' }).state).toMatchObject({ view: 'done', averageReactionTimeMs: 302 });
  game.forget();
  expect(new ReactionGame({ _id: 'next' }).state.view).toBe('home');
});

test('the reaction game does nothing more once the player has left', () => {
  const game = new ReactionGame(undefined);
  game.startGame();
  game.stop();
  // Long enough for a pending delay to run out, had stop not cancelled it.
  vi.advanceTimersByTime(10_000);
  expect(game.state.waiting).toBe(true);
  game.forget();
});
