import type { ReactNode } from 'react';
import type { AverageStats, WellnessGroup } from '../../../model/reports/wellness-report';
import type { GroupKeyScoresRecord } from '../../../model/wellness/group-scores.server';
import { ColumnHeads } from '../printed/column-heads';
import { ReportStatus } from '../printed/report-status';

interface TableInputs<Group> {
  groups: readonly Group[];
  nameOf: (group: Group) => string;
  /** The cells, by the heads of their columns. */
  columns: Readonly<Record<string, (group: Group) => ReactNode>>;
}

const GroupTable = <Group,>({ groups, nameOf, columns }: TableInputs<Group>) => (
  <table className="group-scores">
    <thead>
      <tr>
        <td />
        <ColumnHeads names={Object.keys(columns)} />
      </tr>
    </thead>
    <tbody>
      {groups.map((group, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two groups may have one name
        <tr key={index}>
          <th scope="row">{nameOf(group)}</th>
          {Object.entries(columns).map(([name, cell]) => (
            <td key={name}>{cell(group)}</td>
          ))}
        </tr>
      ))}
    </tbody>
  </table>
);

type Scored = Pick<WellnessGroup, 'groupName' | 'groupStats'>;

const status =
  (period: 'oneDayAverageColor' | 'threeDayAverageColor' | 'sevenDayAverageColor') =>
  ({ groupStats }: Scored) => <ReportStatus color={groupStats?.[period]} isNamed />;

const periods = {
  '1-Day': status('oneDayAverageColor'),
  '3-Day': status('threeDayAverageColor'),
  '7-Day': status('sevenDayAverageColor'),
};

interface ScoresInputs {
  teamStats: AverageStats | undefined;
  groups: readonly WellnessGroup[];
}

/** How the team and each of its groups were over the last day, three days and week. */
export const GroupScoresTable = ({ teamStats, groups }: ScoresInputs) => (
  <GroupTable
    groups={[{ groupName: 'All', ...(teamStats && { groupStats: teamStats }) }, ...groups]}
    nameOf={({ groupName }) => groupName}
    columns={periods}
  />
);

const keyQuestions = Object.fromEntries(
  ['Sleep (hrs)', 'Nutrition', 'Stress', 'Practice Difficulty'].map((label) => [
    label,
    (group: GroupKeyScoresRecord) => (group[label] ? `${group[label]} / 5` : 'N/A'),
  ]),
);

/** What the players of each group have answered to the questions that matter most. */
export const KeyScoresTable = ({ groups }: { groups: readonly GroupKeyScoresRecord[] }) => (
  <GroupTable groups={groups} nameOf={({ name }) => name} columns={keyQuestions} />
);
