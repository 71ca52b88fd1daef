import { startRecurring } from '../../platform/jobs/recurring.server';
import { log } from '../../platform/log.server';
import { query } from '../../platform/store/database.server';
import { toText } from '../../platform/values';
import { players } from '../roster/records.server';
import { updatePlayerStats } from './player-averages.server';

/**
 * The last seven days of a player are stored, and end with the day on which the player last answered. When the team's
 * next day begins they move on, so that Monday's bad day isn't shown as Thursday's.
 */
export async function startPassingDays(): Promise<void> {
  // Earlier versions didn't note when the days end.
  await query(
    `update players set doc = jsonb_set(doc, '{statsUntil}', $1::jsonb) where "statsUntil" is null and doc ? 'stats'`,
    [toText(new Date(0))],
  );
  startRecurring('passing days', { everySeconds: 60 }, passDays);
}

/** Reads a few at a time, as most of a club's players are due at the same midnight. */
export async function passDays(): Promise<void> {
  for (let last = ''; ; ) {
    const due = await query<{ _id: string }>(
      `select _id from players where "statsUntil" between $1::jsonb and $2::jsonb and _id > $3 order by _id limit 100`,
      [toText(new Date(0)), toText(new Date()), last],
    );
    for (const { _id } of due) {
      await moveOn(_id).catch((error) => log.error(`The days of player ${_id} could not be moved on`, error));
    }
    const next = due.at(-1)?._id;
    if (!next) return;
    last = next;
  }
}

/** Who is on no team any more has no days either. */
async function moveOn(playerId: string): Promise<void> {
  const kept = await updatePlayerStats({ playerId });
  if (!kept) await players.updateOne({ _id: playerId }, { $set: { statsUntil: null } });
}
