/*
 * Draws a table of statuses with a row for the whole team above one row for each group. The list
 * of periods makes both the heads and the cells, so a column can't slip away from its head.
 */
import type { AverageStats, WellnessGroup } from '../../../model/reports/wellness-report';
import { ReportStatus } from '../printed/report-status';

/**
 * Each pair is a column's head and the stats field with its colour. `as const` keeps the field
 * names as literal types, which the lookup in `groupStats` needs.
 */
const periods = [
  ['1-Day', 'oneDayAverageColor'],
  ['3-Day', 'threeDayAverageColor'],
  ['7-Day', 'sevenDayAverageColor'],
] as const;

interface ScoresInputs {
  /**
   * Without it the "All" row stays, and its cells get no colour.
   */
  teamStats: AverageStats | undefined;
  groups: readonly WellnessGroup[];
}

/** How the team and each of its groups were over the last day, three days and week. */
export const GroupScoresTable = ({ teamStats, groups }: ScoresInputs) => (
  <table className="group-scores">
    <thead>
      <tr>
        <td />
        {periods.map(([name]) => (
          <th key={name} scope="col">
            {name}
          </th>
        ))}
      </tr>
    </thead>
    <tbody>
      {[{ _id: 'all', groupName: 'All', groupStats: teamStats }, ...groups].map(({ _id, groupName, groupStats }) => (
        <tr key={_id}>
          <th scope="row">{groupName}</th>
          {periods.map(([name, color]) => (
            <td key={name}>
              <ReportStatus color={groupStats?.[color]} isNamed />
            </td>
          ))}
        </tr>
      ))}
    </tbody>
  </table>
);
