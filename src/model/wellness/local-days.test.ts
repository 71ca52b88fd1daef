/*
 * Runs the same checks for five time zones, with the clock set to a chosen moment in each. About
 * five weeks of random answers are stored for one player and also kept in a plain array with their
 * local time as text. The expected averages, z-scores and training loads are then recounted from
 * that array and compared with what the scoring code stored or returned. The tests of a zone share
 * these answers, and the one on passing days moves the clock and has to set it back for the test
 * after it.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { storeAnswered } from '../../../test/answers';
import { useClubs } from '../../../test/clubs';
import { clockIn, dayBefore, mean, zScoreOfLast } from '../../../test/recount';
import { useStore } from '../../../test/store';
import { Dice } from '../../platform/dice';
import { watchClock } from '../../platform/jobs/clock.server';
import { endOfDay, startOfDay } from '../../platform/time/zones';
import { players, users } from '../people/records.server';
import { passDays } from '../scores/passing-days.server';
import { createInitialSurveys } from '../surveys/initial-surveys.server';
import { questions, responses, surveyInstances, surveys } from '../surveys/records.server';
import type { SurveyDoc } from '../surveys/surveys';
import { PlayerScores } from './player-scores.server';
import { sessions } from './records.server';
import { Session } from './session-log.server';
import { TeamScores } from './team-scores.server';
import { TeamStats } from './team-stats.server';

/**
 * Everything that stands under a date or a weekday, worked out a second time in the simplest way: from what the zone's
 * clocks showed at each answer, as texts.
 */
useStore();
useClubs();

/**
 * One stored answer, as the recount sees it.
 */
interface Answered {
  at: Date;
  /** Such as "2026-03-08 21:15:00". */
  local: string;
  /**
   * A whole number from 1 to 5.
   */
  answer: number;
}

/** The mean answer of each day, the oldest first. */
function byDay(answered: readonly Answered[]): [day: string, average: number][] {
  // The first ten characters are the local date, and dates written this way sort by time as plain
  // text.
  const days = [...new Set(answered.map(({ local }) => local.slice(0, 10)))].sort();
  return days.map((day) => [
    day,
    mean(answered.filter(({ local }) => local.startsWith(day)).map(({ answer }) => answer)),
  ]);
}

