import { startRecurring } from '../../platform/jobs/recurring.server';
import { log } from '../../platform/log.server';
import { query } from '../../platform/store/database.server';
import { daysAgo } from '../../platform/time/spans';
import { packetTable } from '../packets/packet-table.server';
import { lifeCycle } from './life-cycle.server';
import { teamSessions } from './records.server';

/** A session that nobody has stopped for a day stands in no list, neither among those that come nor among those that are over. */

export const scheduleForgottenSessions = (): void =>
  startRecurring('Sessions that nobody has stopped', 60 * 60, endForgottenSessions);

/** Ends them where their data end. Those without any were started by mistake, and stay as they are. */
export async function endForgottenSessions(): Promise<void> {
  const forgotten = await teamSessions.find(
    { completedAt: null, startedAt: { $gt: daysAgo(10), $lt: daysAgo(1) } },
    { fields: { teamId: 1 } },
  );
  for (const { _id: teamSessionId, teamId } of forgotten) {
    const endDate = await endOfData(teamSessionId);
    if (!endDate) continue;
    await lifeCycle.stopTeamSessionById({ teamId, teamSessionId, endDate });
    log.info(`The session ${teamSessionId} was stopped, as nobody had done so for a day`);
  }
}

/** Before the first pause of some hours: what follows is another training of the same day. */
async function endOfData(teamSessionId: string): Promise<Date | undefined> {
  const [row] = await query<{ end: Date | null }>(
    `select min(at) + interval '1 second' as end from (
       select "reportTime" as at, lead("reportTime") over (order by "reportTime") as next
       from ${packetTable} where "teamSessionId" = $1
     ) as packet where next is null or next > at + interval '3 hours'`,
    [teamSessionId],
  );
  return row?.end ?? undefined;
}
