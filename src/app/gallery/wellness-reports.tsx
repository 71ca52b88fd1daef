/*
 * Builds whole daily and weekly wellness reports from a squad and renders them with the views for
 * generated reports. dailyOf and weeklyOf do the assembling, and smaller builders supply players,
 * averages, scatter points and scores. All chance figures depend on a seed, mostly the player's or
 * the group's position, so a report comes out the same each time. Certain seeds are picked out for
 * special cases, such as a player without a score, so that they turn up in every squad that is big
 * enough.
 */
import { wellnessColor } from '../../model/reports/status-colors';
import type { AverageStats, ScatterSeries, WellnessPlayer } from '../../model/reports/wellness-report';
import type { ReportsWeeklyDataDoc } from '../../model/reports/wellness-weekly-report';
import { daysAfter } from '../../platform/time/spans';
import { dayOf } from '../../platform/time/zones';
import { type DailyReport, GeneratedDailyReportsView } from '../../screens/reports/wellness/daily-report';
import { GeneratedWeeklyReportsView } from '../../screens/reports/wellness/weekly-report';
import { chance } from './figures';
import type { Examples } from './gallery';
import { type MadePlayer, type Squad, squads } from './squads';

const reportDate = '2026-03-11';
/**
 * All other dates in the reports are counted from this moment, and the views get the plain day
 * next to it.
 */
const created = new Date(`${reportDate}T05:00:00Z`);

/**
 * Picked by seed % 4, so every second player has a comment, by turns a short one and one that
 * needs several lines.
 */
const comments = [
  undefined,
  'Slept badly, but the knee is fine.',
  undefined,
  'My left hamstring felt tight from the second drill on, and it was worse in the sprints at the end of the practice. I iced it.',
];

/**
 * Seed 4 has no score (NaN), seed 5 only the last question, and seeds 1, 7, 13 and so on a score
 * of 0 with a warning. Others score from 0.2 to 1. Seed 7, for instance, has both the warning and
 * the long comment, as 7 % 6 is 1 and 7 % 4 is 3. Spreading false or undefined adds nothing, so
 * players without a warning or comment lack the key altogether.
 */
const playerOf = ({ _id, lastName, seed }: MadePlayer): WellnessPlayer => ({
  _id,
  lastName,
  coach: 'coach',
  teams: ['team'],
  created,
  playerColor: wellnessColor(seed === 4 ? Number.NaN : seed % 6 === 1 ? 0 : 0.2 + 0.8 * chance(seed)),
  playerScoresArr: ['Sleep (hrs)', 'Nutrition', 'Practice Difficulty']
    .slice(seed === 5 ? 2 : 0)
    .map((reportLabel, at) => ({
      _id: reportLabel,
      reportLabel,
      questionColor: wellnessColor(0.2 + 0.8 * chance(seed + 100 * at)),
    })),
  ...(seed % 6 === 1 && { coachWarning: 'TODAY: Soreness' }),
  ...(comments[seed % 4] && { playerComment: comments[seed % 4] }),
});

function statsOf(seed: number): AverageStats {
  // Takes four seeds in a row, so callers that want unrelated figures must keep theirs at least
  // four apart; the groups below use steps of ten. There are always four results, and the "?? 0"
  // further down never comes into play.
  const [one, three, seven, twentyOne] = [0, 1, 2, 3].map((at) => 0.3 + 0.6 * chance(seed + at));
  return {
    oneDayAverage: one ?? 0,
    threeDayAverage: three ?? 0,
    sevenDayAverage: seven ?? 0,
    twentyOneDayAverage: twentyOne ?? 0,
    oneDayAverageColor: wellnessColor(one),
    threeDayAverageColor: wellnessColor(three),
    sevenDayAverageColor: wellnessColor(seven),
    twentyOneDayAverageColor: wellnessColor(twentyOne),
  };
}

/**
 * Points fall within 0.3 of the centre. A count of 0, as for a squad without groups, still gives
 * one series, with no values in it.
 */
const scattered = (key: string, count: number): ScatterSeries => [
  {
    key,
    color: '#000',
    values: Array.from({ length: count }, (_, seed) => ({
      x: 0.6 * (chance(seed + 7) - 0.5),
      y: 0.6 * (chance(seed + 70) - 0.5),
      size: 1,
      shape: 'circle',
    })),
  },
];

/**
 * Runs from that many days before the report up to the day before it, oldest first, with scores
 * between -2 and 2.
 */
const zScores = (days: number, seed: number) =>
  Array.from({ length: days }, (_, day) => ({
    score: 4 * (chance(seed + day) - 0.5),
    zScoreDate: daysAfter(created, day - days),
  }));

/**
 * Green takes what rounding leaves over, so the three always add up to the whole: 25 players make
 * 4 red, 8 yellow and 13 green, and 3 players make 0, 1 and 2.
 */
const countsOf = ({ length }: readonly unknown[]) => ({
  allCount: length,
  redCount: Math.floor(length / 6),
  yellowCount: Math.floor(length / 3),
  greenCount: length - Math.floor(length / 6) - Math.floor(length / 3),
});

