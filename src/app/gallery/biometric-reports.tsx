/*
 * Makes up biometric reports and renders them on the report screens as a set of labelled examples.
 * statsOf turns a seed into the figures of one player or a whole team; reportOf joins these with
 * interval graphs, player lists and, for a session, its drills, while weekOf builds the weekly
 * report separately. Dates are fixed and variation comes from seeds, so nothing here depends on
 * the current time. The elements in `examples` are created once, when the module loads.
 */
import type { IntervalPointRecord } from '../../model/biometrics/intervals.server';
import type { PeriodStatsRecord } from '../../model/biometrics/period-stats.server';
import type { BiometricReport, MeasuredPlayer } from '../../model/reports/biometric-report';
import type { BiometricWeeklyReport } from '../../model/reports/biometric-weekly-report';
import { biometricColor } from '../../model/reports/status-colors';
import { CalyxaReport } from '../../screens/reports/biometric/calyxa-report';
import { CalyxaWeeklyReport } from '../../screens/reports/biometric/calyxa-weekly-report';
import { HalvexReport } from '../../screens/reports/biometric/halvex-report';
import { colors } from '../../ui/colors';
import { chance, wave } from './figures';
import type { Examples } from './gallery';
import { type MadePlayer, type Squad, squads } from './squads';

/**
 * Half past five in the afternoon in New York, where daylight saving time already applies on this
 * date. The labels of the interval graphs start at the same time.
 */
const startedAt = new Date('2026-03-11T21:30:00Z');
const completedAt = new Date('2026-03-11T23:04:20Z');
const created = startedAt;
const timezone = 'America/New_York';

type Zone = 'One' | 'Two' | 'Three' | 'Four' | 'Five';
/**
 * The order matters, because zonesOf divides by the square of a zone's place, counted from one. A
 * `most` of 100 becomes 100, 25, 11.11, 6.25 and 4.
 */
const zones: readonly Zone[] = ['One', 'Two', 'Three', 'Four', 'Five'];

/** Most of it in the lower zones. */
const zonesOf = <Name extends string>(name: Name, most: number) =>
  Object.fromEntries(
    zones.map((zone, index) => [name + zone, Math.round((100 * most) / (index + 1) ** 2) / 100]),
  ) as Record<`${Name}${Zone}`, number>;

/** What so many players do together. */
function statsOf(seed: number, players = 1): PeriodStatsRecord {
  // The common scale of most sums below. It grows with the number of players, so averages per
  // player divide by `players` again, while fixed values such as maxSpeed ignore it.
  const much = players * (0.4 + chance(seed));
  // Decelerations and the totals are derived from these counts so that they agree. With `much` at
  // 1, 6 high accelerations go with round(4.8) = 5 decelerations and a total of round(10.8) = 11.
  const counts = { high: Math.round(6 * much), medium: Math.round(24 * much), low: Math.round(70 * much) };
  // One load feeds three fields: teamRpeLoad holds a hundred times it, traditionalPlayerLoad
  // rounds it to two decimals, and the team average divides it by the players.
  const load = 210.37 * much;
  return {
    ...zonesOf('distanceZone', 1.9 * much),
    ...zonesOf('speedZone', 2400 * much),
    ...zonesOf('jumpZone', 0.5),
    ...zonesOf('positiveAccelerationZone', Math.round(60 * much)),
    ...zonesOf('decelerationZone', Math.round(50 * much)),
    totalDistance: 2.9 * much,
    teamRpeLoad: 100 * load,
    averageSpeed: 1.2 + chance(seed),
    speedGraphArray: [],
    maxSpeed: 8.4,
    avgMaxSpeed: 5 + 2 * chance(seed + 5),
    totalTime: 5_400_000,
    totalSpeedTime: 5400,
    averageJumpHeight: 9 * chance(seed),
    maxJumpHeight: 18 * chance(seed),
    averageJumpHeightGraphArray: [],
    numJumps: seed % 7 === 3 ? 0 : Math.round(20 * much),
    numAccelerations: 90,
    avgNumAccelerations: 3,
    avgNumDecelerations: 3,
    avgAcceleration: 1.4,
    avgDeceleration: 1.3,
    maxAcceleration: 4.1,
    maxDeceleration: 3.9,
    positiveAccelerationTrendGraph: [],
    traditionalPlayerLoad: Math.round(100 * load) / 100,
    traditionalPlayerLoadTeamAvg: load / players,
    avgTeamAccelerationZ45: Math.round((8 * much) / players),
    avgTeamDecelerationsZ45: Math.round((6 * much) / players),
    avgTeamDistanceZ45: (0.2 * much) / players,
    highAccelerations: counts.high,
    mediumAccelerations: counts.medium,
    lowAccelerations: counts.low,
    highDecelerations: Math.round(0.8 * counts.high),
    mediumDecelerations: Math.round(0.9 * counts.medium),
    lowDecelerations: counts.low,
    totalHighAccelDecel: Math.round(1.8 * counts.high),
    totalMediumAccelDecel: Math.round(1.9 * counts.medium),
    totalLowAccelDecel: 2 * counts.low,
    internalLoad: 180 * chance(seed + 3),
  };
}

