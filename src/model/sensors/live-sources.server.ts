import type { Selector } from '../../platform/store/documents';
import { administrator, callingUser, openPlayers } from '../people/access.server';
import { players } from '../people/records.server';
import type { PlayerDoc } from '../people/roster';

/** Whom an item of a live feed is about. */
export interface Source {
  transmitterId?: string | undefined;
  playerId?: string | undefined;
}

export interface Asked {
  /** A transmitter, or "all". */
  transmitterId?: string | undefined;
  teamId?: string | undefined;
  playerIds?: readonly string[] | undefined;
}

type Wanted = (source: Source) => boolean;

export const all = 'all';
const nothing: Wanted = () => false;

/** What somebody gets of what was asked for: the players whom a coach sees one by one. Administrators get any transmitter. */
export async function sourcesFor({ transmitterId, teamId, playerIds }: Asked): Promise<Wanted> {
  const isNamed = transmitterId !== undefined && transmitterId !== all;
  if (transmitterId && !teamId && !playerIds && (await administrator())) {
    return (source) => !isNamed || source.transmitterId === transmitterId;
  }
  if (!isNamed && !teamId && !playerIds) return nothing;
  const wanted = await seenAmong({
    ...(isNamed && { transmitterId }),
    ...(teamId && { teams: teamId }),
    ...(playerIds && { _id: { $in: playerIds } }),
  });
  return (source) => wanted(source) && (!isNamed || source.transmitterId === transmitterId);
}

/** Everything that the caller may see, whoever it is about. */
export const allSources = async (): Promise<Wanted> => ((await administrator()) ? () => true : seenAmong({}));

async function seenAmong(asked: Selector<PlayerDoc>): Promise<Wanted> {
  const open = await openPlayers(await callingUser());
  const seen = await players.find({ $and: [open, asked] }, { fields: { _id: 1 } });
  const wanted = new Set(seen.map(({ _id }) => _id));
  return ({ playerId }) => playerId !== undefined && wanted.has(playerId);
}
