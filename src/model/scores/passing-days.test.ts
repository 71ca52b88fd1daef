/*
 * Runs surveys through the real submission path under a faked date, then checks how `passDays` and
 * `startPassingDays` change the players' stored figures. The tests share one store and depend on
 * their order: each goes on from the records and the clock that the one before left, mostly those
 * of `leo`.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { storeAnswered } from '../../../test/answers';
import { useClubs } from '../../../test/clubs';
import { useStore } from '../../../test/store';
import { stopAllRecurring } from '../../platform/jobs/recurring.server';
import { query } from '../../platform/store/database.server';
import { dayLength } from '../../platform/time/spans';
import { players } from '../people/records.server';
import type { PlayerDoc } from '../people/roster';
import { Player } from '../roster/player.server';
import { createInitialSurveys } from '../surveys/initial-surveys.server';
import { Instances } from '../surveys/instances.server';
import { questions, surveys } from '../surveys/records.server';
import { Submission } from '../surveys/submission.server';
import type { SurveyDoc } from '../surveys/surveys';
import { passDays, startPassingDays } from './passing-days.server';

useStore();
useClubs();

/**
 * Midnight comes 18 hours earlier in Auckland than in New York: November 12 begins at 11:00 UTC on
 * the 11th for `kit`, and at 05:00 UTC on the 12th for `leo`.
 */
const teams = [
  { teamId: 'lions', playerId: 'leo', localTimeZone: 'America/New_York' },
  { teamId: 'kites', playerId: 'kit', localTimeZone: 'Pacific/Auckland' },
];

/** Ten good days up to November 10, and a bad one at eight in the evening of the 11th. */
beforeAll(async () => {
  // Only `Date` is faked. Real timers keep running, which `expect.poll` below needs.
  vi.useFakeTimers({ toFake: ['Date'] });
  for (const { teamId, playerId, localTimeZone } of teams) {
    const { wellnessSurveyId } = await createInitialSurveys({ teamId, coachId: 'ann', localTimeZone });
    const survey = (await surveys.get(wellnessSurveyId)) as SurveyDoc;
    const evening = Date.parse(`2026-11-11T20:00:00${localTimeZone === 'America/New_York' ? '-05:00' : '+13:00'}`);
    // Counts down so that surveys are submitted oldest first, each with the clock at its own
    // creation. Ten answers of 4 give 0.8, and the last, of 1, gives 0.2.
    for (let ago = 10; ago >= 0; ago--) {
      const created = new Date(evening - ago * dayLength);
      vi.setSystemTime(created);
      const given = { survey, playerId, created, answers: ago === 0 ? 1 : 4, complete: false };
      await Submission.submitSurveyForUser(await storeAnswered(given));
    }
  }
});

afterAll(async () => {
  vi.useRealTimers();
  await stopAllRecurring();
});

const shown = async (playerId: string) => {
  const { scoreDetail, playerColor, coachWarning } = (await players.get(playerId)) as PlayerDoc;
  return { yesterday: scoreDetail?.oneDayAverage?.scorePercent, color: playerColor, warning: coachWarning };
};

test("an evening's bad answers mark the player from the team's next midnight on, for one day", async () => {
  const good = { yesterday: 0.8, color: 'green', warning: 'TODAY: Sleep Quality' };
  const bad = { ...good, yesterday: 0.2, color: 'red' };
  // The times lie a minute before and after each team's midnight. The warning is there from the
  // submission on, while the colour waits for the new day. In the last row `kit` has had a whole
  // day without a survey, so yesterday has no score and the warning is gone.
  for (const [time, leo, kit] of [
    ['2026-11-11T10:59:00Z', good, good],
    ['2026-11-11T11:01:00Z', good, bad],
    ['2026-11-12T04:59:00Z', good, bad],
    ['2026-11-12T05:01:00Z', bad, bad],
    ['2026-11-12T11:01:00Z', bad, { yesterday: undefined, color: 'yellow', warning: undefined }],
  ] as const) {
    vi.setSystemTime(time);
    await passDays();
    expect([time, await shown('leo'), await shown('kit')]).toEqual([time, leo, kit]);
  }
});

