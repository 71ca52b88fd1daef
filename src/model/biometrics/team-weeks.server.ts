/*
 * Gathers what a team's weekly load report needs: totals of the last seven days, by session type
 * and by player, ratios by day and by week, and rows for graphs. The packets are summed once over
 * the longest span, and the small functions inside then cut out days and types and regroup the
 * sums. Days are counted in the head coach's time zone.
 */
import { addDays, type Day, endOfDay, startOfDay } from '../../platform/time/zones';
import { chronicDays } from '../acute-chronic';
import { summedPackets } from '../packets/packet-figures.server';
import { headCoachZone } from '../people/zones.server';
import { TeamSessionType } from '../sessions/sessions';
import { dailyGroupingOf } from './selections.server';
import type { TotalsRange } from './team-biometrics.server';
import {
  jumps,
  loadDenominator,
  ratiosOfDays,
  ratiosOfWeeks,
  totalOf,
  totals,
  totalsOfDays,
  totalsOfPlayers,
  totalsOfWeeks,
  trainedLoad,
} from './team-totals.server';

/** How many days before the last one each part begins. */
const back = { week: 6, weeks: 21, weeklyRatios: 30 };

/** A team's load up to a day: of the week, of the weeks before it, and how they compare, from one way through the packets. */
export async function weeksOfTeam({ teamId, playerIds, day }: { teamId: string; playerIds: string[]; day: Day }) {
  const zone = await headCoachZone(teamId);
  const since = (days: number) => startOfDay(addDays(day, -days), zone);
  // The weekly ratios reach back farthest, and `chronicDays` more are read so that their first
  // days have a past to be compared with. The whole weeks of the graph fit in, as they begin at
  // most 21 + 6 = 27 days back.
  const span = { from: since(back.weeklyRatios + chronicDays), to: endOfDay(day, zone), zone };
  const { dayKey, dayAt } = dailyGroupingOf(span);
  // The parts below filter by day and type and group by day or player, so all three have to be
  // keys here.
  const all = await summedPackets({
    of: { playerIds, from: span.from, to: span.to },
    by: { playerId: '"playerId"', day: dayKey, type: '"teamSessionType"' },
    figures: { ...totals, ...jumps, trainedLoad },
  });

  const range = (days: number, types: string[] | null = null): TotalsRange => ({
    teamSessionTypes: types,
    startDate: since(days),
    endDate: span.to,
  });
  // Weeks are whole, but for the one that isn't over.
  const toFirstSunday = back.weeks + new Date(addDays(day, -back.weeks)).getUTCDay();
  // Both ends count, so 6 days back means seven days. Without `types` sessions of every type are
  // taken.
  const within = (days: number, types?: string[]) =>
    all.where((key) => dayAt(key.day) >= addDays(day, -days) && (!types || types.includes(String(key.type))));
  // Sorted because the rows of the graphs follow the order of the map.
  const byDay = (days: number) => {
    const rows = within(days).by('day');
    return new Map(
      rows.map(({ key, figures }) => [dayAt(key.day), figures] as const).sort(([a], [b]) => a.localeCompare(b)),
    );
  };
  const weekOf = (...types: string[]) => ({ ...totalOf(within(back.week, types).by()), ...range(back.week, types) });
  // Oldest first and with the last day: for 2 the offsets are -2, -1 and 0.
  const daysSince = (days: number): Day[] => Array.from({ length: days + 1 }, (_, place) => addDays(day, place - days));
  // Starts `chronicDays` earlier than the days that are shown, since `ratiosOfDays` looks back
  // from each of them.
  const loadsSince = (days: number) =>
    new Map([...byDay(days + chronicDays)].map(([of, figures]) => [of, figures.trainedLoad / loadDenominator]));
  // Empty only if the chronic days before the week have no packets either; then the daily ratios
  // are left out, while the weekly ones are still listed, with zeros.
  const lately = loadsSince(back.week);

  return {
    practiceOnly: weekOf(TeamSessionType.PRACTICE),
    practiceAndGame: weekOf(TeamSessionType.PRACTICE, TeamSessionType.GAME),
    perPlayerData: { playerData: totalsOfPlayers(within(back.week).by('playerId')), ...range(back.week) },
    acuteChronicAverages: {
      ratios: lately.size > 0 ? ratiosOfDays(daysSince(back.week), lately) : [],
      ...range(back.week),
    },
    acuteChronicWeeklyAverages: {
      ratios: ratiosOfWeeks(daysSince(back.weeklyRatios), loadsSince(back.weeklyRatios)),
      ...range(back.weeklyRatios),
    },
    teamByDayGraphData: totalsOfDays(byDay(back.week)),
    teamByWeekGraphData: totalsOfWeeks(byDay(toFirstSunday)),
  };
}