/**
 * Players go through playerOf twice, for the team and within their group. Because only the seed
 * decides, both places show the same colours and comments.
 */
const dailyOf = ({ players, groups }: Squad): DailyReport => ({
  teamStats: { ...statsOf(3), teamStatus: 0.66, teamStatusColor: wellnessColor(0.66) },
  teamBreakdown: countsOf(players),
  bodyScoreGroup: zScores(7, 1),
  mindScoreGroup: zScores(7, 31),
  playersVsTeamScatterPlotData: scattered('players-vs-team', players.length),
  groupsVsTeamScatterPlotData: scattered('groups-vs-team', groups.length),
  teamPlayerDocsWithMoreStats: players.map(playerOf),
  teamGroupsWithPlayerDocs: groups.map(({ _id, groupName, players: own }, index) => ({
    _id,
    groupName,
    teams: ['team'],
    players: own.map(playerOf),
    groupStats: statsOf(10 * index),
  })),
});

const labels = ['Sleep (hrs)', 'Nutrition', 'Practice Difficulty', 'Muscle Soreness'];

/**
 * Only the second group has a Nutrition of 0, and a squad without groups gets an empty analysis.
 * The percentages cover a rise, a fall and no change.
 */
const weeklyOf = ({ players, groups }: Squad): ReportsWeeklyDataDoc => ({
  _id: 'week',
  teamId: 'team',
  reportDate: created,
  timezone: 'America/New_York',
  teamBreakdown: countsOf(players),
  currentWeekParticipation: 0.29,
  changeParticipationFromLastWeek: -0.123,
  teamStatus: [{ _id: null, teamAVG: 0.55 }],
  teamStatusColor: wellnessColor(0.55),
  positionalAnalysisGroups: groups.map(({ groupName }, index) => ({
    name: groupName,
    'Sleep (hrs)': 3.4,
    Nutrition: index === 1 ? 0 : 4.1,
    Stress: 2.9,
    'Practice Difficulty': 3,
  })),
  reportZscores: labels.map((reportLabel, index) => ({
    chartId: `graph_${index}`,
    questionId: `${index}`,
    graphData: {
      zScores: zScores(8, 10 * index),
      questionDoc: { _id: `${index}`, reportLabel, label: reportLabel, type: 'scale', weight: 1 },
    },
    percentWeeklyChange: [12.6, -3, 4.4, 0][index] ?? 0,
  })),
  analysisGraphsArr: [0, 1, 2, 3].map((index) => {
    const answers = (seed: number) =>
      Array.from({ length: 7 }, (_, day) => {
        // The seven days end the day before the report. Value, day name, date and milliseconds
        // below all describe this one moment.
        const date = daysAfter(created, day - 7);
        return { value: 2 + 2.5 * chance(seed + day), day: dayOf(date, 'UTC'), date, numDate: date.getTime() };
      });
    // Pairs each label with the next, and the remainder wraps the last round to the first: Muscle
    // Soreness goes with Sleep (hrs). Both indexes stay within 0 to 3, so the empty defaults only
    // satisfy the types.
    const [questionALabel = '', questionBLabel = ''] = [labels[index], labels[(index + 1) % 4]];
    return {
      questionIdA: questionALabel,
      questionIdB: questionBLabel,
      corr: 0.9,
      questionALabel,
      questionBLabel,
      questionAGraphData: answers(index),
      questionBGraphData: answers(index + 50),
      questionAAnswers: [],
      questionBAnswers: [],
    };
  }),
});

/** The week before had no answers, and no two questions moved together. */
const firstWeek: ReportsWeeklyDataDoc = {
  ...weeklyOf(squads.small),
  changeParticipationFromLastWeek: Number.NaN,
  analysisGraphsArr: [],
  reportZscores: weeklyOf(squads.small)
    .reportZscores.slice(0, 3)
    .map((entry) => ({ ...entry, percentWeeklyChange: 'N/A' })),
};

const daily = (squad: Squad) => (
  <GeneratedDailyReportsView report={dailyOf(squad)} teamName={squad.teamName} reportDate={reportDate} />
);
/**
 * The default is worked out on each call from the squad given, so only a report with something
 * unusual has to be passed in.
 */
const weekly = (squad: Squad, report = weeklyOf(squad)) => (
  <GeneratedWeeklyReportsView report={report} teamName={squad.teamName} reportDate={reportDate} />
);

/**
 * All reports are built when the module loads, not when one is opened. The empty report shows the
 * daily view with every field absent.
 */
export const examples: Examples = {
  'a day': daily(squads.usual),
  'a day of 60': daily(squads.large),
  'a day of 3': daily(squads.small),
  'a day of 15 groups': daily(squads.scattered),
  'a day without answers': <GeneratedDailyReportsView report={{}} teamName="Harbor City" reportDate={reportDate} />,
  'a week': weekly(squads.usual),
  'a week of 60': weekly(squads.large),
  'a first week of 3': weekly(squads.small, firstWeek),
};