test('a player who changes to another team shows at once how it is by that team’s surveys', async () => {
  // The clock stands still during this test, so the differences come from the change of team and
  // not from a new day. `leo` has answered no survey of the `kites`.
  vi.setSystemTime('2026-11-12T06:00:00Z');
  await passDays();
  expect(await shown('leo')).toMatchObject({ yesterday: 0.2 });
  await Player.updatePlayer('leo', { teams: ['kites'] });
  await passDays();
  expect(await shown('leo')).toMatchObject({ yesterday: undefined });
  await Player.updatePlayer('leo', { teams: ['lions'] });
  await passDays();
  expect(await shown('leo')).toMatchObject({ yesterday: 0.2 });
});

test('old figures of players who have stopped answering are brought up to date once after an update', async () => {
  const { _id, ...record } = (await players.get('leo')) as PlayerDoc;
  // Without its short name the question must be stored under its label, which the test looks for
  // at the end.
  await questions.updateMany({ label: 'Mood' }, { $unset: { reportLabel: true } });
  // Gives the record the shape that `startPassingDays` looks for: no `wellnessUntil`, but figures
  // still present. The blank label planted below makes it also record the latest answers anew.
  await query(`update players set doc = jsonb_set(doc - 'wellnessUntil', '{statsUntil}', 'null') where _id = 'leo'`);
  const path = `latestSurveyResponses.${Object.keys(record.latestSurveyResponses ?? {})[0]}.responses` as const;
  await players.updateOne(
    { _id },
    { $set: { [path]: [{ label: '', answer: 1, answerValue: 1, answerPercent: 0.2 }] } },
  );
  // Six weeks after the last answer, so even the average of twenty-one days is empty.
  vi.setSystemTime('2026-12-24T12:00:00Z');
  await startPassingDays();
  // `startPassingDays` does not wait for the recurring job that it starts, hence the polling.
  await expect.poll(() => shown('leo')).toEqual({ yesterday: undefined, color: null, warning: undefined });
  const now = (await players.get('leo')) as PlayerDoc;
  expect(now).toMatchObject({ wellnessUntil: null, scoreDetail: { twentyOneDayAverage: null } });
  expect(Object.hasOwn(now, 'statsUntil')).toBe(false);
  const [latest] = Object.values(now.latestSurveyResponses ?? {});
  expect(latest?.responses.map(({ label }) => label)).toContain('Mood');
  // Six answers show that the single planted entry was replaced and not added to.
  expect(latest?.responses).toHaveLength(6);
});

test('a low answer to yesterday’s survey after midnight marks the player at once, and only until the warning goes', async () => {
  const survey = (await surveys.findOne({ teamId: 'lions', surveyType: 'wellness' })) as SurveyDoc;
  const answer = async (created: string, Soreness: number) => {
    const answers = { Soreness, Stress: 5, Motivation: 5, 'Sleep (hrs)': 5, 'Sleep Quality': 5 };
    const given = { survey, playerId: 'leo', created: new Date(created), answers, complete: false };
    await Submission.submitSurveyForUser(await storeAnswered(given));
  };
  // Half past midnight on the 29th in New York. The survey was created at 22:00 on the 28th, so it
  // is yesterday's. The expected health of 0.4 is the low answer's 2 out of 5; an average with the
  // four fives would be 0.88.
  vi.setSystemTime('2026-12-29T05:30:00Z');
  await answer('2026-12-29T03:00:00Z', 2);
  expect(await players.get('leo')).toMatchObject({
    playerColor: 'red',
    playerHealth: 0.4,
    coachWarning: 'TODAY: Soreness',
  });
  // The next survey goes out, and then yesterday's other one comes in.
  vi.setSystemTime('2026-12-30T01:00:00Z');
  // It is 20:00 on the 29th for the team, still the same day as the low answer's submission. The
  // recovery therefore comes from the new survey, not from a midnight.
  await Instances.createSurveyInstanceForUser(survey._id, 'leo');
  const recovered = { color: 'green', warning: undefined };
  expect(await shown('leo')).toMatchObject(recovered);
  expect((await players.get('leo'))?.playerHealth).toBeGreaterThan(0.7);
  // Created at 21:00 on the 28th, so again yesterday's, but a good answer raises no warning and
  // must not bring the old one back.
  await answer('2026-12-29T02:00:00Z', 5);
  expect(await shown('leo')).toMatchObject(recovered);
  // A phone was without a network for days.
  vi.setSystemTime('2027-01-02T15:00:00Z');
  // This survey is three days old when answered, so its low answer must not colour the player at
  // once as yesterday's would.
  await answer('2026-12-30T15:00:00Z', 1);
  expect((await shown('leo')).color).toBe('green');
});
