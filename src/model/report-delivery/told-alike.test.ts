/*
 * Seeds a month of answers, lets the application work out its figures from them, and compares
 * these with a second calculation. The set-up notes what it stores in `given` and `weights`, and
 * the helpers below it recount shares, warnings and colors from these two alone. Both are empty
 * until `beforeAll` has run, so the helpers are of use just inside the tests. The tests read the
 * stored figures and change nothing, which lets them share one set-up for a zone.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { clockIn, dayBefore, mean, zScoreOfLast } from '../../../test/recount';
import { useSettingsOf } from '../../../test/settings';
import { useStore } from '../../../test/store';
import { Dice } from '../../platform/dice';
import { colors } from '../colors';
import { groups, players, users } from '../people/records.server';
import type { HealthColor, PlayerDoc } from '../people/roster';
import { ReportsData } from '../reports/wellness-report.server';
import { ReportsWeeklyData } from '../reports/wellness-weekly-report.server';
import { passDays } from '../scores/passing-days.server';
import { createInitialSurveys } from '../surveys/initial-surveys.server';
import { questions, responses, surveyInstances, surveys } from '../surveys/records.server';
import type { ResponseDoc, SurveyDoc, SurveyInstanceDoc } from '../surveys/surveys';
import { GroupScores } from '../wellness/group-scores.server';
import { TeamScores } from '../wellness/team-scores.server';
import { TeamStats } from '../wellness/team-stats.server';
import { knownOf, reportOf } from './report-runs.server';

/**
 * A day and a week of a team that answers unevenly, as its coach reads of them at seven the next morning: in the mail, on the
 * first screen, on the players' cards, in tables and in files. Everything is worked out a second time from the answers, one
 * by one, in the plainest way.
 */
useSettingsOf({ SEND_EXTERNAL_EMAIL: 'true' });
useStore();
useClubs();

/**
 * One player's copy of one survey on one day, whether or not it was filled in.
 */
interface Given {
  playerId: string;
  survey: SurveyDoc;
  /** The day on the team's clocks. */
  day: string;
  /**
   * If false, `answers` still has the questions' names, but with undefined as their values. Sums
   * must therefore leave such entries out, or they become NaN.
   */
  complete: boolean;
  /** By the question's name, in the order in which they are asked. */
  answers: Record<string, number>;
}

/**
 * The place in this list matters: it decides who is well, how late somebody answers, and the order
 * in which cards are expected.
 */
const team = ['ada', 'bo', 'cy', 'di', 'ed', 'flo', 'gus', 'hal'];
/** The first half is well, and the others have bad days. */
const answerOf = (playerId: string, dice: Dice) =>
  team.indexOf(playerId) < 4 ? 3 + Math.floor(3 * dice.next()) : 1 + Math.floor(4 * dice.next());
/**
 * Days ago, the oldest first. A survey with a type runs from 30 down to 0 without 4, which makes
 * 30 days; the coach's own has no type and gives 2, 1 and 0.
 */
const daysOf = ({ surveyType }: SurveyDoc): number[] =>
  Array.from({ length: surveyType ? 31 : 3 }, (_, place) => (surveyType ? 30 : 2) - place).filter((ago) => ago !== 4);
/** How many days ago who has stopped answered for the last time. */
const stopped: Readonly<Record<string, number>> = { gus: 3, hal: 12 };

