import { minutesOf, type SentDrill, updateTagArray } from '../../../model/sessions/drill-edits';
import type { SessionTagRecord, TeamSessionTagDoc } from '../../../model/sessions/sessions';
import { newId } from '../../../platform/ids';
import { type DrillDraft, ofCatalogue } from '../edited-drills';

/** The drills of a session's plan, in their order, as the form holds them. */

export interface PlannedTagRecord extends DrillDraft {
  name: string;
}

/** What a plan shows of sums: loads per minute such as 2.2 leave long tails. */
export const readableSum = (sum: number) => String(Number(sum.toFixed(2)));

/** A drill that somebody picks. */
export const plannedFrom = (original: TeamSessionTagDoc): PlannedTagRecord => ({
  ...ofCatalogue(original),
  duration: original.defaultDuration || 10,
});

/** A drill that only this session has. */
export const plannedOnce = (name: string): PlannedTagRecord => ({
  _id: newId(),
  name,
  defaultLoadPerMinute: 0,
  duration: 10,
});

/** A stored drill in the form, still with its own load per minute. */
export function plannedAgain(tag: SessionTagRecord): PlannedTagRecord {
  const { _id, name, duration, sequence, notes, teamSessionTagId, defaultLoadPerMinute } = tag;
  return { _id, name, duration, sequence, notes, teamSessionTagId, defaultLoadPerMinute };
}

/** With the load per minute that the catalogue gives it now. */
export function withNewLoad(tag: PlannedTagRecord, catalogue: readonly TeamSessionTagDoc[]): PlannedTagRecord {
  const original = catalogue.find(({ _id }) => _id === tag._id || _id === tag.teamSessionTagId);
  return { ...tag, defaultLoadPerMinute: original?.defaultLoadPerMinute ?? 0 };
}

/** As the server takes them. */
export const sentTags = (tags: readonly PlannedTagRecord[]): SentDrill[] =>
  updateTagArray(tags).tags.map(({ duration, ...tag }) => ({
    ...tag,
    duration: minutesOf(duration) ?? null,
  }));
