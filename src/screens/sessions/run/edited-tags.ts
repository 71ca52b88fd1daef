import { minutesOf, type SentDrill, wholeMinutes } from '../../../model/sessions/drill-edits';
import type { SessionTagRecord, TeamSessionTagDoc } from '../../../model/sessions/sessions';
import { newId } from '../../../platform/ids';
import { changeDrills, type DrillChange, type DrillDraft, ofCatalogue } from '../edited-drills';

/** The drills of a session that may be running, from "Edit Tags" to "Save Changes". */

export interface EditedTag extends DrillDraft {
  /** Stays when the drill becomes another one. */
  key: string;
  /** As the server has it; a new one isn't there yet. */
  stored?: SessionTagRecord;
}

export const editable = (tag: SessionTagRecord): EditedTag => {
  const { startedAt: _, completedAt: __, ...shown } = tag;
  return { ...shown, key: tag._id, stored: tag };
};

export function newTag(): EditedTag {
  const _id = newId();
  return { _id, key: _id, duration: 10 };
}

/** A name of the catalogue brings its drill along, which makes it another drill than before. */
function named(tag: EditedTag, name: string, catalogue: readonly TeamSessionTagDoc[]): EditedTag {
  const original = catalogue.find((one) => one.name === name);
  if (!original || tag.name === name) return { ...tag, name };
  const duration = wholeMinutes(tag.duration) ? tag.duration : (original.defaultDuration ?? tag.duration);
  return { ...tag, ...ofCatalogue(original), duration };
}

export type TagChange = DrillChange & { name?: string };

export function changeTags(
  tags: readonly EditedTag[],
  place: number,
  { name, ...change }: TagChange,
  catalogue: readonly TeamSessionTagDoc[],
): EditedTag[] {
  if (name === undefined) return changeDrills(tags, place, change, 0);
  return tags.map((tag, at) => (at === place ? named(tag, name, catalogue) : tag));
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
        duration: minutes ? minutesOf(tag.duration) : stored?.duration,
        ...(stored && stored._id !== tag._id && { storedId: stored._id }),
      },
    ];
  });
  return { verified: verified.map((tag, sequence) => ({ ...tag, sequence })), message };
}
