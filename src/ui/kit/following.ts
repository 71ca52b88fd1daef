import { useEffect, useState } from 'react';
import { toText } from '../../platform/values';

const isSame = (one: unknown, other: unknown) => one === other || toText([one]) === toText([other]);

/** What a form shows, and what was stored before somebody typed: whoever comes back to that has taken it back. */
interface Held<T> {
  values: T;
  before: T;
  /** The text that somebody types now. On the way to another one it may be as before, and stays until its field is left. */
  inHand?: string | undefined;
}

/** What nobody has typed is what is stored now. So is what has been stored by now as it was typed. */
function follow<T extends object>({ values, before, inHand }: Held<T>, stored: T): Held<T> {
  const next = { values: { ...stored }, before: { ...stored }, inHand };
  for (const name in values) {
    const isTakenBack = name !== inHand && isSame(values[name], before[name]);
    if (isTakenBack || isSame(values[name], stored[name])) continue;
    next.values[name] = values[name];
    next.before[name] = before[name];
  }
  return next;
}

function changedOf<T extends object>({ values, before }: Held<T>): Partial<T> {
  const changed: Partial<T> = { ...values };
  for (const name in changed) if (isSame(values[name], before[name])) delete changed[name];
  return changed;
}

/**
 * The fields of a form that a stored record stands behind: what somebody has typed here lies over what is stored now. `changed`
 * is all that somebody has typed, and so is the answer of `change`. Whoever sends more takes back what others store meanwhile.
 */
export function useTyped<T extends object>(
  stored: T,
): { values: T; changed: Partial<T>; change: (news: Partial<T>) => Partial<T> } {
  const [last, setHeld] = useState<Held<T>>({ values: stored, before: stored });
  const held = follow(last, stored);
  if (!isSame(last, held)) setHeld(held);
  const { inHand } = held;
  useEffect(() => {
    if (inHand === undefined) return undefined;
    const letGo = () => setHeld(({ values, before }) => ({ values, before }));
    document.addEventListener('focusout', letGo);
    return () => document.removeEventListener('focusout', letGo);
  }, [inHand]);
  const change = (news: Partial<T>) => {
    const [[name, value] = []] = Object.entries(news);
    const typed = ({ values, before }: Held<T>) => ({
      values: { ...values, ...news },
      before,
      inHand: typeof value === 'string' ? name : undefined,
    });
    setHeld(typed);
    return changedOf(typed(held));
  };
  return { values: held.values, changed: changedOf(held), change };
}

/** The same for a single value. */
export function useFollowing<T>(stored: T): [value: T, change: (value: T) => void] {
  const { values, change } = useTyped({ value: stored });
  return [values.value, (value) => change({ value })];
}

/** The ticks of a list that others may change while the form is open: what somebody has ticked or cleared here goes on top. */
export function useTicks(stored: readonly string[]): [ticked: readonly string[], toggle: (id: string) => void] {
  const { values, change } = useTyped<Record<string, true | undefined>>(
    Object.fromEntries(stored.map((id) => [id, true])),
  );
  const ticked = Object.keys(values).filter((id) => values[id]);
  return [ticked, (id) => change({ [id]: values[id] ? undefined : true })];
}
