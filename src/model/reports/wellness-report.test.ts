/*
 * Checks the daily and weekly wellness reports against figures recounted from the raw answers, in
 * two time zones around a change of the clocks. For each case `beforeAll` stops the date, sets the
 * coach's zone, stores some five weeks of random answers and remembers each of them in `answered`.
 * The tests build a report, read it back and compare it with means, shares and z-scores taken from
 * that list. The order inside a case matters, since the daily test moves the clock and changes the
 * players before it puts the time back.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { storeAnswered } from '../../../test/answers';
import { useClubs } from '../../../test/clubs';
import { clockIn, dayBefore, mean, withoutDust, zScoreOfLast } from '../../../test/recount';
import { useStore } from '../../../test/store';
import { Dice } from '../../platform/dice';
import { rounded } from '../../platform/statistics';
import { players, users } from '../people/records.server';
import { createInitialSurveys } from '../surveys/initial-surveys.server';
import { SurveyScores } from '../surveys/latest-scores.server';
import { questions, responses, surveyInstances, surveys } from '../surveys/records.server';
import type { SurveyDoc } from '../surveys/surveys';
import { PlayerScores } from '../wellness/player-scores.server';
import { wellnessReports, wellnessWeeklyReports } from './records.server';
import { ReportsData } from './wellness-report.server';
import { ReportsWeeklyData } from './wellness-weekly-report.server';

/** Every figure is worked out a second time, from the answers one by one and what the coach's clock showed at each. */
useStore();
useClubs();

/**
 * One survey sent to a player, as the test remembers it beside what is in the store.
 */
interface Answered {
  playerId: string;
  at: Date;
  /** Such as "2026-03-08 21:15:00". */
  local: string;
  /** The same to every question. */
  answer: number;
  /**
   * One that isn't complete counts as sent when participation is worked out, but is left out of
   * the averages.
   */
  complete: boolean;
}

