import { query } from '../../platform/store/database.server';
import { toText } from '../../platform/values';
import { surveyInstances } from '../surveys/records.server';

/** Whether any of the players has completed a survey that was sent within the span: without one there is nothing to report. */
export const haveAnswered = async (playerIds: readonly string[], from: Date, to: Date): Promise<boolean> =>
  (await surveyInstances.findOne({
    playerId: { $in: playerIds },
    created: { $gte: from, $lte: to },
    complete: true,
  })) !== undefined;

/** Who of the players had completed a survey by then. */
export async function answeredBy(playerIds: readonly string[], until: Date): Promise<Set<string>> {
  const rows = await query<{ playerId: string }>(
    `select player #>> '{}' as "playerId" from unnest($1::jsonb[]) as player
     where exists (select from surveyinstance
                   where "playerId" = player and created <= $2::jsonb and doc -> 'complete' = 'true' limit 1)`,
    [playerIds.map(toText), toText(until)],
  );
  return new Set(rows.map(({ playerId }) => playerId));
}
