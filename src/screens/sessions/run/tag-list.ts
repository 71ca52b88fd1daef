import type { SentDrill } from '../../../model/sessions/drills';
import type { SessionTagRecord, TeamSessionTagDoc } from '../../../model/sessions/sessions';
import { newId } from '../../../platform/ids';
import { changedDuration, moved, type PlannedTagRecord, type TagChange, wholeMinutes } from '../plan/planned-tags';

/** The drills of a session in their order: which is on, which comes next, and what editing does to them. */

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

/** A drill while the list is edited. */
export interface EditedTag extends Omit<PlannedTagRecord, 'name'> {
  /** Stays when the drill becomes another one. */
  key: string;
  /** Absent until somebody names a new one. */
  name?: string;
  actualDurationSecs?: number | undefined;
  /** As the server has it; a new one isn't there yet. */
  stored?: SessionTagRecord;
}

export const editable = (tag: SessionTagRecord): EditedTag => {
  const { startedAt: _, completedAt: __, ...shown } = tag;
  return { ...shown, key: tag._id, stored: tag };
};

/**
 * The edited list on top of what others have saved since it was opened: a drill that they took away stays away, and what they
 * changed in one stays unless it was changed here too.
 */
export const onTopOf = (tags: readonly EditedTag[], latest: readonly SessionTagRecord[]): EditedTag[] =>
  tags.flatMap((tag) => {
    const { stored } = tag;
    if (!stored) return tag;
    const now = latest.find(({ _id }) => _id === stored._id);
    if (!now) return [];
    return {
      ...tag,
      ...(tag.name === stored.name && { name: now.name }),
      ...(tag.notes === stored.notes && now.notes && { notes: now.notes }),
      ...(tag.duration === stored.duration && { duration: now.duration }),
      stored: now,
    };
  });

export function newTag(): EditedTag {
  const _id = newId();
  return { _id, key: _id, duration: 10 };
}

/** A name of the catalogue brings its drill along, which makes it another drill than before. */
function named(tag: EditedTag, name: string, catalogue: readonly TeamSessionTagDoc[]): EditedTag {
  const original = catalogue.find((one) => one.name === name);
  if (!original || tag.name === name) return { ...tag, name };
  const { _id: teamSessionTagId, defaultLoadPerMinute = null, defaultDuration } = original;
  const duration = wholeMinutes(tag.duration) ? tag.duration : (defaultDuration ?? tag.duration);
  return { ...tag, name, _id: newId(), teamSessionTagId, defaultLoadPerMinute, duration };
}

export function changeTags(
  tags: readonly EditedTag[],
  place: number,
  change: TagChange & { name?: string },
  catalogue: readonly TeamSessionTagDoc[],
): EditedTag[] {
  const tag = tags[place];
  if (!tag) return [...tags];
  const { name, notes, sequence } = change;
  if (sequence) return moved(tags, place, sequence);
  if (name !== undefined) return tags.with(place, named(tag, name, catalogue));
  if (notes !== undefined) return tags.with(place, { ...tag, notes });
  return tags.with(place, { ...tag, duration: changedDuration(tag, change, 0) });
}

/**
 * What can be saved of the edited drills, and what is wrong with the others. A new one that lacks something is left out; a
 * stored one keeps the minutes that it had.
 */
export function verifyTags(tags: readonly EditedTag[]): { verified: SentDrill[]; message: string | undefined } {
  let message: string | undefined;
  const verified = tags.flatMap(({ stored, key: _, actualDurationSecs: __, ...tag }): SentDrill[] => {
    const minutes = wholeMinutes(tag.duration);
    if (tag.name === undefined) message = 'Tag name is required. ';
    if (!minutes) message = 'A duration greater than zero is required. ';
    if (!stored && (tag.name === undefined || !minutes)) return [];
    return [
      {
        ...stored,
        ...tag,
        name: tag.name ?? '',
        duration: minutes ? Number(tag.duration) : stored?.duration,
        ...(stored && stored._id !== tag._id && { storedId: stored._id }),
      },
    ];
  });
  return { verified: verified.map((tag, sequence) => ({ ...tag, sequence })), message };
}
