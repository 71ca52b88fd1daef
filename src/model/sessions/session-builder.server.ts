import { Failure } from '../../platform/failure';
import type { NewDoc } from '../../platform/store/collection.server';
import { atLatestNow } from '../../platform/time/spans';
import { TimeUtils } from '../people/time-utils.server';
import { type SentDrill, withEdits } from './drill-edits';
import type { SessionTagRecord, TeamSessionDoc } from './sessions';

/** An instant, or what the clocks of the team show. */
export type When = Date | string | null | undefined;

/** A session as forms send it. With `startedAt` it runs at once, and with `completedAt` it is over. */
export interface SentSession {
  teamId?: string | undefined;
  date?: When;
  type?: string | null | undefined;
  notes?: string | null | undefined;
  tags?: SentDrill[] | undefined;
  /** The drills with which the form was opened. Without them, none that others have added stays. */
  shownTags?: SessionTagRecord[] | undefined;
  plannedDuration?: number | null | undefined;
  plannedLoad?: number | null | undefined;
  createdBy?: string | undefined;
  startedAt?: Date | undefined;
  completedAt?: Date | undefined;
  taggingStartedAt?: Date | undefined;
  taggingCompletedAt?: Date | undefined;
  actualTotalDurationSecs?: number | undefined;
  /** Who counts. Without any everybody does. */
  selectedPlayerIds?: string[] | undefined;
}

/** What is stored of it. The times of a session that has begun meanwhile, and of its drills, stay. */
export async function buildTeamSessionDoc(
  sent: SentSession,
  stored?: TeamSessionDoc | undefined,
): Promise<NewDoc<TeamSessionDoc>> {
  const { teamId, date, completedAt } = sent;
  if (!teamId || !date) throw new Failure('teamSession-upsert-error', 'Missing params required: teamId, date');
  // What runs already can't have begun later: it would take no data.
  const sentStart = completedAt ? sent.startedAt : sent.startedAt && atLatestNow(sent.startedAt);
  const startedAt = sentStart ?? stored?.startedAt;
  return {
    teamId,
    type: sent.type,
    notes: sent.notes ?? null,
    date: await TimeUtils.toUTC({ date, teamId }),
    tags: withEdits(stored?.tags, { ...sent, tags: sent.tags ?? [] }),
    plannedDuration: sent.plannedDuration,
    plannedLoad: sent.plannedLoad,
    createdBy: sent.createdBy,
    createdAt: new Date(),
    isActive: true,
    ...(startedAt && { startedAt }),
    ...(completedAt && {
      completedAt,
      taggingStartedAt: sent.taggingStartedAt,
      taggingCompletedAt: sent.taggingCompletedAt,
      actualTotalDurationSecs: sent.actualTotalDurationSecs,
    }),
  };
}
