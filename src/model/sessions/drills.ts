import { newId } from '../../platform/ids';
import type { SessionTagRecord } from './sessions';

/** How the list of a session's drills changes. Each function returns new records and leaves the given ones alone. */

export const isRunning = ({ startedAt, completedAt }: SessionTagRecord): boolean => Boolean(startedAt) && !completedAt;

/** What is kept of a drill: neither figures nor what only a form needs. */
const normalizeSessionTag = ({
  _id,
  name,
  duration,
  sequence,
  defaultLoadPerMinute,
  startedAt,
  completedAt,
  actualDurationSecs,
  estimatedTotalLoad,
  teamSessionTagId,
  notes,
}: SessionTagRecord): SessionTagRecord => ({
  _id,
  name,
  duration,
  sequence,
  defaultLoadPerMinute,
  ...(startedAt && { startedAt }),
  ...(completedAt && { completedAt }),
  ...(actualDurationSecs && { actualDurationSecs }),
  ...(estimatedTotalLoad && { estimatedTotalLoad }),
  ...(teamSessionTagId && { teamSessionTagId }),
  ...(notes && { notes }),
});

interface Named {
  _id?: string | undefined;
  sequence?: number | undefined;
}

/**
 * Where the drill stands in the list, or -1. Two of a stored list can have one `_id`: then the place that they were planned for
 * decides, else the first that isn't done.
 */
function placeOf(drills: readonly SessionTagRecord[], { _id, sequence }: Named): number {
  const places = [...drills.keys()].filter((place) => drills[place]?._id === _id);
  return (
    places.find((place) => drills[place]?.sequence === sequence) ??
    places.find((place) => !drills[place]?.completedAt) ??
    places[0] ??
    -1
  );
}

/** A drill as a form sends it. One that became another drill of the catalogue tells the `_id` under which it is stored. */
export type SentDrill = SessionTagRecord & { storedId?: string | undefined };

/**
 * The drills as a form sends them, with the times that the stored ones have: meanwhile the session may have gone on. A
 * drill that is planned twice gets an `_id` of its own. `heldTagIds` are the drills that the form has ever shown: what
 * others have added since then stays.
 */
export function mergeSessionTags(
  stored: readonly SessionTagRecord[],
  sent: readonly SentDrill[],
  heldTagIds?: readonly string[],
): SessionTagRecord[] {
  const left = [...stored];
  const taken = new Set<string>();
  const merged = sent.map((drill) => {
    const place = placeOf(left, { ...drill, _id: drill.storedId ?? drill._id });
    const [before] = place < 0 ? [] : left.splice(place, 1);
    const kept = normalizeSessionTag(before ? { ...merge(before, drill), _id: drill._id } : drill);
    const isSecond = taken.has(kept._id);
    taken.add(kept._id);
    return isSecond ? { ...kept, _id: newId(), teamSessionTagId: kept.teamSessionTagId ?? kept._id } : kept;
  });
  const unseen = heldTagIds ? left.filter(({ _id }) => !heldTagIds.includes(_id)) : [];
  return unseen.length > 0 ? joined(merged, unseen, stored) : merged;
}

