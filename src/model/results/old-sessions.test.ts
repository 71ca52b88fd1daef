/*
 * Checks that a session's date follows its start in two ways: for documents written straight into
 * the store and then mended, and for sessions begun through `TeamSession`. Both use the same four
 * moments, so the repair and the running program must come to the same dates.
 */
import { expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { useStore } from '../../../test/store';
import { users } from '../people/records.server';
import { teamSessions } from '../sessions/records.server';
import { TeamSession } from '../sessions/team-session.server';
import { mendOldSessions } from './old-sessions.server';

useStore();
useClubs();

const teamId = 'lions';
const dateOf = async (_id: string) => (await teamSessions.get(_id))?.date;

test('a session that begins on another day than planned, or early, counts from then on, also one stored by an older version', async () => {
  // Day limits are those of this zone, four hours behind UTC on these dates, so it has to be set
  // before anything is mended or begun.
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': 'America/New_York' } });
  const planned = new Date('2026-03-10T20:00:00Z');
  // Still the tenth in New York.
  const sameDay = new Date('2026-03-11T03:00:00Z');
  // This is 01:00 on the eleventh in New York, while the plan was 16:00 on the tenth.
  const nextDay = new Date('2026-03-11T05:00:00Z');
  // The day is the planned one, but 11:00 lies before the plan, and that alone moves the date.
  const early = new Date('2026-03-10T15:00:00Z');
  await teamSessions.insertMany([
    { _id: 'old', teamId, date: planned, startedAt: nextDay },
    { _id: 'old in time', teamId, date: planned, startedAt: sameDay },
    { _id: 'old early', teamId, date: planned, startedAt: early },
    { _id: 'old plan', teamId, date: planned },
  ]);
  await mendOldSessions();
  const dates = await Promise.all(['old', 'old in time', 'old early', 'old plan'].map(dateOf));
  expect(dates).toEqual([nextDay, planned, early, planned]);

  const begin = async (startDate: Date) => {
    const teamSessionId = await TeamSession.addTeamSession({ teamId, date: planned });
    await TeamSession.startTeamSessioinById({ teamId, teamSessionId, startDate });
    return teamSessionId;
  };
  const late = await begin(nextDay);
  // Both sessions are begun, one after the other, before any date is read.
  expect(await Promise.all([late, await begin(sameDay), await begin(early)].map(dateOf))).toEqual([
    nextDay,
    planned,
    early,
  ]);
  // Nor does a form that still has the planned day take it back.
  await TeamSession.updateTeamSessionById({ teamId, teamSessionId: late }, { partialUpdate: true, date: planned });
  expect(await dateOf(late)).toEqual(nextDay);
});
