import type { SessionTagRecord } from '../../../model/sessions/sessions';
import { newId } from '../../../platform/ids';

/** The drills of a session in their order: which is on, and which comes next. */

interface Marks {
  /** The first drill that isn't done, or -1. */
  active: number;
  /** The one behind it, while it runs; otherwise -1. */
  next: number;
}

export function marksOf(tags: readonly SessionTagRecord[]): Marks {
  const active = tags.findIndex(({ completedAt }) => !completedAt);
  const hasNext = Boolean(tags[active]?.startedAt) && active + 1 < tags.length;
  return { active, next: hasNext ? active + 1 : -1 };
}

/** Before which drill "Add Tag" and "Edit Tags" stand; nowhere once the session is over. */
export function placeOfActions(tags: readonly SessionTagRecord[], isOver: boolean): number | undefined {
  const { active } = marksOf(tags);
  if (active < 0) return isOver ? undefined : tags.length;
  return tags[active]?.startedAt ? active + 1 : active;
}

const isWaiting = ({ startedAt, completedAt }: SessionTagRecord) => !startedAt && !completedAt;

/** What begins by itself when this drill's time is over: the next one that waits, else the first that was passed over. */
export function waitingAfter(tags: readonly SessionTagRecord[], tagId: string): SessionTagRecord | undefined {
  const place = tags.findIndex(({ _id }) => _id === tagId);
  return tags.slice(place + 1).find(isWaiting) ?? tags.find(isWaiting);
}

/** The list with a drill once more, as a new one that comes right after the present one. */
export function withAgain(tags: readonly SessionTagRecord[], tag: SessionTagRecord): SessionTagRecord[] {
  const { _id: _, startedAt, completedAt, actualDurationSecs, sequence, estimatedTotalLoad, ...plan } = tag;
  const { active } = marksOf(tags);
  return tags.toSpliced(active < 0 ? tags.length : active + 1, 0, { ...plan, _id: newId() });
}
