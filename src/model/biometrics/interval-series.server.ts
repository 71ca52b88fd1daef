/*
 * Draws charts of a session, of given dates or of the latest days, with the packets grouped into
 * intervals of some minutes. The time zone is found first, as it sets the default range and the
 * labels. Then the packets are selected, the store works out `intervalFigures` for each interval,
 * and `graphsOf` turns the rows into one series for each chart. `graphsOf` relies on the names in
 * `intervalFigures`, so the two must change together.
 */
import { colors } from '../colors';
import { muscles } from '../packets/packet';
import { type Figures, packetFigures } from '../packets/packet-figures.server';
import type { PacketSelection } from '../packets/packet-selection.server';
import type { RangeBoundsRecord } from '../people/day-bounds.server';
import { players } from '../people/records.server';
import { idsOfPlayersIn } from '../people/team-players.server';
import type { Zone } from '../people/time-utils';
import { TimeUtils } from '../people/time-utils.server';
import { type IntervalPointRecord, type IntervalRows, inOrder, intervalOf, labelOf } from './intervals.server';
import { present } from './readings.server';
import { rangeOf } from './selections.server';

/** How load, speed, heart and muscles develop through a session or a day: one point of a chart for each interval. */

interface LoadPoint extends IntervalPointRecord {
  /** The interval's first packet, in milliseconds since 1970. */
  x: number;
  /**
   * The same number as `value`.
   */
  y: number;
}

interface AskedIntervals {
  /**
   * Counts only together with `endDate`, and not at all when a session is given.
   */
  startDate?: Date | undefined;
  endDate?: Date | undefined;
  teamId?: string | undefined;
  playerId?: string | undefined;
  /**
   * Whole minutes from 1 up, otherwise the request fails. More than 60 counts as 60.
   */
  minuteInterval?: number | undefined;
  teamSessionId?: string | undefined;
  /** Only the player's own packets, also of a team or a session. */
  singlePlayer?: boolean | undefined;
}

export async function getStatsForTimePeriodByIntervals({ minuteInterval = 5, ...asked }: AskedIntervals) {
  const { teamId, playerId } = asked;
  // The team's clock goes first. Without a team it is that of the player's coach, for which the
  // player is looked up.
  const whose = teamId ? { teamId } : { coachId: playerId && (await players.get(playerId))?.coach };
  const timezone = await TimeUtils.getTimezone(whose);
  // The default range is handed over as a function, so it is worked out only if neither a session
  // nor both dates are given.
  const rows = await packetFigures({
    of: await selectionOf(asked, () => TimeUtils.getStartEndOfRangeForTimezone({ timezone, numDaysBack: 1 })),
    by: { interval: intervalOf(minuteInterval) },
    figures: intervalFigures,
  });
  return graphsOf(rows, timezone);
}

/** One point a chart for each interval. */
export function graphsOf(rows: IntervalRows<Figures<typeof intervalFigures>>, timezone: Zone) {
  // The rows come in any order, so they are sorted by start before a chart is drawn. The mean of
  // the muscles is added here because two charts need it.
  const intervals = inOrder(rows).map(({ start, figures: found }) => {
    const muscle = meanOfMuscles(found);
    return { ...found, muscle, label: labelOf(start, timezone, 'h:mma') };
  });
  type Interval = (typeof intervals)[number];
  const series = (figure: (interval: Interval) => number | null): IntervalPointRecord[] =>
    intervals.map((interval) => ({ label: interval.label, value: figure(interval), color: colors.blue }));

  // A missing figure stays null, so its point remains with a label but no value. The rate of
  // fatigue differs: intervals whose acceleration is missing or 0 have no point there, so that
  // series can be shorter. With a muscle mean of 12, an acceleration of 300 and a load of 600, it
  // is 12 / 3 = 4, and muscle by load is 12 / 600 = 0.02.
  return {
    speedIntervalGraphArray: series(({ speed }) => speed),
    distanceIntervalGraphArray: series(({ distance }) => distance),
    maxSpeedIntervalGraphArray: series(({ topSpeed }) => topSpeed),
    accIntervalGraphArray: series(({ accelerations }) => accelerations),
    decIntervalGraphArray: series(({ decelerations }) => decelerations),
    jumpIntervalGraphArray: series(({ jumps }) => jumps),
    accAvgIntervalGraphArray: series(({ acceleration }) => acceleration && acceleration / 100),
    rightQuadIntervalGraphArray: series(({ rightQuad }) => rightQuad),
    leftQuadIntervalGraphArray: series(({ leftQuad }) => leftQuad),
    rightHamstringIntervalGraphArray: series(({ rightHamstring }) => rightHamstring),
    leftHamstringIntervalGraphArray: series(({ leftHamstring }) => leftHamstring),
    rightGluteIntervalGraphArray: series(({ rightGlute }) => rightGlute),
    leftGluteIntervalGraphArray: series(({ leftGlute }) => leftGlute),
    heartRateIntervalGraphArray: series(({ heartRate }) => heartRate),
    playerLoadIntervalGraphArray: intervals.map(({ label, load, first }): LoadPoint => {
      const value = load / 100;
      return { label, value, color: colors.blue, x: first ?? 0, y: value };
    }),
    rateOfFatiguentervalGraphArray: intervals.flatMap(({ label, muscle, acceleration }) =>
      acceleration ? { label, value: muscle && muscle / (acceleration / 100), color: colors.blue } : [],
    ),
    milesPerGallonIntervalGraphArray: series(({ muscle, load }) => (muscle === null ? null : muscle / load)),
  };
}

