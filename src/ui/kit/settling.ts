import { type CSSProperties, useEffect, useState } from 'react';

/** Milliseconds. */
const doubleTap = 500;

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

/** The same for a tap that leads to another screen: the whole page takes no other one for a moment. */
export function settleScreen(): void {
  const { style } = document.body;
  style.pointerEvents = 'none';
  setTimeout(() => {
    style.pointerEvents = '';
  }, doubleTap);
}