/**
 * Seeds such as 4 and 12 leave playerHealthColor out, which shows a player without a status. Seeds
 * such as 3 and 10 get no jumps from statsOf. As all figures come from the seed, a player has the
 * same ones in the full list and in a group.
 */
const measured = ({ _id, lastName, seed }: MadePlayer): MeasuredPlayer => ({
  _id,
  lastName,
  coach: 'coach',
  teams: ['team'],
  created,
  ...(seed % 8 !== 4 && { playerHealthColor: biometricColor(0.4 + 0.8 * chance(seed)) }),
  biometricData: statsOf(seed),
});

/** Every five minutes from half past five on. */
const every5Minutes = (count: number, to: number, seed = 0): IntervalPointRecord[] =>
  wave(count, 0, to, seed).map((value, index) => {
    // Counted from five o'clock: index 0 gives 30 and the label 5:30p, index 6 gives 60 and 6:00p.
    // The first two points are grey and the rest blue.
    const minutes = 30 + 5 * index;
    return {
      label: `${5 + Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}p`,
      value,
      color: index < 2 ? colors.grey : colors.blue,
    };
  });

/**
 * Names repeat when a session has more drills than these five: the sixth is 'Warm-up' again.
 */
const drills = ['Warm-up', 'Passing', 'High press 7v7', 'Set pieces', 'Small-sided game with floaters'];

/**
 * Covers uneven drills on purpose of display: the fourth has a duration of 0, and the second,
 * fifth, eighth and so on carry a long note. The others grow by 40 seconds a place, from 700 for
 * the first. Totals scale with the number of players, and every player takes part in every drill.
 */
const tagsOf = (count: number, players: readonly MadePlayer[]) =>
  Array.from({ length: count }, (_, sequence) => ({
    ...zonesOf('positiveAccelerationZone', 120),
    ...zonesOf('decelerationZone', 100),
    _id: `tag${sequence}`,
    name: drills[sequence % drills.length] ?? '',
    sequence,
    actualDurationSecs: sequence === 3 ? 0 : 700 + 40 * sequence,
    ...(sequence % 3 === 1 && {
      notes: 'Two touches, then three. Whoever loses the ball goes into the middle until it is won back.',
    }),
    totalActiveTime: 420_000 * players.length,
    traditionalPlayerLoad: 34.5 * players.length,
    totalDistance: 0.4 * players.length,
    averageSpeed: 1.9,
    countJumps: 2 * players.length,
    playerIds: players.map(({ _id }) => _id),
  }));

/**
 * What an example may vary; reportOf fills in the rest.
 */
interface Made {
  squad: Squad;
  /** A day has none. */
  tags?: number;
  /**
   * How many points each filled graph has, five minutes apart. The default of 20 runs from 5:30p
   * to 7:05p.
   */
  intervals?: number;
  /**
   * Miles and mph if left out.
   */
  metrics?: BiometricReport['teamMetrics'];
}

/**
 * Graphs that stay empty in these reports. The spread in reportOf copies only the references, so
 * all reports share these arrays and they must not be changed in place.
 */
