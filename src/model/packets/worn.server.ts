import { packetFigures } from './packet-figures.server';
import type { PacketSelection } from './packet-selection.server';

/** A player with a transmitter. */
export interface Wearing {
  transmitterId: string;
  playerId: string;
}

export const byTransmitter = (one: Wearing, other: Wearing): number =>
  one.transmitterId < other.transmitterId ? -1 : Number(one.transmitterId > other.transmitterId);

/** Who wore which transmitters, as these packets say: by now others may have them. */
export async function wornIn(of: PacketSelection): Promise<Wearing[]> {
  const by = { transmitterId: '"transmitterId"', playerId: '"playerId"' } as const;
  const found = await packetFigures({ of, by, figures: {} });
  return found.flatMap(({ key: { transmitterId, playerId } }) =>
    transmitterId && playerId ? { transmitterId: String(transmitterId), playerId: String(playerId) } : [],
  );
}
