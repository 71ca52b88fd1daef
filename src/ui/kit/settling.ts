import { type CSSProperties, useEffect, useState } from 'react';
import './settling.css';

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

let settled: ReturnType<typeof setTimeout> | undefined;

/**
 * The same for a tap that changes more: the whole page takes no other one for a moment. Ways to another screen, and whatever
 * opens or closes on one, do it by themselves.
 */
export function settleScreen(): void {
  const { classList } = document.body;
  classList.add('is-settling');
  clearTimeout(settled);
  settled = setTimeout(() => classList.remove('is-settling'), doubleTap);
}