// Apart from Kolkata, the moments lie a few days after a clock change, so the week before holds a
// day of 23 or 25 hours. In all but New York the local date also differs from the one in UTC:
// 03:10 UTC on 4 November is still 19:10 on the 3rd in Los Angeles.
describe.each([
  ['west of UTC, clocks forward', 'America/New_York', '2026-03-11T18:10:00Z'],
  ['west of UTC, clocks back, in the evening', 'America/Los_Angeles', '2026-11-04T03:10:00Z'],
  ['east of UTC, clocks back', 'Australia/Sydney', '2026-04-07T22:40:00Z'],
  ['east of UTC, clocks forward', 'Pacific/Auckland', '2026-09-29T19:20:00Z'],
  ['half an hour east', 'Asia/Kolkata', '2026-01-02T20:05:00Z'],
])('a team %s', (_, zone, now) => {
  const clock = clockIn(zone);
  // Local date and time of the moment, such as "2026-03-11" and "14:10:00" in New York.
  const [today = '', time = ''] = clock.format(new Date(now)).split(' ');
  const answered: Answered[] = [];
  // Compares texts: the start is included, the end is not. The default end "9" sorts after any
  // year that begins with 2, so leaving it out means no end at all. The answers keep their order,
  // newest first.
  const since = (day: string, until = '9') => answered.filter(({ local }) => local >= day && local < until);
  let survey: SurveyDoc;

  beforeAll(async () => {
    // With only Date replaced, real timers go on running, which the store's asynchronous work may
    // need.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(now) });
    await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': zone } });
    const { wellnessSurveyId } = await createInitialSurveys({ teamId: 'lions', coachId: 'ann', localTimeZone: zone });
    await surveys.updateOne({ _id: wellnessSurveyId }, { $set: { enableAutoSend: true } });
    survey = (await surveys.get(wellnessSurveyId)) as SurveyDoc;
    const dice = new Dice(26);
    // One answer about every nine hours, so that many are on another date in UTC. None on one of the last days.
    for (let ago = 0; ago < 36 * 24; ago += 5 + 8 * dice.next()) {
      // Cut to whole seconds, as the local text shows none of the fraction.
      const at = new Date(Math.floor(Date.now() / 1000 - ago * 3600) * 1000);
      const local = clock.format(at);
      // The day before yesterday stays empty. The steps are at most 13 hours, so the other recent
      // days have an answer, and this one shows how a gap is treated.
      if (local.startsWith(dayBefore(today, 2))) continue;
      answered.push({ at, local, answer: 1 + Math.floor(dice.next() * 5) });
    }
    for (const { at, answer } of answered) {
      await storeAnswered({ survey, playerId: 'leo', created: at, answers: answer });
    }
    // Comes after all the answers are stored, as the tests read the figures that it leaves on the
    // player's record.
    await PlayerScores.getPlayerAverages('leo');
  });

  afterAll(async () => {
    vi.useRealTimers();
    // The next zone uses the same store. Sessions left behind would turn up in its unfiltered
    // sessions.find, and an old rpe survey could be picked instead of its own.
    for (const stored of [surveys, questions, surveyInstances, responses, sessions]) await stored.remove({});
  });

  const zScoresOf = async () =>
    (await players.get('leo'))?.stats?.dailyZScores.map(({ dayZScore }) => dayZScore.totalZScore) ?? [];
  // The seven z-scores up to the given day, oldest first.
  const expectedZScores = (last: string) =>
    [6, 5, 4, 3, 2, 1, 0].map((ago) => {
      const day = dayBefore(last, ago);
      // The day itself and the 20 before it. The end "2026-03-11 99" sorts after each time of that
      // day, so for 11 March the sample runs from 19 February through the whole of the 11th.
      const sample = byDay(since(dayBefore(day, 20), `${day} 99`));
      // A day without answers counts as 0, which is neither better nor worse than usual. Without
      // this check the last answered day would be scored in its place.
      return sample.at(-1)?.[0] === day ? zScoreOfLast(sample.map(([, average]) => average)) : 0;
    });
  const expectClose = (figures: readonly number[], expected: readonly number[]) => {
    expect(figures).toHaveLength(expected.length);
    for (const [index, figure] of figures.entries()) expect(figure).toBeCloseTo(expected[index] ?? Number.NaN, 5);
  };

  test('has the averages of each question by its own days', async () => {
    const { questionArray, dateRangeLabel } = await TeamScores.getTeamBreakDownByQuestion({
      teamId: 'lions',
      coachId: 'ann',
    });
    // This week is cut by the instant, 168 hours back, and not at a midnight, so its oldest day
    // may be there in part.
    const week = byDay(answered.filter(({ at }) => at.getTime() >= Date.now() - 7 * 86_400_000));
    const mood = questionArray.find(({ label }) => label === 'Mood');
    // A bare date is read as midnight in UTC, so it has to be formatted in UTC too, or zones to
    // the west would name the day before.
    const weekday = (day: string, style: 'narrow' | 'short') =>
      new Date(day).toLocaleDateString('en-US', { weekday: style, timeZone: 'UTC' });
    expect(mood?.dateRange.days).toEqual(week.map(([day]) => weekday(day, 'narrow')));
    expectClose(
      mood?.scores.map(Number) ?? [],
      week.map(([, average]) => average / 5),
    );
    // For New York the label ends with "Wed 3/11"; Number takes off the leading zeros.
    expect(
      dateRangeLabel.endsWith(`${weekday(today, 'short')} ${Number(today.slice(5, 7))}/${Number(today.slice(8))}`),
    ).toBe(true);
  });

  test("has a player's changes and answers of the week by its own days", async () => {
    // The seven days before today. Today is left out, and the empty day is missing from the list
    // instead of standing there as a zero.
    const week = since(dayBefore(today, 7), today);
    const usual = (await players.get('leo'))?.scoreDetail?.twentyOneDayAverage?.bodyAverage ?? 0;
    const change = await PlayerScores.getPlayerChangeForDays('leo', 7);
    expect(change?.localDays).toEqual(byDay(week).map(([day]) => day));
    const bodyOf = 2.75 / 5;
    expectClose(
      change?.bodyChanges ?? [],
      byDay(week).map(([, average]) => (average * bodyOf) / usual),
    );

    const questionId = survey.questions[0] ?? '';
    const {
      acuteResults,
      responseArray,
      days: dates,
    } = await PlayerScores.getSevenDayChronicAcuteNumbers({
      playerId: 'leo',
      questionId,
    });
    // Unlike the changes above, the answers run up to now and include today. They are reversed
    // because the array holds the newest first.
    const oldestFirst = [...since(dayBefore(today, 7))].reverse();
    expect(responseArray.map(([day, answer]) => [clock.format(day), answer])).toEqual(
      oldestFirst.map(({ local, answer }) => [`${local.slice(0, 10)} 00:00:00`, answer]),
    );
    expect(dates).toEqual(oldestFirst.map(({ local }) => local.slice(0, 10)));
    // Eight days, as today has a figure of its own, made from the seven days before it.
    const days = [7, 6, 5, 4, 3, 2, 1, 0].map((ago) => dayBefore(today, ago));
    expect(acuteResults.map(([day]) => clock.format(day))).toEqual(days.map((day) => `${day} 00:00:00`));
    expectClose(
      acuteResults.map(([, average]) => average ?? 0),
      days.map((day) => mean(since(dayBefore(day, 7), day).map(({ answer }) => answer))),
    );
  });

  test.each(['first', 'last'])('has z-scores of its own days, asked with the %s instant of one', async (which) => {
    // Seven days from here end with today. Either end of the day must give the same range, though
    // the two instants lie almost a day apart.
    const day = dayBefore(today, 6);
    const startDate = which === 'first' ? startOfDay(day, zone) : endOfDay(day, zone);
    expect(clock.format(startDate)).toBe(which === 'first' ? `${day} 00:00:00` : `${day} 23:59:59`);
    const range = { teamId: 'lions', startDate, numDays: 7 };
    const { bodyScoreGroup } = await TeamStats.calculateRangeOfZScoresForTeam(range);
    const days = [6, 5, 4, 3, 2, 1, 0].map((ago) => dayBefore(today, ago));
    expect(bodyScoreGroup.map(({ zScoreDate }) => clock.format(zScoreDate).slice(0, 10))).toEqual(days);
    expectClose(
      bodyScoreGroup.map(({ score }) => score),
      expectedZScores(today),
    );
  });

  test('has averages of a player that pass with its own days when no answers come', async () => {
    const averages = async () => {
      const { oneDayAverage, threeDayAverage, sevenDayAverage, twentyOneDayAverage } =
        (await players.get('leo'))?.scoreDetail ?? {};
      // Times 5 brings the stored fraction back to the scale of the answers; a period without a
      // score passes through as it is.
      return [oneDayAverage, threeDayAverage, sevenDayAverage, twentyOneDayAverage].map(
        (period) => period && period.scorePercent * 5,
      );
    };
    // Periods end before the given day: for the 11th the one-day average is that of the 10th. A
    // period without answers is null, not 0.
    const expectedAverages = (day: string) =>
      [1, 3, 7, 21].map((days) => {
        const within = since(dayBefore(day, days), day);
        return within.length > 0 ? expect.closeTo(mean(within.map(({ answer }) => answer)), 9) : null;
      });
    // The last second of the day, then the next day, the fourth, and the first without any answers in a week and in three.
    for (const later of [0, 1, 4, 7, 22]) {
      // Only the full hour is taken off, so the minutes remain: 14:10 plus ten hours is 00:10 of
      // the next day. The 3,700 seconds added below make it 01:11:40, well inside the new day.
      const midnight = Date.parse(now) + (24 - Number(time.slice(0, 2))) * 3_600_000;
      vi.setSystemTime(later === 0 ? new Date(now) : midnight + (later - 1) * 86_400_000 + 3_700_000);
      await passDays();
      expectClose(await zScoresOf(), expectedZScores(dayBefore(today, -later)));
      expect(await averages()).toEqual(expectedAverages(dayBefore(today, -later)));
    }
    // After 22 days even the three-week period is empty, so health and colour must be gone and no
    // further move is due.
    expect(await players.get('leo')).toMatchObject({ wellnessUntil: null, playerHealth: null, playerColor: null });
    // The clock is watched on both sides of the jump back by 22 days. The passDays after it must
    // restore the figures of the original day, lastDay included.
    await watchClock();
    vi.setSystemTime(new Date(now));
    await watchClock();
    await passDays();
    expectClose(await zScoresOf(), expectedZScores(today));
    expect((await players.get('leo'))?.stats?.lastDay).toBe(today);
    expect(await averages()).toEqual(expectedAverages(today));
  });

  test('has the load of its training by its own days', async () => {
    const [rpe] = await surveys.find({ surveyType: 'rpe' });
    // Every second answer, so some of the training days may have none.
    const evenings = answered.filter((_, index) => index % 2 === 0);
    for (const { at, answer } of evenings) {
      await storeAnswered({ survey: rpe as SurveyDoc, playerId: 'lea', created: at, answers: answer });
    }
    // Starts 14 hours before midnight in UTC, early enough for zones far to the east, and steps
    // forward by half hours until the local clock shows 00:00. For Kolkata, 5.5 hours ahead, that
    // takes 17 steps. The zone's offset must be a multiple of half an hour, or the loop would not
    // end.
    const midnightOf = (day: string) => {
      let at = Date.parse(day) - 14 * 3_600_000;
      while (!clock.format(at).startsWith(`${day} 00:00`)) at += 1_800_000;
      return new Date(at);
    };
    // One of them is logged weeks later.
    const days = [0, 1, 3, 4, 5, 6, 7, 16].map((ago) => dayBefore(today, ago));
    for (const day of days) {
      await Session.addSession({
        teamId: 'lions',
        sessionType: 'practice',
        sessionDate: midnightOf(day),
        localSessionDate: `${day.slice(5, 7)}/${day.slice(8)}/${day.slice(0, 4)}`,
        sessionDuration: 50,
        recordedBy: 'ann',
      });
    }
    const averages = new Map(byDay(evenings));
    // Newest first, which is the order of days, so the loads can be compared by position.
    const logged = await sessions.find({}, { sort: { sessionDate: -1 } });
    // A duration of 50 and a mean answer of 2.5 make a load of 125. The tiny addition keeps a
    // product that falls just short of a half from being rounded down. Without answers on its day
    // a session has null.
    expect(logged.map(({ sessionTeamLoad }) => sessionTeamLoad)).toEqual(
      days.map((day) => (averages.has(day) ? Math.round(50 * (averages.get(day) ?? 0) + 1e-9) : null)),
    );
  });
});