/** Each drill that others have added goes behind the one that it was stored behind, or to the end if that is gone. */
function joined(
  merged: readonly SessionTagRecord[],
  unseen: readonly SessionTagRecord[],
  stored: readonly SessionTagRecord[],
): SessionTagRecord[] {
  const all = [...merged];
  for (const drill of unseen) {
    const before = stored[stored.indexOf(drill) - 1];
    const place = before ? all.findIndex(({ _id }) => _id === before._id) : -1;
    all.splice(before && place < 0 ? all.length : place + 1, 0, drill);
  }
  return all.map((drill, sequence) => ({ ...drill, sequence }));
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

/**
 * The drill begins, and what ran at that moment ends. One that has begun already isn't begun again. A tap can come late, from
 * a phone without a network: then the drill lasted until the next one began, or until the session's end.
 */
export function startDrill(
  drills: readonly SessionTagRecord[],
  drill: Named,
  at: Date,
  sessionEnd?: Date | null,
): SessionTagRecord[] | undefined {
  const place = placeOf(drills, drill);
  if (place < 0 || drills[place]?.startedAt) return undefined;
  const later = drills.flatMap(({ startedAt }) => (startedAt && startedAt > at ? startedAt.getTime() : []));
  const end = Math.min(...later, sessionEnd?.getTime() ?? Number.POSITIVE_INFINITY);
  return drills.map((other, index) => {
    if (index !== place) return normalizeSessionTag(isOnAt(other, at) ? closeDrill(reopened(other), at) : other);
    const begun = { ...other, startedAt: at };
    return normalizeSessionTag(end < Number.POSITIVE_INFINITY ? closeDrill(begun, new Date(end)) : begun);
  });
}

const isOnAt = ({ startedAt, completedAt }: SessionTagRecord, at: Date): boolean =>
  Boolean(startedAt && startedAt <= at && (!completedAt || completedAt > at));

const reopened = ({ completedAt: _, ...drill }: SessionTagRecord): SessionTagRecord => drill;

/** Ends one drill; `undefined` when it isn't running. */
export function stopDrill(drills: readonly SessionTagRecord[], drill: Named, at: Date): SessionTagRecord[] | undefined {
  const place = placeOf(drills, drill);
  const running = drills[place];
  return running && isRunning(running) ? drills.with(place, closeDrill(running, at)) : undefined;
}

/** Ends whatever is running. */
export const stopAllDrills = (drills: readonly SessionTagRecord[], at: Date): SessionTagRecord[] =>
  drills.map((drill) => closeDrill(drill, at));

/** A drill that isn't running stays as it is, and none ends before it began. */
export function closeDrill(drill: SessionTagRecord, at: Date): SessionTagRecord {
  if (!drill.startedAt || drill.completedAt) return drill;
  const completedAt = at < drill.startedAt ? drill.startedAt : at;
  const actualDurationSecs = secondsOf({ ...drill, completedAt });
  return {
    ...drill,
    completedAt,
    actualDurationSecs,
    estimatedTotalLoad: ((drill.defaultLoadPerMinute ?? 0) * actualDurationSecs) / 60,
  };
}

function secondsOf({ startedAt, completedAt }: SessionTagRecord): number {
  return startedAt && completedAt ? Math.trunc((completedAt.getTime() - startedAt.getTime()) / 1000) : 0;
}

/** How long the drills ran, in whole seconds each. */
export const getTeamSessionTagsDurationSecs = (drills: readonly SessionTagRecord[]): number =>
  drills.reduce((sum, drill) => sum + secondsOf(drill), 0);

/** A drill as the form of a past session sends it, with what it has done to it. */
export type EditedDrill = SessionTagRecord & { isNewTag?: boolean; hasUpdates?: boolean; flaggedForDeletion?: boolean };

/** The list after the form's changes, in turn. Drills keep their `tagId`, by which the form finds them again. */
export function editDrills(stored: readonly SessionTagRecord[], edited: readonly EditedDrill[]): SessionTagRecord[] {
  const drills = [...stored];
  for (const drill of edited) {
    const place = placeOfEdited(drills, drill);
    if (place < 0) {
      if (drill.isNewTag) drills.push(keptOf(drill));
    } else if (drill.hasUpdates && !drill.isNewTag) {
      drills[place] = keptOf({ ...drill, tagId: drill.tagId ?? newId() });
    } else if (drill.flaggedForDeletion) drills.splice(place, 1);
  }
  return drills;
}

function placeOfEdited(drills: readonly SessionTagRecord[], drill: EditedDrill): number {
  const known = drill.tagId ? drills.findIndex(({ tagId }) => tagId === drill.tagId) : -1;
  if (known >= 0) return known;
  return drill._id ? placeOf(drills, drill) : drills.findIndex(({ _id, name }) => !_id && name === drill.name);
}

const keptOf = (drill: SessionTagRecord): SessionTagRecord => ({
  ...normalizeSessionTag(drill),
  ...(drill.tagId && { tagId: drill.tagId }),
});
