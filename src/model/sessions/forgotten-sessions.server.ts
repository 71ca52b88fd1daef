import { startRecurring } from '../../platform/jobs/recurring.server';
import { log } from '../../platform/log.server';
import { query } from '../../platform/store/database.server';
import { daysAfter, daysAgo, hoursAfter } from '../../platform/time/spans';
import { packetTable } from '../packets/packet-table.server';
import { hasUnstamped } from '../packets/stamping.server';
import { playersFor } from './chosen-players.server';
import { isGuessed, lastTapIn } from './ends.server';
import { lifeCycle } from './life-cycle.server';
import { teamSessions } from './records.server';
import type { TeamSessionDoc } from './sessions';

/** A session that nobody has stopped for a day stands in no list, neither among those that come nor among those that are over. */

export const scheduleForgottenSessions = (): void =>
  startRecurring('Sessions that nobody has stopped', 60 * 60, endForgottenSessions);

/**
 * Ends them where their data end. Those without any were started by mistake, and stay as they are. A phone that was without a
 * network for so long may bring more: then they end later.
 */
export async function endForgottenSessions(): Promise<void> {
  const forgotten = await teamSessions.find(
    {
      startedAt: { $gt: daysAgo(10), $lt: daysAgo(1) },
      $or: [{ completedAt: null }, { guessedEnd: { $ne: null } }],
    },
    { fields: { playerData: 0 } },
  );
  for (const session of forgotten) {
    const { _id: teamSessionId, teamId, completedAt } = session;
    if (completedAt && !isGuessed(session)) continue;
    const endDate = await endOfData(session);
    if (!endDate || (completedAt && endDate <= completedAt)) continue;
    await lifeCycle.stopTeamSessionById({ teamId, teamSessionId, endDate, isGuess: true });
    log.info(`The session ${teamSessionId} was stopped, as nobody had done so for a day`);
  }
}

/**
 * Before the first pause of some hours, and after the last drill has begun: what follows is another training of the same day.
 * What has come since the last guess has no stamp yet.
 */
async function endOfData(session: TeamSessionDoc): Promise<Date | undefined> {
  const { _id, startedAt, completedAt, excludedTransmitters = [] } = session;
  const { counting } = await playersFor(session);
  if (completedAt) {
    // Each hour it is asked again, and mostly nothing has come: the index tells, without a look at the rest of the day.
    const soonAfter = { from: Number(completedAt), to: Number(hoursAfter(completedAt, 3)) };
    const isMore = await hasUnstamped({ ...session, teamSessionId: _id, playerIds: counting }, soonAfter);
    if (!isMore) return undefined;
  }
  const second = 1000;
  const known = completedAt ? completedAt.getTime() - second : Number(lastTapIn(session));
  const [row] = await query<{ end: Date | null }>(
    `select min(greatest(at, $6)) as end from (
       select at, lead(at) over (order by at) as next from (
         select "reportTime" as at from ${packetTable}
         where "playerId" = any($1::text[]) and ("transmitterId" = any($2::text[])) is not true
           and "reportTime" >= $3 and "reportTime" < $4 and ("teamSessionId" is null or "teamSessionId" = $5)
         union all select $6 where $7
       ) as measured
     ) as packet where next is null or next > greatest(at, $6) + interval '3 hours'`,
    [
      ...[counting, excludedTransmitters, completedAt ?? startedAt],
      ...[daysAfter(Number(startedAt) - second, 1), _id, new Date(known), Boolean(completedAt)],
    ],
  );
  return row?.end ? new Date(row.end.getTime() + second) : undefined;
}
