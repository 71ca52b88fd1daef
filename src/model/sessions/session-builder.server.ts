import { Failure } from '../../platform/failure';
import { groupBy } from '../../platform/group-by';
import type { NewDoc } from '../../platform/store/collection.server';
import { atLatestNow } from '../../platform/time/spans';
import { type Wearing, wornIn } from '../packets/worn.server';
import { players } from '../people/records.server';
import { transmitterOf } from '../people/roster';
import { seenPlayers } from '../people/seen.server';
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
  /** Whose transmitters count. Without any they all do. */
  selectedPlayerIds?: string[] | undefined;
}

/** What is stored of it. The times of a session that has begun meanwhile, and of its drills, stay. */
export async function buildTeamSessionDoc(
  sent: SentSession,
  stored?: TeamSessionDoc | undefined,
): Promise<NewDoc<TeamSessionDoc>> {
  const { teamId, date, selectedPlayerIds = [], completedAt } = sent;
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
    ...(selectedPlayerIds.length > 0 && {
      excludedTransmitters: await transmittersOfOthers(teamId, selectedPlayerIds, {
        excluded: stored?.excludedTransmitters ?? [],
        span: startedAt ? { from: startedAt, to: completedAt ?? stored?.completedAt ?? new Date() } : undefined,
      }),
    }),
    ...(completedAt && {
      completedAt,
      taggingStartedAt: sent.taggingStartedAt,
      taggingCompletedAt: sent.taggingCompletedAt,
      actualTotalDurationSecs: sent.actualTotalDurationSecs,
    }),
  };
}

/**
 * Those that nobody wore who was selected. The packets of these hours tell who did, as sensors change hands; of a transmitter
 * without any it is the player who has it now. A coach who sees only some players chooses among these: the others stay as they are.
 */
async function transmittersOfOthers(
  teamId: string,
  selected: readonly string[],
  { excluded, span }: { excluded: readonly string[]; span: { from: Date; to: Date } | undefined },
): Promise<string[]> {
  const [roster, seen] = await Promise.all([
    players.find({ teams: teamId }, { fields: { transmitterId: 1 } }),
    seenPlayers({ teamId }),
  ]);
  const measured = span ? await wornIn({ playerIds: roster.map(({ _id }) => _id), ...span }) : [];
  const known = new Set(measured.map(({ transmitterId }) => transmitterId));
  const worn = roster.flatMap((player) => {
    const transmitterId = transmitterOf(player);
    return transmitterId && !known.has(transmitterId) ? { transmitterId, playerId: player._id } : [];
  });
  const isLeftOut = ({ transmitterId, playerId }: Wearing) =>
    seen.has(playerId) ? !selected.includes(playerId) : excluded.includes(transmitterId);
  return [...groupBy([...measured, ...worn], ({ transmitterId }) => transmitterId)].flatMap(
    ([transmitterId, wearings]) => (wearings.every(isLeftOut) ? transmitterId : []),
  );
}
