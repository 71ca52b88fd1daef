import { newId } from '../../platform/ids';
import { sum } from '../../platform/statistics';
import { isUnclear, typedNumber } from '../../platform/typed-number';
import { normalizeSessionTag, placeOf } from './drills';
import type { SessionTagRecord } from './sessions';

/** How forms change the drills of a session. Each function returns new records and leaves the given ones alone. */

interface Planned {
  /** Minutes, also as they stand in a field. */
  duration?: number | string | null | undefined;
  defaultLoadPerMinute?: number | null | undefined;
}

/** The minutes that stand in a field. Without a number there is no answer. */
export const minutesOf = (duration: Planned['duration']): number | undefined => typedNumber(String(duration ?? ''));

/** Only the whole ones: the digits at the beginning. */
export function wholeMinutes(duration: Planned['duration']): number | undefined {
  const text = String(duration ?? '');
  const minutes = isUnclear(text) ? Number.NaN : Number.parseInt(text, 10);
  return Number.isNaN(minutes) ? undefined : minutes;
}

/** Numbers the drills by their places and adds up what is planned. */
export function updateTagArray<Drill extends Planned>(drills: readonly Drill[]) {
  const planned = ({ duration }: Planned) => wholeMinutes(duration) ?? 0;
  return {
    tags: drills.map((drill, sequence) => ({ ...drill, sequence })),
    plannedDuration: sum(drills.map(planned)),
    plannedLoad: sum(drills.map((drill) => planned(drill) * (drill.defaultLoadPerMinute ?? 1))),
  };
}

/** A drill as a form sends it. One that became another drill of the catalogue tells the `_id` under which it is stored. */
export type SentDrill = SessionTagRecord & { storedId?: string | undefined };

/**
 * The drills as somebody sends them all, with the times that the stored ones have: meanwhile the session may have gone on. A
 * drill that is planned twice gets an `_id` of its own.
 */
function mergeSessionTags(stored: readonly SessionTagRecord[], sent: readonly SentDrill[]): SessionTagRecord[] {
  const left = [...stored];
  const taken = new Set<string>();
  return sent.map((drill) => {
    const place = placeOf(left, { ...drill, _id: drill.storedId ?? drill._id });
    const [before] = place < 0 ? [] : left.splice(place, 1);
    return withOwnId(normalizeSessionTag(before ? { ...merge(before, drill), _id: drill._id } : drill), taken);
  });
}

function withOwnId(drill: SessionTagRecord, taken: Set<string>): SessionTagRecord {
  const isSecond = taken.has(drill._id);
  taken.add(drill._id);
  return isSecond ? { ...drill, _id: newId(), teamSessionTagId: drill.teamSessionTagId ?? drill._id } : drill;
}

function merge(before: SessionTagRecord, sent: SessionTagRecord): SessionTagRecord {
  const { notes, name, sequence, duration, startedAt } = sent;
  const teamSessionTagId = sent.teamSessionTagId ?? before.teamSessionTagId;
  const named = { ...before, notes, name, teamSessionTagId, sequence };
  if (before.completedAt) return named;
  if (!before.startedAt) return { ...named, duration, startedAt };
  const { completedAt, actualDurationSecs, estimatedTotalLoad } = sent;
  return { ...named, duration, ...(completedAt && { completedAt, actualDurationSecs, estimatedTotalLoad }) };
}

/** A form's drills on top of the stored ones. */
interface EditedTags {
  tags: readonly SentDrill[];
  /** With what the form was opened. Without it the form's list takes the place of the stored one. */
  shownTags?: readonly SessionTagRecord[] | undefined;
}

export function withEdits(
  stored: readonly SessionTagRecord[] = [],
  { tags, shownTags }: EditedTags,
): SessionTagRecord[] {
  return shownTags ? mergeEditedTags(stored, tags, shownTags) : mergeSessionTags(stored, tags);
}

/**
 * The stored drills with what a form has changed. `shown` are those that it was opened with: whatever others have added, taken
 * away, moved or written since stays so where nobody has touched it in the form.
 */