const noIntervals = {
  distanceIntervalGraphArray: [],
  maxSpeedIntervalGraphArray: [],
  jumpIntervalGraphArray: [],
  accAvgIntervalGraphArray: [],
  rightQuadIntervalGraphArray: [],
  leftQuadIntervalGraphArray: [],
  rightHamstringIntervalGraphArray: [],
  leftHamstringIntervalGraphArray: [],
  rightGluteIntervalGraphArray: [],
  leftGluteIntervalGraphArray: [],
  heartRateIntervalGraphArray: [],
  playerLoadIntervalGraphArray: [],
  rateOfFatiguentervalGraphArray: [],
  milesPerGallonIntervalGraphArray: [],
};

/**
 * Whether `tags` is given decides the kind of report. Without it teamSessionId is null and
 * teamSessionTagData is absent, which makes it a day; with a number, even 0, it is a session with
 * that many drills.
 */
function reportOf({ squad: { players, groups }, tags, intervals = 20, metrics }: Made): BiometricReport {
  // Green takes what is left, so the three counts add up to allCount: 60 players give 10, 20 and
  // 30, and 3 players give 0, 1 and 2. The counts follow from the size of the squad alone, not
  // from the colors that `measured` gives to single players.
  const [redCount, yellowCount] = [Math.floor(players.length / 6), Math.floor(players.length / 3)];
  return {
    ...statsOf(9, players.length),
    ...noIntervals,
    _id: 'report',
    teamId: 'team',
    teamSessionId: tags === undefined ? null : 'session',
    reportDate: startedAt,
    timezone,
    teamMetrics: metrics ?? { distance: 'miles', speed: 'mph' },
    biometricReportType: 'practice',
    avgPlayerDistance: 2.64,
    currentTeamLoad: 4400,
    teamStatus: 0.9,
    teamStatusColor: biometricColor(0.9),
    allCount: players.length,
    redCount,
    yellowCount,
    greenCount: players.length - redCount - yellowCount,
    teamRpeLoadArray: every5Minutes(intervals, 24),
    speedIntervalGraphArray: every5Minutes(intervals, 4, 2),
    accIntervalGraphArray: every5Minutes(intervals, 90, 3).map((point) => ({
      ...point,
      value: Math.round(point.value ?? 0),
    })),
    decIntervalGraphArray: every5Minutes(intervals, 70, 4).map((point) => ({
      ...point,
      value: Math.round(point.value ?? 0),
    })),
    allPlayerDocsWithBiometricData: players.map(measured),
    teamGroupsWithPlayerDocs: groups.map(({ players: own, ...group }) => ({
      ...group,
      teams: ['team'],
      players: own.map(measured),
    })),
    ...(tags !== undefined && {
      teamSessionTagData: {
        teamSession: {
          _id: 'session',
          teamId: 'team',
          date: startedAt,
          notes: 'Pressing high after the break, then set pieces',
          startedAt,
          completedAt,
          actualTotalDurationSecs: 4520,
        },
        tags: tagsOf(tags, players),
        playerCount: players.length,
        playerTeamSessionData: {
          ...zonesOf('positiveAccelerationZone', 120),
          ...zonesOf('decelerationZone', 100),
          totalDistance: 60,
          totalTime: 1,
          totalActiveTime: 3_000_000 * players.length,
          totalActiveLoad: 1,
          averageSpeed: 1.6,
          countJumps: 1,
          traditionalPlayerLoad: 1,
          explosiveMovements: 1,
          highSpeedDistance: 1,
        },
      },
    }),
  };
}

/**
 * Shared by every section of the weekly report, whatever span its own figures stand for.
 */
const range = { teamSessionTypes: null, startDate: startedAt, endDate: completedAt };

/**
 * The seed may be a player's, or the index of a day or week; equal seeds give equal totals. Both
 * distances use the same draw, so the one in zones 4 and 5 is a twelfth of the whole.
 */
const totalsOf = (seed: number) => ({
  totalDistance: 60 * chance(seed),
  totalTeamLoad: 4200.57 * chance(seed),
  accZone4And5: Math.round(190 * chance(seed + 1)),
  decZone4And5: Math.round(170 * chance(seed + 2)),
  distanceZone4And5: 5 * chance(seed),
});

