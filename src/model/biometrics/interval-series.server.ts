import { Failure } from '../../platform/failure';
import { log } from '../../platform/log.server';
import { matcher } from '../../platform/store/documents';
import { toText } from '../../platform/values';
import { colors } from '../colors';
import type { Expression } from '../expressions.server';
import { muscles } from '../packets/packet';
import { type Figures, packetFigures } from '../packets/packet-figures.server';
import type { PacketSelection } from '../packets/packet-selection.server';
import { isAssistant } from '../people/access';
import { callingUser, openPlayers } from '../people/access.server';
import { coachIdsOf } from '../people/assistants.server';
import { players } from '../people/records.server';
import type { PlayerDoc } from '../people/roster';
import { idsOfPlayersIn } from '../people/team-players.server';
import { type RangeBoundsRecord, type Zone, ZoneTimes } from '../people/time-utils';
import { TimeUtils } from '../people/time-utils.server';
import { headCoachZone } from '../people/zones.server';
import { Team } from '../roster/team.server';
import { present } from './readings.server';
import { rangeOf } from './selections.server';

/** How load, speed, heart and muscles develop through a session or a day: one point of a chart for each interval. */

export interface IntervalPointRecord {
  /** When the interval begins, as the coach's clock shows it. */
  label: string;
  value: number | null;
  color: string;
}

interface LoadPoint extends IntervalPointRecord {
  /** The interval's first packet, in milliseconds since 1970. */
  x: number;
  y: number;
}

/** The mean load of the players in an interval, blue where it belongs to a session. */
export interface MeanLoadPointRecord extends IntervalPointRecord {
  startIntervalTime: Date;
  endIntervalTime: Date;
  x: Date;
  hasCurrentSession: boolean;
}

interface AskedIntervals {
  startDate?: Date | undefined;
  endDate?: Date | undefined;
  teamId?: string | undefined;
  playerId?: string | undefined;
  minuteInterval?: number | undefined;
  teamSessionId?: string | undefined;
  /** Only the player's own packets, also of a team or a session. */
  singlePlayer?: boolean | undefined;
}

export async function getStatsForTimePeriodByIntervals({ minuteInterval = 5, ...asked }: AskedIntervals) {
  const { teamId, playerId } = asked;
  const whose = teamId ? { teamId } : { coachId: playerId && (await players.get(playerId))?.coach };
  const timezone = await TimeUtils.getTimezone(whose);
  const rows = await packetFigures({
    of: await selectionOf(asked, () => TimeUtils.getStartEndOfRangeForTimezone({ timezone, numDaysBack: 1 })),
    by: { interval: intervalOf(minuteInterval) },
    figures: intervalFigures,
  });
  return graphsOf(rows, timezone);
}

/** The figures of intervals, in any order. */
type IntervalRows<F> = readonly { key: { interval: string | number | null }; figures: F }[];

/** One point a chart for each interval. */
export function graphsOf(rows: IntervalRows<Figures<typeof intervalFigures>>, timezone: Zone) {
  const intervals = inOrder(rows).map(({ start, figures: found }) => {
    const muscle = meanOfMuscles(found);
    return { ...found, muscle, label: labelOf(start, timezone, 'h:mma') };
  });
  type Interval = (typeof intervals)[number];
  const series = (figure: (interval: Interval) => number | null): IntervalPointRecord[] =>
    intervals.map((interval) => ({ label: interval.label, value: figure(interval), color: colors.blue }));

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
  return means.length > 0 ? means.reduce((sum, mean) => sum + mean, 0) / muscles.length : null;
}

async function selectionOf(
  { startDate, endDate, teamId, playerId, teamSessionId, singlePlayer }: AskedIntervals,
  twoDays: () => Promise<RangeBoundsRecord>,
): Promise<PacketSelection> {
  const only = playerId && (singlePlayer || !teamId) ? [playerId] : undefined;
  // The stamped team keeps the session of another one out.
  if (teamSessionId) return { teamSessionId, teamId, playerIds: only };
  const playerIds = only ?? (teamId ? await idsOfPlayersIn(teamId) : []);
  if (startDate && endDate) return { playerIds, ...rangeOf(startDate, endDate) };
  const { startOfRangeDateObj: from, endOfRangeDateObj: to } = await twoDays();
  return { playerIds, from, to };
}

interface AskedMeanLoad {
  teamId: string;
  startDate?: Date | undefined;
  endDate?: Date | undefined;
  minuteInterval?: number | undefined;
  /** The players of all teams of the calling coach. */
  includeAllTeams?: boolean | undefined;
  /** Whether packets are found by who wore the transmitter, or by who has it now. */
  queryMode?: 'playerId' | 'transmitterId' | undefined;
  excludedTransmitters?: readonly string[] | undefined;
  selectedPlayerIds?: readonly string[] | undefined;
}

