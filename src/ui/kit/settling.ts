import { type CSSProperties, useEffect, useState } from 'react';

/** Milliseconds. Whoever taps on purpose takes longer, also one who knows a menu by heart. */
const doubleTap = 310;

/**
 * For what moves under a finger, such as a list when one of its entries is deleted: the second half of a double tap isn't meant
 * for whatever comes to that place. After each change of `content` it takes no taps for a moment. Typing goes on.
 */
export function useSettling(content: string | number | undefined): CSSProperties | undefined {
  const [settled, setSettled] = useState(content);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(content), doubleTap);
    return () => clearTimeout(timer);
  }, [content]);
  return settled === content ? undefined : { pointerEvents: 'none' };
}

/** Milliseconds from one press of a double tap to the other. */
const pressToPress = 300;
/** Milliseconds in which nobody can have seen a change. */
const unseen = 150;
/** Pixels between two presses of a finger at one place. */
const near = 30;

interface SecondHalf {
  run: () => void;
  /** Milliseconds. */
  within: number;
  /** A selector of what takes double taps by itself, and can also be dragged at once. */
  unlessOn: string;
}

let last = { x: Number.NaN, y: Number.NaN, at: 0 };
/** When something has changed since the last press that counted. */
let changedAt: number | undefined;
let isKept = false;
let secondHalf: SecondHalf | undefined;

/**
 * The same for a tap that changes more: the next press at its place doesn't count if it comes too soon. Ways to another screen,
 * and whatever opens or closes on one, do it by themselves.
 */
export function settleScreen(): void {
  changedAt = performance.now();
}

/** Where a double tap is one, this is what its second half does, whatever lies there by now. */
export function onSecondHalf(half: SecondHalf): void {
  secondHalf = half;
}

function judge(event: PointerEvent): void {
  const { clientX: x, clientY: y, timeStamp: at, target } = event;
  const isThere = Math.hypot(x - last.x, y - last.y) < near;
  const isQuick = at - last.at < (secondHalf?.within ?? pressToPress);
  const isTaken = secondHalf && target instanceof Element && target.closest(secondHalf.unlessOn) !== null;
  isKept = isThere && changedAt !== undefined && !isTaken && (isQuick || at - changedAt < unseen);
  // A third tap comes soon after the second one.
  last = { x, y, at };
  if (!isKept || !isQuick) secondHalf = undefined;
  if (isKept) event.stopImmediatePropagation();
  else changedAt = undefined;
}

/** Keeps from the page what follows from such a press. Swipes scroll all the same. */
function keep(event: UIEvent): void {
  const isClick = event.type === 'click';
  // Keys and screen readers click without a press.
  if (!isKept || (isClick && event.detail === 0)) return;
  event.stopImmediatePropagation();
  if (event instanceof MouseEvent) event.preventDefault();
  if (!isClick) return;
  isKept = false;
  const half = secondHalf;
  secondHalf = undefined;
  half?.run();
}

// Outside of a browser there is no window.
globalThis.window?.addEventListener('pointerdown', judge, true);
for (const kind of ['touchstart', 'mousedown', 'mouseup', 'click'] as const) {
  globalThis.window?.addEventListener(kind, keep, true);
}
