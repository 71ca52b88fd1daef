import { useState } from 'react';
import { toText } from '../../platform/values';

const isSame = (one: unknown, other: unknown) => one === other || toText([one]) === toText([other]);

/**
 * The value of a field that a stored value stands behind. It follows the stored one, also when that changes while the form
 * is open, but never over what somebody has typed.
 */
export function useFollowing<T>(stored: T): [value: T, change: (value: T) => void] {
  const [held, setHeld] = useState({ value: stored, stored });
  let { value } = held;
  if (!isSame(held.stored, stored)) {
    if (isSame(held.value, held.stored)) value = stored;
    setHeld({ value, stored });
  }
  return [value, (next) => setHeld({ value: next, stored })];
}

/**
 * The fields of a form that a stored record stands behind: what somebody has typed here lies over what is stored now. `changed`
 * is all that differs from it. Whoever sends more takes back what others store in the same moment.
 */
export function useTyped<T extends object>(
  stored: T,
): { values: T; changed: Partial<T>; change: (news: Partial<T>) => void } {
  const [typed, setTyped] = useState<Partial<T>>({});
  const changed = { ...typed };
  for (const name in changed) if (isSame(changed[name], stored[name])) delete changed[name];
  return { values: { ...stored, ...typed }, changed, change: (news) => setTyped((before) => ({ ...before, ...news })) };
}

/** The ticks of a list that others may change while the form is open: what somebody has ticked or cleared here goes on top. */
export function useTicks(stored: readonly string[]): [ticked: readonly string[], toggle: (id: string) => void] {
  const [changed, setChanged] = useState<ReadonlyMap<string, boolean>>(new Map());
  const added = [...changed.keys()].filter((id) => changed.get(id) && !stored.includes(id));
  const ticked = [...stored.filter((id) => changed.get(id) ?? true), ...added];
  return [ticked, (id) => setChanged((before) => new Map(before).set(id, !ticked.includes(id)))];
}
