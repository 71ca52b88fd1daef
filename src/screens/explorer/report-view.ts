import { saveTable } from '../../frame/data-utils';
import type { DateRange } from './periods';
import type { TableExport } from './table/table-state';
import { type TableColumnRecord, TableUtils } from './table/table-utils';

/** What each view of the team reports, and what opens below its table, is about. */
export interface ReportInputs extends DateRange {
  teamId: string;
  /** Whose calendar the days are of. */
  zone: string;
  sessionTypes: readonly string[];
}

/** What the server is asked for a view, with only these figures: those of a season are many. */
export const questionOf = ({ teamId, startDate, endDate, sessionTypes }: ReportInputs, figures: readonly string[]) => ({
  teamId,
  fromDate: startDate,
  toDate: endDate,
  // A session is one of the day on which it begins, also when it ends on the next one.
  by: 'date' as const,
  sessionTypes: [...sessionTypes],
  fields: Object.fromEntries(figures.map((name) => [name, 1 as const])),
});

/** Cells that are drawn stand in a file as the figures and texts that they show. */
const asValue = (column: TableColumnRecord): TableColumnRecord => ({ ...column, columnRenderer: undefined });

/** Saves what a table hands over as a file of this name. */
export const exportAs =
  (filename: string) =>
  ({ activeColumns, rows }: TableExport): void => {
    const columns = TableUtils.applyColumnTransformationsForCSVExport({
      columns: activeColumns,
      common: true,
      transformations: [asValue],
    });
    saveTable(filename, TableUtils.toCSV({ columns, rows }));
  };
