import type { SentDrill } from '../../../model/sessions/drills';
import type { SessionTagRecord, TeamSessionTagDoc } from '../../../model/sessions/sessions';
import { newId } from '../../../platform/ids';

/** The drills of a session's plan, in their order, as the form holds them. */

export interface PlannedTagRecord {
  _id: string;
  name: string;
  /** Minutes as they stand in the field, which may be empty or half typed. */
  duration?: number | string | null | undefined;
  sequence?: number;
  notes?: string;
  defaultLoadPerMinute?: number | null;
  /** The drill of the catalogue that it was made from. */
  teamSessionTagId?: string;
}

/** The whole minutes that a field means: the digits at its beginning. Without any there is no answer. */
export function wholeMinutes(duration: number | string | null | undefined): number | undefined {
  const minutes = Number.parseInt(String(duration ?? ''), 10);
  return Number.isNaN(minutes) ? undefined : minutes;
}

/** Renumbers the drills by their places and adds up what is planned. */
export function updateTagArray<Tag extends Omit<PlannedTagRecord, '_id' | 'name'>>(tags: readonly Tag[]) {
  const sum = (value: (tag: Tag, minutes: number) => number) =>
    tags.reduce((total, tag) => total + value(tag, wholeMinutes(tag.duration) ?? 0), 0);
  return {
    tags: tags.map((tag, sequence) => ({ ...tag, sequence, key: sequence })),
    plannedDuration: sum((_, minutes) => minutes),
    plannedLoad: sum(({ defaultLoadPerMinute }, minutes) => minutes * (defaultLoadPerMinute ?? 1)),
  };
}

/** What a plan shows of sums: loads per minute such as 2.2 leave long tails. */
export const readableSum = (sum: number) => String(Number(sum.toFixed(2)));

/** Drills of the catalogue that are for sessions of this type. */
export const tagsForType = (catalogue: readonly TeamSessionTagDoc[], type: string | null | undefined) =>
  catalogue.filter(({ sessionType }) => !sessionType || sessionType === type);

/** A drill that somebody picks. The same one may be planned several times. */
export const plannedFrom = ({
  _id,
  name,
  defaultLoadPerMinute,
  defaultDuration,
}: TeamSessionTagDoc): PlannedTagRecord => ({
  _id: newId(),
  teamSessionTagId: _id,
  name,
  defaultLoadPerMinute: defaultLoadPerMinute ?? null,
  duration: defaultDuration || 10,
});

/** A drill that only this session has. */
export const plannedOnce = (name: string): PlannedTagRecord => ({
  _id: newId(),
  name,
  defaultLoadPerMinute: 0,
  duration: 10,
});

/** A stored drill in the form, with the load per minute that the catalogue gives it now. */
export function plannedAgain(tag: SessionTagRecord, catalogue: readonly TeamSessionTagDoc[]): PlannedTagRecord {
  const { _id, name, duration, sequence, notes, teamSessionTagId } = tag;
  const original = catalogue.find((one) => one._id === _id || one._id === teamSessionTagId);
  return {
    _id,
    name,
    duration,
    ...(sequence !== undefined && { sequence }),
    ...(notes && { notes }),
    ...(teamSessionTagId && { teamSessionTagId }),
    defaultLoadPerMinute: original?.defaultLoadPerMinute ?? 0,
  };
}

/** What a row reports of its drill: one of these. */
export interface TagChange {
  notes?: string;
  /** As typed. */
  duration?: string;
  /** Minutes that a button adds or takes. */
  step?: number;
  /** Places up (-1) or down (1). */
  sequence?: number;
}

/** The minutes after a change. Below 0 there are none, and an empty field takes no steps unless it counts as 0. */
export function changedDuration(
  { duration }: Pick<PlannedTagRecord, 'duration'>,
  { duration: typed, step }: TagChange,
  empty?: number,
): PlannedTagRecord['duration'] {
  if (typed !== undefined) return Number(typed) >= 0 ? typed : duration;
  const minutes = (wholeMinutes(duration) ?? empty ?? Number.NaN) + (step ?? 0);
  return minutes >= 0 ? minutes : duration;
}

/** The same list with the entry of this place so many places further down. At the ends nothing moves. */
export function moved<Entry>(entries: readonly Entry[], place: number, by: number): Entry[] {
  const entry = entries[place];
  const isThere = place + by >= 0 && place + by < entries.length;
  return entry === undefined || !isThere ? [...entries] : entries.toSpliced(place, 1).toSpliced(place + by, 0, entry);
}

export function changePlan(tags: readonly PlannedTagRecord[], place: number, change: TagChange): PlannedTagRecord[] {
  const tag = tags[place];
  if (!tag) return [...tags];
  if (change.sequence) return moved(tags, place, change.sequence);
  const { notes } = change;
  return tags.with(place, notes === undefined ? { ...tag, duration: changedDuration(tag, change) } : { ...tag, notes });
}

/** As the server takes them. */
export const sentTags = (tags: readonly PlannedTagRecord[]): SentDrill[] =>
  updateTagArray(tags).tags.map(({ key: _, duration, ...tag }) => ({
    ...tag,
    duration: duration === '' || duration === undefined || duration === null ? null : Number(duration),
  }));
