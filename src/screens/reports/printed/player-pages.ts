/** Players of one name: a group, or all of a team. */
export interface PlayerList<Player> {
  name: string;
  players: readonly Player[];
}

/** What a sheet has room for. */
const mostRows = 15;

/**
 * Lists of players on pages. A list that has room on the present page goes there as a whole; another one begins a new page,
 * and what doesn't fit goes on under the same name.
 */
export function playerPages<Player>(lists: readonly PlayerList<Player>[]): PlayerList<Player>[][] {
  const pages: PlayerList<Player>[][] = [];
  let free = 0;
  for (const { name, players } of lists) {
    for (let from = 0; from < players.length; from += mostRows) {
      const piece = { name, players: players.slice(from, from + mostRows) };
      if (from > 0 || players.length > free) {
        pages.push([piece]);
        free = mostRows;
      } else pages.at(-1)?.push(piece);
      free -= piece.players.length;
    }
  }
  return pages;
}
