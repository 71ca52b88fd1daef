import type { ReactNode } from 'react';
import type { PlayerList } from './player-pages';
import { StatusKey } from './report-status';

interface TableInputs<Player> {
  /** The lists of one sheet. */
  page: readonly PlayerList<Player>[];
  columns: number;
  /** The rows of the head, which all lists share. */
  head: ReactNode;
  className?: string;
  /** A player's cells. */
  children: (player: Player) => ReactNode;
}

/** The names of so many groups take the room that rows otherwise have. */
const manyGroups = 5;

/** Players below the names of their groups. Where the window is narrower than paper it scrolls in itself. */
export const GroupedTable = <Player extends { _id: string }>(inputs: TableInputs<Player>) => (
  <div className={`sheet-table${inputs.page.length > manyGroups ? ' sheet-table--dense' : ''}`}>
    <table className={inputs.className}>
      <colgroup>
        <col className="sheet-table__names" />
        {Array.from({ length: inputs.columns - 1 }, (_, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a column is its number
          <col key={index} />
        ))}
      </colgroup>
      <thead>{inputs.head}</thead>
      {inputs.page.map(({ name, players }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two groups may have one name
        <tbody key={index}>
          <tr className="sheet-table__group">
            <th scope="rowgroup" colSpan={inputs.columns}>
              <span>{name}</span>
            </th>
          </tr>
          {players.map((player) => (
            <tr key={player._id}>{inputs.children(player)}</tr>
          ))}
        </tbody>
      ))}
    </table>
    <StatusKey />
  </div>
);
