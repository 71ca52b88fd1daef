import type { HealthColor, PlayerDoc } from '../people/roster';

/** Players, all and by colour. Those without a colour are only among all. */
export interface FilteredPlayers {
  allPlayerDocs: PlayerDoc[];
  redPlayerDocs: PlayerDoc[];
  yellowPlayerDocs: PlayerDoc[];
  greenPlayerDocs: PlayerDoc[];
}

export function byColor(allPlayerDocs: PlayerDoc[], ordered: readonly PlayerDoc[] = allPlayerDocs): FilteredPlayers {
  const having = (color: HealthColor) => ordered.filter(({ playerColor }) => playerColor === color);
  return {
    allPlayerDocs,
    redPlayerDocs: having('red'),
    yellowPlayerDocs: having('yellow'),
    greenPlayerDocs: having('green'),
  };
}
