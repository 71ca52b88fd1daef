import { type FocusEvent, type MouseEvent, useRef } from 'react';

/**
 * For a field in which a new weight takes the place of the old one: all of it is selected when somebody comes. Safari drops that
 * when the mouse is released.
 */
export function useTypedOver() {
  const hasCome = useRef(false);
  return {
    onMouseDown: () => {
      hasCome.current = false;
    },
    onFocus: ({ target }: FocusEvent<HTMLInputElement | HTMLTextAreaElement>) => {
      hasCome.current = true;
      target.select();
    },
    onMouseUp: (event: MouseEvent) => {
      if (hasCome.current) event.preventDefault();
      hasCome.current = false;
    },
  };
}
