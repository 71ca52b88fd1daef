import { Failure } from '../../platform/failure';
import { query } from '../../platform/store/database.server';
import { teams } from '../people/records.server';
import type { TeamDoc } from '../people/roster';

/**
 * Players find their team by its passcode alone, typed on a phone: capitals and spaces around it don't count, and no two
 * teams share one.
 */
export async function teamsWithPasscode(typed = ''): Promise<TeamDoc[]> {
  const passcode = typed.trim();
  if (!passcode) return [];
  const rows = await query<{ _id: string }>(`select _id from teams where lower(btrim(passcode #>> '{}')) = lower($1)`, [
    passcode,
  ]);
  const found = await teams.find({ _id: { $in: rows.map(({ _id }) => _id) } });
  // Earlier versions told passcodes apart by their capitals.
  const asWritten = found.filter((team) => team.passcode?.trim() === passcode);
  return asWritten.length > 0 ? asWritten : found;
}

/** Keeps the passcode free for the team until the current transaction ends, or refuses it. Returns it as it is stored. */
export async function takePasscode(typed = '', ofTeam?: TeamDoc): Promise<string | undefined> {
  const passcode = typed.trim();
  if (passcode && passcode !== ofTeam?.passcode?.trim()) {
    await query("select pg_advisory_xact_lock(hashtextextended('passcodes of teams', 0))");
    if ((await teamsWithPasscode(passcode)).some(({ _id }) => _id !== ofTeam?._id)) {
      throw new Failure('passcode-in-use', 'Another team has this passcode. Please choose another one.');
    }
  }
  return passcode || undefined;
}
