import { type KeyboardEvent, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { pageHistory, type Typed } from '../../platform/page-history.client';
import { settleScreen } from './settling';

/**
 * For whatever lies on a screen and can be closed: while it is open, a step back closes it and the screen stays. `Dialog` and
 * all menus do it by themselves.
 */
export function useLayer(isOpen: boolean, close: () => void, typed?: Typed): void {
  const closeNow = useEffectEvent(close);
  const isThere = useEffectEvent(() => typed?.isThere() ?? false);
  const discard = useEffectEvent((way: () => void) => typed?.discard(way));
  useEffect(() => {
    if (!isOpen) return undefined;
    settleScreen();
    const takeAway = pageHistory.lay({
      close: () => closeNow(),
      typed: { isThere: () => isThere(), discard: (way) => discard(way) },
    });
    return () => {
      settleScreen();
      takeAway();
    };
  }, [isOpen]);
}

/**
 * For a panel that opens beside what it belongs to: the focus goes into it and comes back, and the Escape key closes it, too.
 * What is answered goes to the panel's element.
 */
export function usePanel<Panel extends HTMLElement>(close: () => void) {
  const ref = useRef<Panel>(null);
  useLayer(true, close);
  useLayoutEffect(() => {
    const panel = ref.current;
    const before = document.activeElement;
    panel?.focus();
    return () => {
      if (before instanceof HTMLElement && panel?.contains(document.activeElement)) before.focus();
    };
  }, []);
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Escape') close();
  };
  return { ref, tabIndex: -1, onKeyDown };
}