// The last column is the stopped "now" in UTC. It is seven in the morning after the report's day
// on the coach's clock in each of the four cases.
describe.each([
  ['New York, the day before the clocks go forward', 'America/New_York', '2026-03-07', '2026-03-08T11:00:00Z'],
  ['New York, two days after the clocks went forward', 'America/New_York', '2026-03-10', '2026-03-11T11:00:00Z'],
  ['Sydney, two days before the clocks go back', 'Australia/Sydney', '2026-04-03', '2026-04-03T20:00:00Z'],
  ['Sydney, the day on which the clocks go back', 'Australia/Sydney', '2026-04-05', '2026-04-05T21:00:00Z'],
])('wellness: %s', (_, zone, day, now) => {
  const clock = clockIn(zone);
  const answered: Answered[] = [];
  // Eight hours back from now, late on the evening before. In the first case 03:00 UTC on 8 March
  // is 22:00 on 7 March in New York, so the date in UTC is already the wrong one.
  const daily = { teamId: 'lions', userId: 'ann', reportDate: new Date(Date.parse(now) - 8 * 3_600_000) };
  const weekly = { teamId: 'lions', coachId: 'ann', reportDate: daily.reportDate };
  let survey: SurveyDoc;

  /** The mean of each day's answers, from one day to another. */
  const daysFrom = (first: string, last: string) => {
    // Dates written year first sort as text in the order of the days, so plain comparison will do.
    // Both ends belong to the range.
    const within = answered.filter(
      ({ local, complete }) => complete && local.slice(0, 10) >= first && local.slice(0, 10) <= last,
    );
    const days = [...new Set(within.map(({ local }) => local.slice(0, 10)))].sort();
    // Answers of 2 and 4 on one day make a single 3. A day without a complete answer has no entry,
    // so the list can be shorter than the range.
    return days.map((of) => mean(within.filter(({ local }) => local.startsWith(of)).map(({ answer }) => answer)));
  };
  // Unlike `daysFrom` it keeps incomplete surveys too, which participation needs; whoever wants
  // averages filters them out.
  const answersFrom = (first: string, last: string) =>
    answered.filter(({ local }) => local.slice(0, 10) >= first && local.slice(0, 10) <= last);

  beforeAll(async () => {
    // Only `Date` is faked. With timers stopped as well, anything that waits for one would hang.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(now) });
    await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': zone } });
    await createInitialSurveys({ teamId: 'lions', coachId: 'ann', localTimeZone: zone });
    await surveys.updateMany({}, { $set: { enableAutoSend: true } });
    const [wellness, rpe] = await surveys.find({}, { sort: { title: -1 } });
    survey = wellness as SurveyDoc;
    const dice = new Dice(4);
    // Going back in steps of 3 to 10 hours gives days with several answers. The earliest z-score
    // checked is of six days before the report's and looks back another 20, so 26 days are needed
    // and 36 leave room.
    for (let ago = 0; ago < 36 * 24; ago += 3 + 7 * dice.next()) {
      // Cut to whole seconds, as `local` shows no finer time. The first answer falls on "now", the
      // morning after the report's day, and so must not count in it.
      const at = new Date(Math.floor(Date.now() / 1000 - ago * 3600) * 1000);
      const playerId = dice.next() < 0.5 ? 'leo' : 'lea';
      const [answer, complete] = [1 + Math.floor(dice.next() * 5), dice.next() < 0.8];
      answered.push({ playerId, at, local: clock.format(at), answer, complete });
      // The answer is already in the list, so the number is its index plus one. The daily test
      // finds the comment again by that.
      const playerComments = complete ? `Comment ${answered.length}` : '';
      const given = { playerId, created: at, answers: complete ? answer : {}, complete, playerComments };
      // Both surveys get the same answer and comment, which is why the daily test expects each
      // comment twice.
      for (const each of [survey, rpe as SurveyDoc]) await storeAnswered({ ...given, survey: each });
    }
    // Averages and latest scores are worked out from what is stored, so this has to follow the
    // last answer.
    for (const playerId of ['leo', 'lea']) {
      await PlayerScores.getPlayerAverages(playerId);
      await SurveyScores.updateLatestScoreForPlayer(playerId, 'ann');
      const latest = { responses: [], updated: new Date(), surveyTitle: '', lastCompleteSurveyInstance: new Date() };
      await players.updateOne({ _id: playerId }, { $set: { [`latestSurveyResponses.${survey._id}`]: latest } });
    }
  });

  afterAll(async () => {
    vi.useRealTimers();
    // The next case uses the same collections, and answers left over from another zone would count
    // in its figures.
    for (const stored of [surveys, questions, surveyInstances, responses, wellnessReports, wellnessWeeklyReports]) {
      await stored.remove({});
    }
  });

  test('the daily report has the figures of its answers', async () => {
    // Makes sure of the set-up itself: the chosen instant has to lie on the day that the case
    // names.
    expect(clock.format(daily.reportDate).slice(0, 10)).toBe(day);
    await ReportsData.createTeamDailyReportData(daily);
    const { timezone, data } = await ReportsData.getTeamDailyReportData({ ...daily, reportDate: day });
    expect([timezone, data.length]).toEqual([zone, 1]);
    const [report] = data;
    if (!report) throw new Error('There is no record');

    // The mean share of the best answer, 5, over a number of days that includes the last: 7 days
    // reach back six. Answers of 3 and 4 give 0.7.
    const shareOf = (playerId: string, days: number) =>
      mean(
        answersFrom(dayBefore(day, days - 1), day)
          .filter((own) => own.playerId === playerId && own.complete)
          .map(({ answer }) => answer / 5),
      );
    // Leo before Lea, as the report lists them. The loops below match players by their place and
    // rely on that order.
    const weekOf = ['leo', 'lea'].map((playerId) => shareOf(playerId, 7));
    expect(report.teamStats.sevenDayAverage).toBeCloseTo(mean(weekOf), 2);
    // There are two groups but one point, since the group of the remaining players has no coach.
    expect(report.groupsVsTeamScatterPlotData[0]?.values).toHaveLength(1);
    // Leo is in no group.
    const others = report.teamGroupsWithPlayerDocs.find(({ groupName }) => groupName === 'Other Players');
    expect(others?.groupStats?.sevenDayAverage).toBeCloseTo(weekOf[0] ?? 0, 2);
    // The team's usual level is the mean of both players over 21 days, rounded to two digits. A
    // week of 0.7 against a usual 0.62 should put a player at 0.08.
    const usual = Math.round(mean(['leo', 'lea'].map((playerId) => shareOf(playerId, 21))) * 100) / 100;
    for (const [place, { x }] of report.playersVsTeamScatterPlotData[0]?.values.entries() ?? []) {
      expect(x).toBeCloseTo((weekOf[place] ?? 0) - usual, 2);
    }
    for (const [place, player] of report.teamPlayerDocsWithMoreStats.entries()) {
      const sleep = player.playerScoresArr.find(({ reportLabel }) => reportLabel === 'Sleep (hrs)');
      // Every question got the same answer, so one question's total is the player's share brought
      // back to the scale of 5.
      expect(sleep?.questionTotal).toBeCloseTo(5 * (weekOf[place] ?? 0), 2);
    }

    const days = [6, 5, 4, 3, 2, 1, 0].map((ago) => dayBefore(day, ago));
    expect(report.bodyScoreGroup.map(({ zScoreDate }) => clock.format(zScoreDate).slice(0, 10))).toEqual(days);
    for (const [place, { score }] of report.bodyScoreGroup.entries()) {
      const last = days[place] ?? '';
      // Each day's score has a window of its own: the 21 days that end with it, and not the 21
      // days before the report.
      expect(score).toBeCloseTo(zScoreOfLast(daysFrom(dayBefore(last, 20), last)), 6);
    }

    const ofDay = answersFrom(day, day).filter(({ complete }) => complete);
    // One complete answer of 1 or 2 on the day is enough for a warning.
    const isLow = (playerId: string) => ofDay.some((own) => own.playerId === playerId && own.answer <= 2);
    expect(report.teamPlayerDocsWithMoreStats.map(({ coachWarning }) => Boolean(coachWarning))).toEqual(
      ['leo', 'lea'].map(isLow),
    );
    // Only a lower bound, since this test works out just the low answers and no other ground for
    // red.
    expect(report.teamBreakdown.redCount).toBeGreaterThanOrEqual(['leo', 'lea'].filter(isLow).length);
    expect(report.recentTeamComments?.map(({ comment }) => comment).sort()).toEqual(
      ofDay.flatMap((own) => Array(2).fill(`Comment ${answered.indexOf(own) + 1}`)).sort(),
    );

    // Whenever it is printed, it tells of its own day.
    vi.setSystemTime(new Date(Date.parse(now) + 30 * 3_600_000));
    // An answer given after the report's day. Together with the warning and colour set on the
    // players below, it would show in the rebuilt report if that took the present state.
    const next = { created: new Date(Date.parse(now) + 6 * 3_600_000), answers: 1, playerComments: 'Ill' };
    for (const playerId of ['leo', 'lea']) {
      await storeAnswered({ survey, playerId, ...next });
      await players.updateOne({ _id: playerId }, { $set: { coachWarning: 'TODAY: Mood', playerColor: 'red' } });
      await PlayerScores.getPlayerAverages(playerId);
    }
    await ReportsData.createTeamDailyReportData(daily);
    const [later] = (await ReportsData.getTeamDailyReportData({ ...daily, reportDate: day })).data;
    const anyId = { _id: expect.any(String) };
    // Only the time of building and the ids of the groups may differ from the first build.
    expect(withoutDust(later)).toEqual({
      ...withoutDust(report),
      builtAt: expect.any(Date),
      teamGroupsWithPlayerDocs: withoutDust(report.teamGroupsWithPlayerDocs).map((group) => ({ ...group, ...anyId })),
    });
    vi.setSystemTime(new Date(now));

    // An assistant who is elsewhere gets the same figures of the same days.
    await users.updateOne({ _id: 'grouped' }, { $set: { 'profile.timezone': 'Europe/Berlin' } });
    // Noon in UTC has the same date in Berlin, so the same day is asked for.
    await ReportsData.createTeamDailyReportData({
      teamId: 'lions',
      userId: 'grouped',
      reportDate: new Date(`${day}T12:00Z`),
    });
    // The zone is part of what a daily record is stored under, so this one stands beside the
    // coach's own.
    const elsewhere = await wellnessReports.findOne({ timezone: 'Europe/Berlin' });
    expect(withoutDust(elsewhere?.bodyScoreGroup)).toEqual(withoutDust(report.bodyScoreGroup));
  });

  test('the weekly report has the figures of its answers', async () => {
    await ReportsWeeklyData.createTeamWeeklyData(weekly);
    const report = await ReportsWeeklyData.getTeamWeeklyData({ ...weekly, reportDate: day });
    // Whatever instant was asked for, the weekly record is dated to the end of its day: 22:00
    // becomes 23:59:59.
    expect(clock.format(report.reportDate)).toBe(`${day} 23:59:59`);

    // Who got the survey several times on a day has taken it with any of them.
    const dayOf = ({ playerId, local }: Answered) => playerId + local.slice(0, 10);
    const taken = new Set(answered.filter(({ complete }) => complete).map(dayOf));
    // If a player got three surveys on a day and completed one, all three count as taken.
    const share = (of: readonly Answered[]) => of.filter((one) => taken.has(dayOf(one))).length / of.length;
    const [week, before] = [answersFrom(dayBefore(day, 6), day), answersFrom(dayBefore(day, 13), dayBefore(day, 7))];
    expect(report.currentWeekParticipation).toBeCloseTo(share(week), 9);
    expect(report.changeParticipationFromLastWeek).toBeCloseTo(share(week) - share(before), 9);

    // Every answer weighs the same here, whereas `daysFrom` takes the mean of each day first. The
    // two differ when days have unequal numbers of answers.
    const averageOf = (of: readonly Answered[]) =>
      mean(of.filter(({ complete }) => complete).map(({ answer }) => answer));
    expect(report.reportZscores).toHaveLength(4);
    for (const { graphData, percentWeeklyChange } of report.reportZscores ?? []) {
      // The change relative to the week before, in percent: 3.3 after 3 is 10.
      expect(percentWeeklyChange).toBeCloseTo((averageOf(week) / averageOf(before) - 1) * 100, 6);
      const last = graphData.zScores.at(-1);
      expect(clock.format(last?.zScoreDate).slice(0, 10)).toBe(day);
      expect(last?.score).toBeCloseTo(zScoreOfLast(daysFrom(dayBefore(day, 20), day)), 6);
    }

    // Only Lea is in the group, so its figure is hers alone, rounded to one digit.
    const ofCubs = averageOf(week.filter(({ playerId }) => playerId === 'lea'));
    expect(report.positionalAnalysisGroups).toMatchObject([{ name: 'Cubs', 'Sleep (hrs)': rounded(ofCubs, 1) }]);

    const [pair] = report.analysisGraphsArr ?? [];
    const points = pair?.questionAGraphData ?? [];
    expect(clock.format(points[0]?.date)).toBe(`${dayBefore(day, 6)} 00:00:00`);
    // The graph has one point for each day, the mean of that day's answers, oldest first.
    expect(points.map(({ value }) => value)).toEqual(
      daysFrom(dayBefore(day, 6), day).map((average) => expect.closeTo(average, 6)),
    );
    expect(points.map((point) => point.day)).toEqual([...new Set(week.map(({ local }) => local.slice(0, 10)))].sort());
  });

  test('another day has a report of its own, or none', async () => {
    // Minus one day before is the day after. It has answers from the morning, but no report was
    // built for it, and reading doesn't build one.
    const next = { ...weekly, reportDate: dayBefore(day, -1) };
    expect(await ReportsWeeklyData.getTeamWeeklyData(next)).toEqual({});
    expect((await ReportsData.getTeamDailyReportData({ ...daily, reportDate: next.reportDate })).data).toEqual([]);
    // Earlier than any answer, so both builds have to give up without storing.
    const longAgo = new Date('2025-06-01T12:00:00Z');
    expect(await ReportsData.createTeamDailyReportData({ ...daily, reportDate: longAgo })).toBeUndefined();
    expect(await ReportsWeeklyData.createTeamWeeklyData({ ...weekly, reportDate: longAgo })).toBeUndefined();
  });
});
