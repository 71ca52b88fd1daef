import { shortNames } from '../../../model/people/roster';
import { type BarColumn, BarTable } from '../../../ui/charts/report/bar-table';

interface Named {
  _id: string;
  firstName?: string | undefined;
  lastName?: string | undefined;
}

interface SheetsInputs<Player> {
  title: string;
  players: readonly Player[];
  columns: readonly BarColumn<Player>[];
}

/** What a sheet has room for below its headings. */
const mostRows = 25;

/** Every player's figures side by side, on sheets that hold about as many players each. */
export function barSheets<Player extends Named>({ title, players, columns }: SheetsInputs<Player>) {
  const sheets = Math.ceil(players.length / mostRows) || 1;
  const rows = Math.ceil(players.length / sheets);
  const nameOf = shortNames(players);
  const sheetOf = (index: number) => (
    <>
      <h2>{title}</h2>
      <div className="sheet-table">
        <BarTable
          name="Name"
          nameOf={nameOf}
          columns={columns}
          rows={players.slice(index * rows, (index + 1) * rows)}
          of={players}
        />
      </div>
    </>
  );
  return Array.from({ length: sheets }, (_, index) => sheetOf(index));
}