// Both instants are seven in the morning of November 12 on the local clocks, at UTC-5 and UTC+13.
// In UTC the second still falls on the 11th, so a day taken from UTC instead of the zone would
// show.
describe.each([
  ['America/New_York', '2026-11-12T12:00:00Z'],
  ['Pacific/Auckland', '2026-11-11T18:00:00Z'],
])('wellness of a team in %s', (zone, now) => {
  const clock = clockIn(zone);
  const day = '2026-11-11';
  const given: Given[] = [];
  // By the name that answers go by: a question's `reportLabel`, or its `label` if it has none.
  const weights = new Map<string, { weight: number; group?: string | undefined }>();
  const of = { teamId: 'lions', coachId: 'ann' };

  beforeAll(async () => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(now) });
    await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': zone } });
    // The club's own players would add to the counts, so the eight of `team` take their place.
    await players.remove({});
    await players.insertMany(
      team.map((_id) => ({ _id, firstName: _id, lastName: _id, coach: 'ann', teams: ['lions'], created: new Date(0) })),
    );
    await groups.updateOne({ _id: 'cubs' }, { $set: { players: ['ada', 'bo', 'gus'] } });
    await createInitialSurveys({ ...of, localTimeZone: zone });
    // The weights are 1 and 2, hence the three by which `scoreOf` divides. The second question has
    // no group: it counts in the total, but in neither body nor mind.
    const asked = ['How is your knee?', 'Is your back stiff?'].map((label, place) => ({
      label,
      type: 'likert',
      weight: place + 1,
      ...(place === 0 && { questionGroup: 'body' }),
    }));
    // Has no `surveyType`, by which `daysOf` and `scoreOf` tell the coach's own survey from the
    // others.
    const joints = { title: 'Joints', questions: await questions.insertMany(asked), ...of, coach: 'ann' };
    await surveys.insert(joints);
    await surveys.updateMany({}, { $set: { enableAutoSend: true } });
    // Has to come after all the surveys are made and before the first `scoresOf`, since a name
    // without a weight counts as 0.
    for (const { label, reportLabel = label, weight, questionGroup } of await questions.find()) {
      weights.set(reportLabel, { weight, group: questionGroup });
    }
    // One row of throws serves the whole set-up, so another player, survey or order of the loops
    // changes the answers that follow.
    const dice = new Dice(3);
    const instances: SurveyInstanceDoc[] = [];
    const stored: Omit<ResponseDoc, '_id'>[] = [];
    for (const survey of await surveys.find({ teamId: 'lions' })) {
      const own = await questions.find({ _id: { $in: survey.questions } });
      // Nobody answers on one day of the week, and the coach's own survey is three days old.
      for (const ago of daysOf(survey)) {
        const created = instantAt(`${dayBefore(day, ago)} ${survey.surveyType === 'rpe' ? '20' : '09'}:30:00`);
        for (const [place, playerId] of team.entries()) {
          // Some leave the survey for later: the evening's until after midnight, or the next morning.
          const answered = new Date(created.getTime() + (place % 3) * 5 * 3_600_000);
          // Who has stopped doesn't throw at all. For the others about one survey in five stays
          // open.
          const complete = ago >= (stopped[playerId] ?? 0) && dice.next() < 0.8;
          const answers = new Map(complete ? own.map(({ _id }) => [_id, answerOf(playerId, dice)]) : []);
          const named = own.map(({ _id, label, reportLabel = label }) => [reportLabel, answers.get(_id)]);
          const one = { playerId, survey, day: dayBefore(day, ago), complete, answers: Object.fromEntries(named) };
          given.push(one);
          const common = { surveyId: survey._id, playerId, created };
          // `given` has just grown, so the ids run from "1" and are the same in the instance and
          // its responses.
          const surveyInstanceId = `${given.length}`;
          instances.push({ ...common, _id: surveyInstanceId, complete, ...(complete && scoresOf(one.answers)) });
          for (const [questionId, answer] of answers) {
            const ofSurvey = { ...common, surveyInstanceId, instanceCreated: created };
            // The later `created` replaces that of `common`: a response bears the time of the
            // answer, and `instanceCreated` keeps the time of the survey. An evening survey of
            // 20:30 is answered then, at 01:30 or at 06:30, still before seven, and counts for the
            // day on which it was sent.
            stored.push({ ...ofSurvey, created: answered, questionId, answer });
          }
        }
      }
    }
    await surveyInstances.insertMany(instances);
    await responses.insertMany(stored);
    // Leaves an old warning on all the cards. Players without a low answer on the day must have
    // lost it after the next step.
    await players.updateMany({}, { $set: { wellnessUntil: new Date(0), coachWarning: 'TODAY: Mood' } });
    // Works out the figures on the cards, so the answers must be stored by now.
    await passDays();
  });

  afterAll(async () => {
    vi.useRealTimers();
    // The next zone makes its own surveys; those left over would be found by its loops too.
    for (const stored of [surveys, questions, surveyInstances, responses]) await stored.remove({});
  });

  /** Plain trial: half an hour after another, until the team's clocks show the time. */
  function instantAt(local: string): Date {
    // Begins 15 hours early, ahead of any zone's offset. For 09:30 on November 11 in Auckland that
    // is 18:30 UTC on the 10th, and the fourth step, 20:30 UTC, matches. In New York this also
    // copes with the change of the clocks on November 1.
    let at = Date.parse(`${local.replace(' ', 'T')}Z`) - 15 * 3_600_000;
    // Ends only if the clock shows exactly this text at some step, so the time has to be on a full
    // or half hour.
    while (clock.format(at) !== local) at += 1_800_000;
    return new Date(at);
  }

  // The sum of answer times weight, of one group if named. Answers of 4 and 3 with the weights 1
  // and 2 give 10.
  const weighed = (answers: Record<string, number>, group?: string) =>
    Object.entries(answers)
      .filter(([name]) => !group || weights.get(name)?.group === group)
      .reduce((total, [name, answer]) => total + answer * (weights.get(name)?.weight ?? 0), 0);
  const scoresOf = (answers: Record<string, number>) => ({
    score: weighed(answers),
    groupScores: { body: weighed(answers, 'body'), mind: weighed(answers, 'mind') },
  });
  /** Out of five. The weights of the coach's own survey add up to three, those of the others to one. */
  const scoreOf = ({ survey, answers }: Given) => weighed(answers) / (survey.surveyType ? 1 : 3);

  // Both ends are included. Days written as year, month and day compare correctly as text.
  const completed = (playerId: string, first: string, last = day) =>
    given.filter((one) => one.complete && one.playerId === playerId && one.day >= first && one.day <= last);
  // The last day counts as one of the `days`, so 7 reaches back to November 5. All surveys weigh
  // the same, however many fall on a day: scores of 3 and 4 give 3.5 of 5, or 0.7. Without any
  // there is no share, which is not the same as 0.
  const shareOver = (playerId: string, days: number) => {
    const within = completed(playerId, dayBefore(day, days - 1));
    return within.length > 0 ? mean(within.map(scoreOf)) / 5 : undefined;
  };
  // Answers of 1 and 2 are low. Of several, the last one in the order of surveys and questions
  // gives its name.
  const warningOf = (playerId: string) => {
    const low = completed(playerId, day).flatMap(({ answers }) =>
      Object.entries(answers).filter(([, answer]) => answer <= 2),
    );
    return low.length > 0 ? `TODAY: ${low.at(-1)?.[0]}` : undefined;
  };
  // A warning makes red at once. Otherwise the share of seven days is shifted by a quarter of the
  // mean z-score of the last six days: 0.7 with a mean of -0.5 gives 0.575, which is yellow. Null
  // means no z-score in those days, as for hal, who stopped twelve days ago.
  const colorOf = (playerId: string): HealthColor | null => {
    if (warningOf(playerId)) return 'red';
    const zScores = [0, 1, 2, 3, 4, 5].flatMap((ago) => {
      const last = dayBefore(day, ago);
      // Each z-score has its own 21 days, which end on the day in question.
      const sample = completed(playerId, dayBefore(last, 20), last);
      // `given` runs survey by survey, so the days have to be sorted before the last can be
      // picked.
      const days = [...new Set(sample.map((one) => one.day))].sort();
      const daily = days.map((of) => mean(sample.filter((one) => one.day === of).map(scoreOf)));
      // A day without an answer from the player adds nothing, instead of repeating the score of an
      // earlier day.
      return days.at(-1) === last ? zScoreOfLast(daily) : [];
    });
    const share = shareOver(playerId, 7);
    if (zScores.length === 0 || share === undefined) return null;
    const health = share + 0.25 * mean(zScores);
    return health >= 0.6 ? 'green' : health >= 0.4 ? 'yellow' : 'red';
  };
  // Players without a color are in none of the three counts, so these can add up to less than
  // `allCount`.
  const counted = (playerIds: readonly string[]) => {
    const count = (color: string) => playerIds.filter((playerId) => colorOf(playerId) === color).length;
    return { redCount: count('red'), yellowCount: count('yellow'), greenCount: count('green') };
  };
  const figuresOf = ({ scoreDetail, coachWarning }: Pick<PlayerDoc, 'scoreDetail' | 'coachWarning'>) => ({
    shares: [scoreDetail?.oneDayAverage, scoreDetail?.threeDayAverage, scoreDetail?.sevenDayAverage].map(
      (period) => period?.scorePercent,
    ),
    coachWarning,
  });
  const expectedOf = (playerId: string) => ({
    shares: [1, 3, 7].map((days) => {
      // Sums taken in another order differ in the last digits, hence `closeTo`. A missing share
      // has to be missing in the figures too.
      const share = shareOver(playerId, days);
      return share === undefined ? undefined : expect.closeTo(share, 9);
    }),
    coachWarning: warningOf(playerId),
  });

  test('a day has the same figures on cards, in its mail, its report and at home', async () => {
    const cards = await players.find({ teams: 'lions' });
    expect(cards.map(figuresOf)).toEqual(team.map(expectedOf));
    expect(cards.map(({ playerColor }) => playerColor)).toEqual(team.map(colorOf));
    // Guards the data rather than the code: with fewer than three different marks, null included,
    // the comparisons would prove little.
    expect(new Set(team.map(colorOf)).size).toBeGreaterThan(2);

    const known = await knownOf({ ...of, due: new Date() });
    const mail = known && (await reportOf.daily(known));
    expect(mail?.subject).toContain('(11/11)');
    const [report] = (await ReportsData.getTeamDailyReportData({ ...of, userId: 'ann', reportDate: day })).data;
    expect(report?.teamPlayerDocsWithMoreStats.map(figuresOf)).toEqual(team.map(expectedOf));
    const marks = report?.teamPlayerDocsWithMoreStats.map(({ playerColor }) => playerColor);
    // The report has the color's value from `colors` where the card has its name, and light grey
    // where the card has null.
    expect(marks).toEqual(team.map((playerId) => colors[colorOf(playerId) ?? 'lightgrey']));
    expect(report?.teamBreakdown).toEqual({ ...counted(team), allCount: 8 });
    const home = await TeamScores.getSummaryOfHome(of);
    expect(home.teamBreakdown).toEqual(report?.teamBreakdown);
    const cubs = await GroupScores.getGroupBreakdownData({ ...of, groupId: 'cubs' });
    expect(cubs).toMatchObject(counted(['ada', 'bo', 'gus']));

    const trends = await TeamStats.calculateRangeOfZScoresForTeam({
      teamId: 'lions',
      startDate: new Date(Date.now() - 7 * 86_400_000),
      numDays: 7,
    });
    expect(trends.bodyScoreGroup).toEqual(report?.bodyScoreGroup);
    // Without answers a day keeps its bar, with a score of 0. That must be so for November 7 and
    // for no other day.
    const bars = report?.bodyScoreGroup.map(({ zScoreDate, score }) => [
      clock.format(zScoreDate).slice(0, 10),
      score !== 0,
    ]);
    expect(bars).toEqual([6, 5, 4, 3, 2, 1, 0].map((ago) => [dayBefore(day, ago), ago !== 4]));
  });

  test('a week has the same figures in its mail, its report and its file', async () => {
    const known = await knownOf({ ...of, due: new Date() });
    const mail = known && (await reportOf.weekly(known));
    expect(mail?.subject).toContain('(11/04 - 11/11)');
    const report = await ReportsWeeklyData.getTeamWeeklyData({ ...of, reportDate: day });
    expect(report.teamBreakdown).toEqual({ ...counted(team), allCount: 8 });
    // November 5 to 11. No upper end is needed, as nothing was given after `day`.
    const week = given.filter((one) => one.day >= dayBefore(day, 6));
    // The share of surveys filled in among all that were sent, open ones included.
    expect(report.currentWeekParticipation).toBeCloseTo(mean(week.map(({ complete }) => Number(complete))), 9);

    const file = known && (await reportOf.CSVWeeklyDump(known))?.file?.data;
    // Reads a line as a JSON array after putting null into empty cells: `"ada",,3` becomes
    // `["ada",null,3]`. The first line has the headings.
    const [heads = [], ...rows] = String(file)
      .split('\n')
      .map((line): unknown[] => JSON.parse(`[${line.replace(/(?<=^|,)(?=,|$)/g, 'null')}]`));
    // A player has one row for a day, however many surveys were filled in on it.
    const expected = [...new Set(week.filter(({ complete }) => complete).map((one) => `${one.day} ${one.playerId}`))];
    expect(rows).toHaveLength(expected.length);
    for (const row of rows) {
      // An unknown heading gives undefined, which doesn't pass for the null of an empty cell.
      const cell = (name: string) => row[heads.indexOf(name)];
      const [month, date] = String(cell('responseDate')).split('/').map(Number);
      const ofDay = week.filter(
        (one) =>
          one.complete &&
          one.playerId === cell('playerId') &&
          one.day === `2026-${month}-${String(date).padStart(2, '0')}`,
      );
      const answers = Object.assign({}, ...ofDay.map((one) => one.answers));
      for (const name of weights.keys()) expect([name, cell(name)]).toEqual([name, answers[name] ?? null]);
      // The plain mean of the day's answers: weights play no part in this column.
      expect(cell('average')).toBeCloseTo(mean(Object.values(answers)), 9);
    }

    // The team's days in one question, on its page and in the trend of the report.
    const nutritionOf = (ago: number) =>
      given.flatMap((one) => (one.day === dayBefore(day, ago) ? (one.answers.Nutrition ?? []) : []));
    // The team's mean for each day, the oldest first. Days without answers drop out, so seven days
    // up to November 11 give six means.
    const daysUpTo = (ago: number, count: number) =>
      Array.from({ length: count }, (_, place) => nutritionOf(ago + count - 1 - place))
        .filter(({ length }) => length > 0)
        .map(mean);
    const page = await TeamScores.getTeamBreakDownByQuestion(of);
    const bars = page.questionArray.find(({ label }) => label === 'Nutrition')?.scores;
    expect(bars).toEqual(daysUpTo(0, 7).map((average) => expect.closeTo(average / 5, 9)));
    const trend = report.reportZscores?.find(({ graphData }) => graphData.questionDoc.reportLabel === 'Nutrition');
    // Eight bars, each measured against the 21 days that end with it. The oldest reaches back 27
    // days, which the 30 seeded ones cover. The day without answers shows 0 here, whereas the page
    // above leaves it out.
    expect(trend?.graphData.zScores.map(({ score }) => score)).toEqual(
      [7, 6, 5, 4, 3, 2, 1, 0].map((ago) =>
        expect.closeTo(nutritionOf(ago).length > 0 ? zScoreOfLast(daysUpTo(ago, 21)) : 0, 9),
      ),
    );

    // The key questions by group, in the table of the report.
    const sleep = week.flatMap(({ playerId, answers }) =>
      ['ada', 'bo', 'gus'].includes(playerId) ? (answers['Sleep (hrs)'] ?? []) : [],
    );
    // With 0 digits `closeTo` allows a difference of less than a half, enough for a mean shown as
    // a whole number.
    expect(report.positionalAnalysisGroups?.[0]).toMatchObject({ 'Sleep (hrs)': expect.closeTo(mean(sleep), 0) });
  });
});