/**
 * With a single week there is no past to compare with: practiceAndGame has no stats, the daily
 * chronic loads and ratios are 0, and only the last two days remain in the daily graph. Week
 * numbers end at 10, so four weeks are 7 to 10. The first player is missing from perPlayerData but
 * present in playerDocs, which gives the screen a player without figures.
 */
const weekOf = ({ players }: Squad, weeks: number): BiometricWeeklyReport => ({
  _id: 'week',
  teamId: 'team',
  coachId: 'coach',
  timezone,
  teamMetrics: { distance: 'yards', speed: 'mph' },
  reportDate: new Date('2026-03-11T04:00:00Z'),
  practiceOnly: { ...range, hasStats: true, ...totalsOf(3), weeklyPlayerLoad: 18_231.4 },
  practiceAndGame:
    weeks > 1
      ? { ...range, hasStats: true, ...totalsOf(7), weeklyPlayerLoad: 23_911.02 }
      : { ...range, hasStats: false },
  perPlayerData: {
    ...range,
    playerData: players.slice(1).map(({ _id, seed }) => ({ _id, ...totalsOf(seed), traditionalPlayerLoad: 200 })),
  },
  acuteChronicAverages: {
    ...range,
    ratios: Array.from({ length: 7 }, (_, day) => ({
      formattedDate: `03/${String(5 + day).padStart(2, '0')}/2026`,
      acuteDaily: 900 * chance(day),
      chronicDaily: weeks > 1 ? 800 * chance(day + 9) : 0,
      ratio: weeks > 1 ? 0.7 + chance(day) : 0,
    })),
  },
  acuteChronicWeeklyAverages: {
    ...range,
    ratios: Array.from({ length: weeks }, (_, week) => ({
      formattedDate: '',
      weekNumber: 11 - weeks + week,
      acuteWeekly: 6200 * chance(week),
      chronicWeekly: 6000 * chance(week + 9),
      ratio: 0.7 + chance(week),
    })),
  },
  teamByDayGraphData: ['3/4/26', '3/5/26', '3/6/26', '3/7/26', '3/9/26', '3/10/26', '3/11/26']
    .slice(weeks > 1 ? 0 : 5)
    .map((date, day) => ({ date, ...totalsOf(day) })),
  teamByWeekGraphData: Array.from({ length: weeks }, (_, week) => ({
    week: `${11 - weeks + week}`,
    ...totalsOf(week),
  })),
  playerDocs: players.map(({ _id, lastName }) => ({
    _id,
    lastName,
    coach: 'coach',
    teams: ['team'],
    created,
    biometrics: {},
  })),
});

/**
 * Both screens for a session or day take the same report from reportOf, so their examples differ
 * only in what is asked of it.
 */
const calyxa = (made: Made) => <CalyxaReport report={reportOf(made)} teamName={made.squad.teamName} />;
const halvex = (made: Made) => <HalvexReport report={reportOf(made)} teamName={made.squad.teamName} />;
const weekly = (squad: Squad, weeks: number) => (
  <CalyxaWeeklyReport report={weekOf(squad, weeks)} teamName={squad.teamName} />
);

/**
 * The squads range from 3 players to 60, with and without drills. Some entries stretch one thing
 * further: 16 drills with other units, 200 intervals, many groups, or a first week without
 * history.
 */
export const examples: Examples = {
  'Calyxa, a session': calyxa({ squad: squads.usual, tags: 5 }),
  'Calyxa, a session of 60': calyxa({ squad: squads.large, tags: 16, metrics: { distance: 'yards', speed: 'kph' } }),
  'Calyxa, a day of 3': calyxa({ squad: squads.small, intervals: 200 }),
  'Calyxa, a day of 15 groups': calyxa({ squad: squads.scattered }),
  'Halvex, a session': halvex({ squad: squads.usual, tags: 5 }),
  'Halvex, a day of 60': halvex({ squad: squads.large }),
  'Calyxa, a week': weekly(squads.usual, 4),
  'Calyxa, a week of 60': weekly(squads.large, 4),
  'Calyxa, a first week of 3': weekly(squads.small, 1),
};
