import { watchedNow, whenClockIsPutBack } from '../../platform/jobs/clock.server';
import { startRecurring } from '../../platform/jobs/recurring.server';
import { log } from '../../platform/log.server';
import { partsOf } from '../../platform/parts';
import { query } from '../../platform/store/database.server';
import { toText } from '../../platform/values';
import { outdated, players } from '../people/records.server';
import { recordLatestSurveys } from './latest-responses.server';
import { wellnessFields } from './player-record.server';
import { wellnessOf } from './player-state.server';

/**
 * A player's averages, health and colour are stored, and are of the days before the team's today. They are worked out
 * anew when its next day begins, so that Monday's bad day shows on Tuesday, and on Thursday as days ago.
 */
export async function startPassingDays(): Promise<void> {
  // Earlier versions moved on only a part of it, and named no answer whose question has no short name.
  const old = `"wellnessUntil" is null and doc ?| array['stats', 'scoreDetail', 'coachWarning']`;
  const nameless = await query<{ _id: string }>(
    `select _id from players where ${old} and doc @? '$.latestSurveyResponses.*.responses[*].label ? (@ == "")'`,
  );
  for (const { _id } of nameless) await recordLatestSurveys(_id);
  await query(`update players set doc = jsonb_set(doc - 'statsUntil', '{wellnessUntil}', $1::jsonb) where ${old}`, [
    toText(outdated),
  ]);
  startRecurring('passing days', 60, passDays);
}

whenClockIsPutBack(() =>
  query(`update players set doc = jsonb_set(doc, '{wellnessUntil}', $1::jsonb) where doc ? 'wellnessUntil'`, [
    toText(outdated),
  ]),
);

/** A club's players are all due at the same midnight: those of a team are read together, and written a few at a time. */
export async function passDays(): Promise<void> {
  const due = await query<{ ids: string[] }>(
    `select array_agg(_id) as ids from players where "wellnessUntil" between $1::jsonb and $2::jsonb group by coach, teams`,
    [toText(outdated), toText(watchedNow())],
  );
  for (const { ids } of due) {
    for (const some of partsOf(ids, 50)) {
      await moveOn(some).catch((error) =>
        log.error(`The days of ${some.length} players, such as ${some[0]}, could not be moved on`, error),
      );
    }
  }
}

async function moveOn(ids: string[]): Promise<void> {
  const due = await players.find({ _id: { $in: ids } });
  const states = await wellnessOf(due);
  const until = new Map(due.map(({ _id, wellnessUntil }) => [_id, Number(wellnessUntil)]));
  for (const some of partsOf(ids, 10)) {
    await players.updateMany({ _id: { $in: some } }, ({ _id, wellnessUntil, coachWarning }) => {
      const wellness = states.get(_id);
      // Who has answered meanwhile has newer ones.
      if (!wellness || Number(wellnessUntil) !== until.get(_id)) return {};
      const warning = coachWarning && wellness.low;
      return {
        $set: { ...wellnessFields(wellness, warning), ...(warning && { coachWarning: warning }) },
        ...(coachWarning && !warning && { $unset: { coachWarning: true } }),
      };
    });
  }
}
