import { groupBy } from '../../platform/group-by';
import type { SessionTagRecord } from './sessions';

/** How the list of a session's drills changes while it runs. Each function returns new records and leaves the given ones alone. */

export const isRunning = ({ startedAt, completedAt }: SessionTagRecord): boolean => Boolean(startedAt) && !completedAt;

/** What is kept of a drill: neither figures nor what only a form needs. */
export const normalizeSessionTag = ({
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
export function placeOf(drills: readonly SessionTagRecord[], { _id, sequence }: Named): number {
  const places = [...drills.keys()].filter((place) => drills[place]?._id === _id);
  return (
    places.find((place) => drills[place]?.sequence === sequence) ??
    places.find((place) => !drills[place]?.completedAt) ??
    places[0] ??
    -1
  );
}

/** What figures tell of the drill that they are of. Without a name they are of the time outside drills. */
export interface DrillStamp {
  tagName: string | null;
  /** `null` where the name stands once in the session: it is enough then. */
  tagId: string | null;
  tagSequence: number | null;
}

/** Of what the database or a table holds of it, as texts or numbers. */
export const drillStamp = ({
  tagName = null,
  tagId = null,
  tagSequence = null,
}: { [Name in keyof DrillStamp]?: string | number | null | undefined }): DrillStamp => ({
  tagName: tagName === null ? null : String(tagName),
  tagId: tagId === null ? null : String(tagId),
  tagSequence: tagSequence === null ? null : Number(tagSequence),
});

/** The names that stand more than once in the list: these drills ran several times. */
export const repeatedNames = (drills: readonly SessionTagRecord[] = []): string[] =>
  [...groupBy(drills, ({ name }) => name)].flatMap(([name, runs]) => (runs.length > 1 ? name : []));

/** Finds the place of the drill that is meant, or -1. The runs of one name are told apart by `_id` and `sequence`. */
export function placesOfStamps(drills: readonly SessionTagRecord[] = []): (stamp: DrillStamp) => number {
  const places = groupBy(drills.keys(), (place) => drills[place]?.name);
  return ({ tagName, tagId, tagSequence }) => {
    const runs = tagName === null ? [] : (places.get(tagName) ?? []);
    if (runs.length < 2) return runs[0] ?? -1;
    const own = runs.filter((place) => (drills[place]?._id ?? '') === (tagId ?? ''));
    return own.find((place) => (drills[place]?.sequence ?? null) === tagSequence) ?? own[0] ?? -1;
  };
}

/**
 * The drill begins, and what ran at that moment ends. One that has begun already isn't begun again. A tap can come late, from
 * a phone without a network: then the drill lasted until the next one began, or until the session's end. After that none begins.
 */
export function startDrill(
  drills: readonly SessionTagRecord[],
  drill: Named,
  at: Date,
  sessionEnd?: Date | null,
): SessionTagRecord[] | undefined {
  const place = placeOf(drills, drill);
  if (place < 0 || drills[place]?.startedAt || (sessionEnd && at >= sessionEnd)) return undefined;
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

export const reopened = ({ completedAt: _, ...drill }: SessionTagRecord): SessionTagRecord => drill;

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