function mergeEditedTags(
  stored: readonly SessionTagRecord[],
  sent: readonly SentDrill[],
  shown: readonly SessionTagRecord[],
): SessionTagRecord[] {
  const [now, edited, before] = [byKey(stored), byKey(sent), byKey(shown)];
  const merged = new Map<string, SessionTagRecord>();
  for (const [key, drill] of now) {
    const [typed, known] = [edited.get(key), before.get(key)];
    if (typed && known) merged.set(key, keptOf({ ...drill, ...changesIn(typed, known, drill) }));
    // What has begun since isn't deleted by a form that doesn't know of it.
    else if (!known || (drill.startedAt && !known.startedAt)) merged.set(key, drill);
  }
  const taken = new Set([...merged.values()].map(({ _id }) => _id));
  for (const [key, drill] of edited) {
    if (!now.has(key) && !before.has(key)) merged.set(key, withOwnId(normalizeSessionTag(drill), taken));
  }

  const isMoved = commonKeys(edited, before) !== commonKeys(before, edited);
  const [order, others] = isMoved ? [[...edited.keys()], [...now.keys()]] : [[...now.keys()], [...edited.keys()]];
  for (const [place, key] of others.entries()) {
    // Behind the one that it stands behind there.
    if (!order.includes(key)) order.splice(order.indexOf(others[place - 1] ?? '') + 1, 0, key);
  }
  return updateTagArray(order.flatMap((key) => merged.get(key) ?? [])).tags;
}

const commonKeys = (one: ReadonlyMap<string, unknown>, other: ReadonlyMap<string, unknown>) =>
  [...one.keys()].filter((key) => other.has(key)).join('\n');

/** Two drills of an old list can have one `_id`. */
function byKey<Drill extends SentDrill>(drills: readonly Drill[]): Map<string, Drill> {
  const found = new Map<string, Drill>();
  for (const drill of drills) {
    const id = drill.storedId ?? drill._id;
    let nth = 0;
    while (found.has(`${id} ${nth}`)) nth++;
    found.set(`${id} ${nth}`, drill);
  }
  return found;
}

/** The minutes of a drill that is over are those that were planned for it. */
function changesIn(sent: SentDrill, shown: SessionTagRecord, { completedAt }: SessionTagRecord) {
  const isOther = sent._id !== shown._id;
  return {
    ...(isOther && { _id: sent._id, teamSessionTagId: sent.teamSessionTagId }),
    ...((isOther || sent.defaultLoadPerMinute !== shown.defaultLoadPerMinute) && {
      defaultLoadPerMinute: sent.defaultLoadPerMinute,
    }),
    ...(sent.name !== shown.name && { name: sent.name }),
    ...((sent.notes ?? '') !== (shown.notes ?? '') && { notes: sent.notes }),
    ...(sent.duration !== shown.duration && !completedAt && { duration: sent.duration }),
  };
}

/** A drill as the form of a past session sends it, with what it has done to it. */
export type EditedDrill = SessionTagRecord & { isNewTag?: boolean; hasUpdates?: boolean; flaggedForDeletion?: boolean };

/**
 * The list after the form's changes, in turn. Drills keep their `tagId`, by which the form finds them again. Of one that the form
 * was opened with, as it is in `shown`, what others have changed since stays where nobody has touched it in the form.
 */
export function editDrills(
  stored: readonly SessionTagRecord[],
  edited: readonly EditedDrill[],
  shown: readonly SessionTagRecord[] = [],
): SessionTagRecord[] {
  const drills = [...stored];
  for (const drill of edited) {
    const place = placeOfEdited(drills, drill);
    const now = drills[place];
    if (!now) {
      if (drill.isNewTag) drills.push(keptOf(drill));
    } else if (drill.hasUpdates && !drill.isNewTag) {
      const before = shown[placeOfEdited(shown, drill)];
      const next = before ? { ...now, ...changesIn(drill, before, now), ...newTimesIn(drill, before) } : drill;
      drills[place] = keptOf({ ...next, tagId: next.tagId ?? newId() });
    } else if (drill.flaggedForDeletion) drills.splice(place, 1);
  }
  return drills;
}

/** Start and end go together: those of two coaches could be the wrong way round. */
const newTimesIn = (drill: SessionTagRecord, shown: SessionTagRecord) =>
  hasOtherTimes(drill, shown) && {
    startedAt: drill.startedAt,
    completedAt: drill.completedAt,
    actualDurationSecs: drill.actualDurationSecs,
  };

export const hasOtherTimes = (drill: SessionTagRecord, shown: SessionTagRecord | undefined): boolean =>
  drill.startedAt?.getTime() !== shown?.startedAt?.getTime() ||
  drill.completedAt?.getTime() !== shown?.completedAt?.getTime();

function placeOfEdited(drills: readonly SessionTagRecord[], drill: EditedDrill): number {
  const known = drill.tagId ? drills.findIndex(({ tagId }) => tagId === drill.tagId) : -1;
  if (known >= 0) return known;
  return drill._id ? placeOf(drills, drill) : drills.findIndex(({ _id, name }) => !_id && name === drill.name);
}

const keptOf = (drill: SessionTagRecord): SessionTagRecord => ({
  ...normalizeSessionTag(drill),
  ...(drill.tagId && { tagId: drill.tagId }),
});
