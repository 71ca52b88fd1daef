import { useState } from 'react';
import { toText } from '../../platform/values';

/**
 * The value of a field that a stored value stands behind. It follows the stored one, also when that changes while the form
 * is open, but never over what somebody has typed.
 */
export function useFollowing<T>(stored: T): [value: T, change: (value: T) => void] {
  const [held, setHeld] = useState({ value: stored, stored });
  const isSame = (one: T, other: T) => one === other || toText([one]) === toText([other]);
  let { value } = held;
  if (!isSame(held.stored, stored)) {
    if (isSame(held.value, held.stored)) value = stored;
    setHeld({ value, stored });
  }
  return [value, (next) => setHeld({ value: next, stored })];
}
