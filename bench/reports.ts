/*
 * Measures how long the biometric record of a team's day takes to build, beside two plain SQL
 * questions over the same players and day. The season is stored first and the measured day after
 * it, at a fixed date that both sides share. After five timed rounds the record is built once more
 * while another client calls, to see how long that client has to wait.
 */
import { intervalFigures } from '../src/model/biometrics/interval-series.server';
import { intervalOf } from '../src/model/biometrics/intervals.server';
import { zoneFigures } from '../src/model/biometrics/main-metrics.server';
import { loadFigures } from '../src/model/biometrics/mean-loads.server';
import { internalLoad } from '../src/model/biometrics/readings.server';
import type { Figure } from '../src/model/packets/packet-figures.server';
import { packetTable } from '../src/model/packets/packet-table.server';
import { teams } from '../src/model/people/records.server';
import { ReportsBiometricData } from '../src/model/reports/biometric-report.server';
import { playerMethods } from '../src/model/roster/player.server';
import { query } from '../src/platform/store/database.server';
import { becoming } from '../test/people';
import { callMeanwhile } from './meanwhile';
import { type Measurement, timeOf } from './measurement';
import { type MeasuredSession, storeSeason, storeSession } from './season';
import { onServedStore } from './served-store';

/** The record of a day with 30 players and 135,000 packets is built, beside three million other packets. */
export const measureReports = (): Promise<Measurement[]> =>
  onServedStore([playerMethods, becoming], async (url) => {
    await storeSeason();
    const startedAt = new Date('2026-03-10T15:00:00Z');
    // 30 players for 75 minutes at a packet a second: 30 * 4,500 = 135,000 packets.
    const day = await storeSession({ stamped: true, players: 30, minutes: 75, startedAt });
    await query(`vacuum (analyze) ${packetTable}`);
    const userId = (await teams.get(day.teamId))?.coachId ?? '';
    // Throws when no record comes back, since a build that finds nothing would otherwise pass for
    // a very fast one.
    const build = async () => {
      const asked = { teamId: day.teamId, userId, reportDate: startedAt };
      if (!(await ReportsBiometricData.createTeamBiometricReportData(asked))) throw new Error('There is no record');
    };
    const best = { ours: Number.POSITIVE_INFINITY, raw: Number.POSITIVE_INFINITY };
    for (let time = 0; time < 5; time++) {
      best.ours = Math.min(best.ours, await timeOf(build));
      best.raw = Math.min(best.raw, await timeOf(() => sumPlainly(day)));
    }
    const stopOthers = callMeanwhile(url, 'getPlayerById', { playerId: day.playerIds[0] });
    await build();
    return [
      { what: "the record of a day's 135,000 packets", ...best, unit: 'ms', aim: 1.5 * best.raw },
      { what: 'slowest call of another client meanwhile', ours: await stopOthers(), unit: 'ms', aim: 200 },
    ];
  });

/** The same sums by player and by interval, in two questions. */
async function sumPlainly({ playerIds }: MeasuredSession): Promise<void> {
  // Midnight to midnight in New York, the coach's time zone, which is four hours behind UTC on
  // this date. The session starts at 15:00 UTC and lies well inside. If its date changes, these
  // bounds have to change too.
  const day = [playerIds, new Date('2026-03-10T04:00:00Z'), new Date('2026-03-11T04:00:00Z')];
  const sum = (by: string, figures: readonly string[]) =>
    query(
      `select ${by}, ${figures.join(', ')} from ${packetTable}
       where "playerId" = any($1::text[]) and "reportTime" >= $2 and "reportTime" < $3 group by 1`,
      day,
    );
  // Standing still doesn't count: zeros become null, and the percentile skips nulls.
  const topSpeed = 'percentile_cont(0.9) within group (order by nullif("avgSpeed", 0))';
  await sum('"playerId"', [...plain({ ...zoneFigures(undefined), internalLoad }), topSpeed]);
  await sum(intervalOf(5), plain({ ...intervalFigures, ...loadFigures }));
}

/** Who was there is known without being counted. */
const plain = (figures: Record<string, Figure>): string[] =>
  Object.values(figures).flatMap((figure) => {
    // An empty array vanishes in flatMap, so this figure adds no column to the question.
    if ('distinct' in figure) return [];
    if ('sum' in figure) return `sum(${figure.sum})`;
    if ('count' in figure) return `count(*) filter (where ${figure.count})`;
    if ('mean' in figure) return `avg(${figure.mean})`;
    // What is left has its kind as its key: { latest: x } becomes max(x), as { max: x } does, and
    // other kinds become min(x).
    const [[name = '', expression = ''] = []] = Object.entries(figure);
    return `${name === 'max' || name === 'latest' ? 'max' : 'min'}(${expression})`;
  });
