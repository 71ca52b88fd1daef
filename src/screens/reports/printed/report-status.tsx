import type { ColorCounts } from '../../../model/wellness/breakdowns';
import { colors } from '../../../ui/colors';
import { type Status, StatusMark, statusWords } from '../../../ui/kit/status';

const statuses = new Map<string | undefined, Status>([
  [colors.red, 'red'],
  [colors.yellow, 'yellow'],
  [colors.green, 'green'],
]);

interface StatusInputs {
  /** As the record has it. */
  color: string | undefined;
  isNamed?: boolean;
  size?: number;
}

/** A colour of a record, which paper may have to show in grey: with a shape of its own, and a word where there is room. */
export function ReportStatus({ color, isNamed, size = 14 }: StatusInputs) {
  const status = statuses.get(color);
  if (!status) return <span className="report-status">–</span>;
  return (
    <span className="report-status">
      <StatusMark status={status} size={size} />
      {isNamed && ` ${statusWords[status]}`}
    </span>
  );
}

const counted: readonly [Status, keyof ColorCounts][] = [
  ['green', 'greenCount'],
  ['yellow', 'yellowCount'],
  ['red', 'redCount'],
];

/** What the shapes mean, for sheets that have no room for the words. */
export const StatusKey = () => (
  <p className="status-key">
    {counted.map(([status]) => (
      <span key={status}>
        <StatusMark status={status} size={10} /> {statusWords[status]}
      </span>
    ))}
    <span>– No data</span>
  </p>
);

/** How many players are good, fair and low. */
export const PlayerCounts = ({ isWorstFirst, ...counts }: Partial<ColorCounts> & { isWorstFirst?: boolean }) => (
  <ul className="player-counts">
    {(isWorstFirst ? counted.toReversed() : counted).map(([status, count]) => (
      <li key={status}>
        <StatusMark status={status} size={16} /> {statusWords[status]} <b>{counts[count] ?? 0}</b>
      </li>
    ))}
  </ul>
);
