import { query } from '../../platform/store/database.server';
import { noteRead } from '../../platform/store/reads.server';
import { toText } from '../../platform/values';
import { players } from './records.server';
import type { PlayerDoc } from './roster';

/**
 * The players on a team's roster, whoever asks: what names them to somebody asks `seenPlayers` too. Much is worked out over a
 * team, and its players' records are long.
 */
export async function idsOfPlayersIn(teamId: string): Promise<string[]> {
  noteRead<PlayerDoc>({ collection: players, selector: { teams: teamId } });
  const found = await query<{ _id: string }>('select _id from players where teams @> $1::jsonb order by place', [
    toText(teamId),
  ]);
  return found.map(({ _id }) => _id);
}

/** The team, and the others of its players. */
export async function teamsOfPlayersIn(teamId: string): Promise<string[]> {
  const found = await query<{ id: string }>(
    'select distinct jsonb_array_elements_text(teams) as id from players where teams @> $1::jsonb',
    [toText(teamId)],
  );
  return [...new Set([teamId, ...found.map(({ id }) => id)])];
}