export type IntervalGraphsRecord = ReturnType<typeof graphsOf>;

/**
 * What the store works out for each interval. Each muscle is there twice: the sum for its own
 * chart, and the mean, whose name must end in `Mean` for `meanOfMuscles` to find it.
 */
export const intervalFigures = {
  first: { earliest: '"reportTime"' },
  speed: { mean: present('avgSpeed') },
  distance: { sum: '"totalDistance"' },
  topSpeed: { max: present('maxSpeed') },
  accelerations: { sum: '"numAccelerations"' },
  decelerations: { sum: '"numDecelerations"' },
  jumps: { sum: '"numJumps"' },
  acceleration: { mean: '"avgAcceleration"' },
  heartRate: { mean: present('bpm') },
  load: { sum: '"traditionalPlayerLoad"' },
  rightQuad: { sum: '"rightQuad"' },
  leftQuad: { sum: '"leftQuad"' },
  rightHamstring: { sum: '"rightHamstring"' },
  leftHamstring: { sum: '"leftHamstring"' },
  rightGlute: { sum: '"rightGlute"' },
  leftGlute: { sum: '"leftGlute"' },
  rightQuadMean: { mean: '"rightQuad"' },
  leftQuadMean: { mean: '"leftQuad"' },
  rightHamstringMean: { mean: '"rightHamstring"' },
  leftHamstringMean: { mean: '"leftHamstring"' },
  rightGluteMean: { mean: '"rightGlute"' },
  leftGluteMean: { mean: '"leftGlute"' },
} as const;

/** None without muscle readings. */
function meanOfMuscles(found: Record<`${(typeof muscles)[number]}Mean`, number | null>): number | null {
  const means = muscles.map((muscle) => found[`${muscle}Mean`]).filter((mean) => mean !== null);
  // Divides by the number of muscles, not of means found, so one without readings weighs as 0: a
  // single mean of 12 among six muscles gives 2.
  return means.length > 0 ? means.reduce((sum, mean) => sum + mean, 0) / muscles.length : null;
}

/**
 * Chooses the packets: a session goes before dates, and dates before the default range.
 */
async function selectionOf(
  { startDate, endDate, teamId, playerId, teamSessionId, singlePlayer }: AskedIntervals,
  twoDays: () => Promise<RangeBoundsRecord>,
): Promise<PacketSelection> {
  // With a team, the player narrows the selection only if `singlePlayer` is set; without a team,
  // always.
  const only = playerId && (singlePlayer || !teamId) ? [playerId] : undefined;
  // The stamped team keeps the session of another one out.
  if (teamSessionId) return { teamSessionId, teamId, playerIds: only };
  // Without a player to narrow it, these are the team's players, or nobody if there is no team
  // either.
  const playerIds = only ?? (teamId ? await idsOfPlayersIn(teamId) : []);
  // One date alone is ignored, and the default range applies.
  if (startDate && endDate) return { playerIds, ...rangeOf(startDate, endDate) };
  const { startOfRangeDateObj: from, endOfRangeDateObj: to } = await twoDays();
  return { playerIds, from, to };
}
