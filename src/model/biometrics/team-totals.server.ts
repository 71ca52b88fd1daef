/*
 * Turns load and distance sums that were made elsewhere into rows for a week, days, weeks and
 * players, and into comparisons of acute with chronic load, without a query of its own. The SQL
 * figures at the top tell the caller what to sum, and their keys are the names under which the
 * functions find the results. The functions for totals divide the load by `loadDenominator`,
 * whereas those for ratios take loads as they come, so the caller has to divide these beforehand.
 */
import { groupBy } from '../../platform/group-by';
import { dateOf, dayOfYear, sundayOf, textOfDay, weekOfYear } from '../../platform/time/calendar';
import { addDays, type Day } from '../../platform/time/zones';
import { toText } from '../../platform/values';
import { acuteDays, chronicDays } from '../acute-chronic';
import { MongoUtils } from '../expressions.server';
import type { Figures, FiguresRow } from '../packets/packet-figures.server';

/** How a team's external load is told of days, weeks and players, from sums that were made before. */

export const loadDenominator = 100;
/**
 * The chronic span of a week is 3 × 7 = 21 days, and the acute week is the last 7 of them.
 */
export const chronicWeeks = 3;

export const totals = {
  load: { sum: '"traditionalPlayerLoad"' },
  totalDistance: { sum: '"totalDistance"' },
  accZone4And5: { sum: '"positiveAccelerationZoneFour" + "positiveAccelerationZoneFive"' },
  decZone4And5: { sum: '"decelerationZoneFour" + "decelerationZoneFive"' },
  distanceZone4And5: { sum: '"distanceZoneFour" + "distanceZoneFive"' },
} as const;

/**
 * Means can't be added up as `totals` can, so the day and week functions leave them alone and
 * `totalsOfPlayers` passes them on as they are.
 */
export const jumps = {
  totalJumps: { sum: '"numJumps"' },
  avgMaxJump: { mean: MongoUtils.averageIfNotZero('"maxJumpHeight"') },
  avgJumpHeight: { mean: MongoUtils.averageIfNotZero('"avgJumpHeight"') },
} as const;

/** What ratios are made of. */
export const trainedLoad = { sum: 'case when "traditionalPlayerLoad" > 0 then "traditionalPlayerLoad" end' };

type Totals = Figures<typeof totals>;
/**
 * `totalsOfDays` keeps the order of the entries, so whoever fills the map has to put the days in
 * order.
 */
type ByDay = ReadonlyMap<Day, Totals>;
type Loads = ReadonlyMap<Day, number>;

/** Without the load, which has another name in each of them. */
const othersOf = ({ totalDistance, accZone4And5, decZone4And5, distanceZone4And5 }: Totals) => ({
  totalDistance,
  accZone4And5,
  decZone4And5,
  distanceZone4And5,
});

/** Of the one row that everything adds up to, if there is any. */
export function totalOf([row]: readonly { figures: Totals }[]) {
  // Without a row not even zeros are given. A row whose load is 0 still brings its distances,
  // though `hasStats` is false.
  if (!row) return { hasStats: false };
  const { load } = row.figures;
  return { _id: null, weeklyPlayerLoad: load / loadDenominator, ...othersOf(row.figures), hasStats: load !== 0 };
}

export const totalsOfDays = (days: ByDay) =>
  [...days].map(([of, figures]) => {
    const { year, month, day } = dateOf(of);
    const written = `${month}/${day}/${String(year).slice(-2)}`;
    const totalTeamLoad = figures.load / loadDenominator;
    return { _id: { year, month, day }, date: written, totalTeamLoad, ...othersOf(figures) };
  });

/**
 * Groups by the text of the week, because two equal objects would be different keys. A week
 * without any day in the map gets no row.
 */
export const totalsOfWeeks = (days: ByDay) =>
  [...groupBy(days, ([day]) => toText(weekOf(day))).values()].map((week) => {
    const _id = weekOf(week[0]?.[0] ?? '');
    // The load is divided after the adding: days of 250 and 350 give 600 / 100 = 6.
    const sumOf = (name: keyof Totals) => week.reduce((sum, [, figures]) => sum + figures[name], 0);
    return {
      _id,
      week: `${_id.week}`,
      totalTeamLoad: sumOf('load') / loadDenominator,
      totalDistance: sumOf('totalDistance'),
      accZone4And5: sumOf('accZone4And5'),
      decZone4And5: sumOf('decZone4And5'),
      distanceZone4And5: sumOf('distanceZone4And5'),
    };
  });

export const totalsOfPlayers = (rows: readonly FiguresRow<typeof totals & typeof jumps, 'playerId'>[]) =>
  rows.map(({ key, figures }) => ({
    _id: String(key.playerId),
    traditionalPlayerLoad: figures.load / loadDenominator,
    ...othersOf(figures),
    totalJumps: figures.totalJumps,
    avgMaxJump: figures.avgMaxJump,
    avgJumpHeight: figures.avgJumpHeight,
  }));

/**
 * Gives a row for every asked day, with or without load. `loads` has to reach back `chronicDays` -
 * 1 days before the first of them, or its chronic sum is too small.
 */
export const ratiosOfDays = (days: readonly Day[], loads: Loads) =>
  days.map((day) => {
    const sums = { acute: sumUpTo(loads, day, acuteDays), chronic: sumUpTo(loads, day, chronicDays) };
    const averages = { acuteDaily: sums.acute / acuteDays, chronicDaily: sums.chronic / chronicDays };
    return { formattedDate: textOfDay(day), ...averages, ...compared(sums) };
  });

export const ratiosOfWeeks = (days: readonly Day[], loads: Loads) =>
  [...new Set(days.map(sundayOf))].map((sunday) => {
    const saturday = addDays(sunday, 6);
    // Counted up to Saturday, so in a week that isn't over the days without an entry add 0 and the
    // sums are those so far.
    const sums = { acute: sumUpTo(loads, saturday, 7), chronic: sumUpTo(loads, saturday, 7 * chronicWeeks) };
    return {
      formattedDate: textOfDay(sunday),
      // The week that holds the first of January is week 0, whichever year it begins in.
      weekNumber: Math.floor((dayOfYear(saturday) - 1) / 7),
      acuteWeekly: sums.acute,
      chronicWeekly: sums.chronic / chronicWeeks,
      ...compared(sums),
    };
  });

/** Of so many days, of which the given one is the last. */
function sumUpTo(loads: Loads, last: Day, days: number): number {
  // The last day itself is the first to be added: 7 days go from it back to 6 days before. A day
  // without an entry counts as 0.
  let sum = 0;
  for (let ago = 0; ago < days; ago++) sum += loads.get(addDays(last, -ago)) ?? 0;
  return sum;
}

/**
 * Divides the sums and not the averages: with a load of 10 in each of three weeks the weekly ratio
 * is 10 / 30, about 0.33, and not 1. Without chronic load it is 0, which avoids a division by
 * zero.
 */
const compared = ({ acute, chronic }: { acute: number; chronic: number }) => ({
  ratio: chronic === 0 ? 0 : acute / chronic,
  acuteWeeklySum: acute,
  chronicWeeklySum: chronic,
});

/** The week in which the year begins is its week 0, and whole. */
function weekOf(day: Day) {
  // Saturday decides for all seven days, so no week is split between two years: Sunday 29 December
  // 2024 counts to 2025, as its Saturday is 4 January 2025.
  const saturday = addDays(sundayOf(day), 6);
  return { year: dateOf(saturday).year, week: weekOfYear(saturday) };
}
