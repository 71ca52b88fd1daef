import { groupBy } from '../../platform/group-by';
import { clockTime, whenClockIsPutBack } from '../../platform/jobs/clock.server';
import { startRecurring } from '../../platform/jobs/recurring.server';
import { log } from '../../platform/log.server';
import { query } from '../../platform/store/database.server';
import { dayLength } from '../../platform/time/spans';
import { dayOf } from '../../platform/time/zones';
import { toText } from '../../platform/values';
import { players } from '../people/records.server';
import type { PlayerDoc } from '../people/roster';
import { surveyZoneOfTeam } from '../surveys/survey-zones.server';
import { dated, updatePlayerStats } from './player-averages.server';
import { statsAfter } from './player-state';

/**
 * The last seven days of a player are stored, and end with the day on which the player last answered. When the team's
 * next day begins they move on, so that Monday's bad day isn't shown as Thursday's.
 */
export async function startPassingDays(): Promise<void> {
  // Earlier versions didn't note when the days end.
  await query(
    `update players set doc = jsonb_set(doc, '{statsUntil}', $1::jsonb) where "statsUntil" is null and doc ? 'stats'`,
    [toText(unknown)],
  );
  startRecurring('passing days', 60, passDays);
}

const unknown = new Date(0);

whenClockIsPutBack(() =>
  query(`update players set doc = jsonb_set(doc, '{statsUntil}', $1::jsonb) where doc ? 'stats'`, [toText(unknown)]),
);

/** Reads a few at a time, as all of a club's players are due at the same midnight. */
export async function passDays(): Promise<void> {
  const now = clockTime();
  for (let last = ''; ; ) {
    const due = await query<{ _id: string }>(
      `select _id from players where "statsUntil" between $1::jsonb and $2::jsonb and _id > $3 order by _id limit 100`,
      [toText(unknown), toText(now), last],
    );
    const ids = due.map(({ _id }) => _id);
    const byTeam = groupBy(await players.find({ _id: { $in: ids } }), ({ teams: [teamId] }) => teamId ?? '');
    for (const [teamId, ofTeam] of byTeam) {
      const zone = await surveyZoneOfTeam(teamId);
      for (const player of ofTeam) {
        await moveOn(player, now, zone).catch((error) =>
          log.error(`The days of player ${player._id} could not be moved on`, error),
        );
      }
    }
    last = ids.at(-1) ?? '';
    if (!last) return;
  }
}

async function moveOn({ _id, stats, statsUntil }: PlayerDoc, now: Date, zone: string): Promise<void> {
  if (!stats || !statsUntil) return;
  if (Number(statsUntil) === Number(unknown) && (await updatePlayerStats({ playerId: _id }))) return;
  const [end, today] = [dayOf(Number(statsUntil) - 1, zone), dayOf(now, zone)];
  const passed = Math.max(0, (Date.parse(today) - Date.parse(end)) / dayLength);
  // Who has answered meanwhile has newer ones.
  await players.updateOne({ _id, statsUntil }, { $set: dated(statsAfter(stats, passed), now, zone) });
}
