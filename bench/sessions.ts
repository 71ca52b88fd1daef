/*
 * Follows a session through its life: its packets are stamped, its figures are summed and kept,
 * and it is listed among others. The order matters, since the sums find packets by the session's
 * id, which only stamping gives them, and the list needs the figures that the step before has
 * stored. Stamping and summing are compared with plain SQL, and both are also watched from a
 * second client that calls meanwhile.
 */
import type { Figure } from '../src/model/packets/packet-figures.server';
import { packetTable } from '../src/model/packets/packet-table.server';
import { rebuildFigures } from '../src/model/results/session-cache.server';
import { getTeamSessionsForTeam } from '../src/model/results/session-lists.server';
import { figuresOfSession } from '../src/model/results/session-summaries.server';
import { summaryFigures } from '../src/model/results/summary-figures.server';
import { playerMethods } from '../src/model/roster/player.server';
import { teamSessions } from '../src/model/sessions/records.server';
import type { TeamSessionDoc } from '../src/model/sessions/sessions';
import { tagTeamSession } from '../src/model/sessions/tagging.server';
import { newId } from '../src/platform/ids';
import { query } from '../src/platform/store/database.server';
import { becoming } from '../test/people';
import { callMeanwhile } from './meanwhile';
import { type Measurement, timeOf } from './measurement';
import { type MeasuredSession, storeSeason, storeSession } from './season';
import { onServedStore } from './served-store';

/** A session of 135,000 packets is stamped, summed and listed, beside three million other packets. */
export const measureSessions = (): Promise<Measurement[]> =>
  onServedStore([playerMethods, becoming], async (url) => {
    await storeSeason();
    // Two equal sessions without stamps, one for each side, because stamping changes the rows: on
    // a shared session the second side would find them stamped already.
    const [plain, ours] = [await storeSession({ stamped: false }), await storeSession({ stamped: false })];
    const session = await storeDoc(ours);
    await query(`vacuum (analyze) ${packetTable}`);
    return [
      ...(await measureStamps(url, ours, plain)),
      ...(await measureFigures(url, session, ours)),
      await measureList(session),
    ];
  });

/** Six drills without a pause. */
async function storeDoc({
  teamId,
  teamSessionId: _id,
  startedAt,
  completedAt,
}: MeasuredSession): Promise<TeamSessionDoc> {
  // For the usual 90 minutes this is 900,000 ms, so Drill 2 runs from minute 30 to minute 45. Each
  // drill ends at the moment the next one starts.
  const length = (completedAt.getTime() - startedAt.getTime()) / 6;
  const tags = Array.from({ length: 6 }, (_, sequence) => ({
    _id: newId(),
    name: `Drill ${sequence}`,
    sequence,
    startedAt: new Date(startedAt.getTime() + sequence * length),
    completedAt: new Date(startedAt.getTime() + (sequence + 1) * length),
    actualDurationSecs: length / 1000,
  }));
  const times = { date: startedAt, startedAt, completedAt, actualTotalDurationSecs: (6 * length) / 1000 };
  // The document takes the id that was made with the packets' session, so stamps and document
  // refer to the same one.
  const session = { _id, teamId, type: 'practice', tags, ...times };
  await teamSessions.insert(session);
  return session;
}

async function measureStamps(url: string, of: MeasuredSession, other: MeasuredSession): Promise<Measurement[]> {
  const stopOthers = callMeanwhile(url, 'getPlayerById', { playerId: of.playerIds[0] });
  // Timed once and not as the best of several, as the packets are without stamps only the first
  // time. The other client calls during this run.
  const ours = await timeOf(() => tagTeamSession(of));
  const slowest = await stopOthers();
  // Starts after the other client has stopped, so the plain update has the server to itself.
  const raw = await timeOf(() =>
    query(
      `update ${packetTable} set "teamId" = $1, "teamSessionId" = $2, "teamSessionType" = 'practice', "tagId" = 'drill',
         "tagName" = 'Drill', "tagSequence" = 0
       where "playerId" = any($3::text[]) and "reportTime" >= $4 and "reportTime" < $5`,
      [other.teamId, other.teamSessionId, other.playerIds, other.startedAt, other.completedAt],
    ),
  );
  return [
    { what: 'stamping a session of 135,000 packets', ours, raw, unit: 'ms', aim: 2 * raw },
    { what: 'slowest call of another client meanwhile', ours: slowest, unit: 'ms', aim: 200 },
  ];
}

async function measureFigures(url: string, session: TeamSessionDoc, of: MeasuredSession): Promise<Measurement[]> {
  const best = { ours: Number.POSITIVE_INFINITY, raw: Number.POSITIVE_INFINITY };
  for (let time = 0; time < 5; time++) {
    best.ours = Math.min(best.ours, await timeOf(() => figuresOfSession(session)));
    best.raw = Math.min(best.raw, await timeOf(() => sumPlainly(session._id)));
  }
  const stopOthers = callMeanwhile(url, 'getPlayerById', { playerId: of.playerIds[0] });
  // Runs apart from the timed rounds. Here only the waiting of the other client counts, while
  // figures are made and stamps are set again.
  await rebuildFigures({ ...of, retag: true });
  const slowest = await stopOthers();
  return [
    { what: 'figures of its players, drills and the team', ...best, unit: 'ms', aim: 1.3 * best.raw },
    { what: 'slowest call while they are made and kept', ours: slowest, unit: 'ms', aim: 200 },
  ];
}

/** The same sums by player and drill, in one question. */
async function sumPlainly(teamSessionId: string): Promise<void> {
  // Turns each figure into one SQL column by the key it has. One that is no sum, count, mean or
  // max becomes a count of different transmitters.
  const sums = Object.values<Figure>(summaryFigures(undefined)).map((figure) => {
    if ('sum' in figure) return `sum(${figure.sum})`;
    if ('count' in figure) return `count(*) filter (where ${figure.count})`;
    if ('mean' in figure) return `avg(${figure.mean})`;
    return 'max' in figure ? `max(${figure.max})` : 'count(distinct "transmitterId")';
  });
  // Grouping by 1, 2 means player and drill: 25 players in six drills give up to 150 rows.
  await query(
    `select "playerId", "tagName", ${sums.join(', ')} from ${packetTable} where "teamSessionId" = $1 group by 1, 2`,
    [teamSessionId],
  );
}

async function measureList({ _id, teamId }: TeamSessionDoc): Promise<Measurement> {
  // Read again from the store, since the document in hand was made before there were figures.
  const cached = await teamSessions.get(_id);
  if (!cached?.sessionData) throw new Error('The session has no figures');
  // 49 copies and the session itself make the 50 of the list. Each copy needs an id of its own.
  await teamSessions.insertMany(Array.from({ length: 49 }, () => ({ ...cached, _id: newId() })));
  // Asks for the sessions with their figures but leaves out playerData.
  const list = () => getTeamSessionsForTeam({ teamId, includeSessionData: true, fields: { playerData: 0 } });
  let ours = Number.POSITIVE_INFINITY;
  for (let time = 0; time < 10; time++) ours = Math.min(ours, await timeOf(list));
  return { what: 'a list of 50 sessions with their figures', ours, unit: 'ms', aim: 50 };
}
