/*
 * Draws three status marks with their counts, in the fixed order red, yellow, green. Callers
 * spread a whole breakdown into it, of which it reads only these counts.
 */
import type { ColorCounts } from '../../../model/wellness/breakdowns';
import { type Status, StatusMark } from '../../../ui/kit/status';
import './groups.css';

const statuses: readonly [Status, keyof ColorCounts][] = [
  ['red', 'redCount'],
  ['yellow', 'yellowCount'],
  ['green', 'greenCount'],
];

/** How many players are low, fair and good. */
export const ColorCountsView = (counts: ColorCounts) => (
  <div className="color-counts">
    {statuses.map(([status, name]) => (
      <span key={status}>
        <StatusMark status={status} />
        {counts[name]}
      </span>
    ))}
  </div>
);