export async function getRpeLoadForTeamByInterval(asked: AskedMeanLoad): Promise<MeanLoadPointRecord[]> {
  log.info(`getRpeLoadForTeamByInterval ${toText(asked)}`);
  const { teamId, minuteInterval = 5 } = asked;
  const timezone = await headCoachZone(teamId);
  const today = ZoneTimes.getStartEndOfRangeForTimezone({ timezone });
  const { startDate = today.startOfRangeDateObj, endDate = today.endOfRangeDateObj } = asked;
  const rows = await packetFigures({
    of: { ...(await wearersOf(asked)), ...rangeOf(startDate, endDate) },
    by: { interval: intervalOf(minuteInterval) },
    figures: loadFigures,
  });
  return meanLoadsOf(rows, timezone);
}

export const loadFigures = {
  playerIds: { distinct: '"playerId"' },
  load: { sum: '"traditionalPlayerLoad"' },
  first: { earliest: '"reportTime"' },
  last: { latest: '"reportTime"' },
  inSession: { count: '"teamSessionId" is not null' },
} as const;

export function meanLoadsOf(rows: IntervalRows<Figures<typeof loadFigures>>, timezone: Zone): MeanLoadPointRecord[] {
  return inOrder(rows).map(({ start, figures: { playerIds, load, first, last, inSession } }) => {
    const startIntervalTime = new Date(first ?? start);
    return {
      label: labelOf(start, timezone, 'h:mma').replace('am', '').replace('pm', 'p'),
      value: load / (playerIds.length || 1) / 100,
      color: inSession > 0 ? colors.blue : colors.grey,
      startIntervalTime,
      endIntervalTime: new Date(last ?? start),
      x: startIntervalTime,
      hasCurrentSession: inSession > 0,
    };
  });
}

/**
 * Never anybody beyond the teams of the calling coach, who leaves out only players whom it sees: what is missing without one of
 * the others would be that one's own load.
 */
async function wearersOf({
  teamId,
  includeAllTeams,
  queryMode = 'playerId',
  excludedTransmitters = [],
  selectedPlayerIds = [],
}: AskedMeanLoad): Promise<PacketSelection> {
  const user = await callingUser();
  const everywhere = Boolean(includeAllTeams && user);
  const teamIds = everywhere ? (await Team.getTeamsForCoach({ coachId: user?._id })).map(({ _id }) => _id) : [teamId];
  const onTeams = { teams: { $in: teamIds } };
  const isSeen = matcher(isAssistant(user) ? await openPlayers(user) : {});
  const isIncluded = (player: PlayerDoc) =>
    !player.transmitterId || !excludedTransmitters.includes(player.transmitterId) || !isSeen(player);

  if (queryMode === 'transmitterId') {
    const roster = await players.find(onTeams);
    const wearers = everywhere ? roster.filter(isIncluded) : roster;
    return {
      playerIds: roster.map(({ _id }) => _id),
      transmitterIds: wearers.flatMap(({ transmitterId }) => transmitterId || []),
      orNobodyFrom: await coachIdsOf(teamIds),
    };
  }
  if (!everywhere && selectedPlayerIds.length > 0) {
    const open = user ? [await openPlayers(user)] : [];
    const selected = await players.find({ $and: [{ _id: { $in: [...selectedPlayerIds] } }, ...open] });
    return { playerIds: selected.map(({ _id }) => _id) };
  }
  return { playerIds: (await players.find(onTeams)).filter(isIncluded).map(({ _id }) => _id) };
}

/** The start of a packet's interval, in seconds since 1970. Each hour begins a new one. */
export function intervalOf(minutes: number): Expression {
  if (!Number.isInteger(minutes) || minutes < 1) throw new Failure('invalid-interval', 'An interval is whole minutes');
  const length = Math.min(minutes, 60) * 60;
  const seconds = `date_part('epoch', "reportTime")`;
  // Those that divide the hour, as nearly all do, need no look at where it begins.
  if (3600 % length === 0) return `(floor(${seconds} / ${length}) * ${length})`;
  return `(floor(${seconds})::bigint - floor(${seconds})::bigint % 3600 % ${length})::float8`;
}

const inOrder = <F>(rows: IntervalRows<F>) =>
  rows.map(({ key, figures }) => ({ start: Number(key.interval) * 1000, figures })).sort((a, b) => a.start - b.start);

/** The local time of the interval itself, also when the clocks have changed since. */
const labelOf = (start: number, timezone: Zone, dateFormatStr: string): string =>
  TimeUtils.getDateStringForTimezone({ timezone, dateObj: new Date(start), dateFormatStr });
