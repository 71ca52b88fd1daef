import { wholeMinutes } from '../../model/sessions/drill-edits';
import type { TeamSessionTagDoc } from '../../model/sessions/sessions';
import { newId } from '../../platform/ids';

/** The drills of a session in their order, while a coach plans or edits them. Nothing of it is stored yet. */

export interface DrillDraft {
  _id: string;
  /** Absent until somebody names it. */
  name?: string;
  /** Minutes as they stand in the field, which may be empty or half typed. */
  duration?: number | string | null | undefined;
  sequence?: number;
  notes?: string;
  defaultLoadPerMinute?: number | null;
  /** The drill of the catalogue that it was made from. */
  teamSessionTagId?: string;
  actualDurationSecs?: number | undefined;
}

/** What a row reports of its drill: one of these. */
export interface DrillChange {
  notes?: string;
  /** As typed. */
  duration?: string;
  /** Minutes that a button adds or takes. */
  step?: number;
  /** Places up (-1) or down (1). */
  sequence?: number;
}

/** The list after a change of the drill at this place. An empty field takes no steps, unless it counts as `emptyMinutes`. */
export function changeDrills<Drill extends DrillDraft>(
  drills: readonly Drill[],
  place: number,
  change: DrillChange,
  emptyMinutes?: number,
): Drill[] {
  const drill = drills[place];
  if (!drill) return [...drills];
  const { sequence, notes } = change;
  if (sequence) {
    const other = drills[place + sequence];
    return other ? drills.with(place, other).with(place + sequence, drill) : [...drills];
  }
  if (notes !== undefined) return drills.with(place, { ...drill, notes });
  return drills.with(place, { ...drill, duration: changedDuration(drill, change, emptyMinutes) });
}

/** Below 0 there are no minutes. What is typed stands as it is until it is one number. */
function changedDuration({ duration }: DrillDraft, { duration: typed, step = 0 }: DrillChange, empty = Number.NaN) {
  if (typed !== undefined) return /^[\d.,]*$/.test(typed) ? typed : duration;
  const changed = (wholeMinutes(duration) ?? empty) + step;
  return changed >= 0 ? changed : duration;
}

/** Drills of the catalogue that are for sessions of this type. */
export const tagsForType = (catalogue: readonly TeamSessionTagDoc[], type: string | null | undefined) =>
  catalogue.filter(({ sessionType }) => !sessionType || sessionType === type);

/** What a drill takes over from the catalogue. The same one may stand in a session several times. */
export const ofCatalogue = ({ _id, name, defaultLoadPerMinute = null }: TeamSessionTagDoc) => ({
  _id: newId(),
  teamSessionTagId: _id,
  name,
  defaultLoadPerMinute,
});
