import { colors } from '../../colors';
import './charts.css';

export interface Named {
  key: string;
  color: string;
  /** A line that is told from others without its colour too. */
  isDashed?: boolean;
}

/** For series that come without a colour of their own. */
export const seriesColors = [colors.blue, colors.orange, colors.darkgrey, '#00759C'] as const;

export const colorAt = (index: number): string => seriesColors[index % seriesColors.length] ?? colors.blue;

/** Which colour is which series. */
export const Legend = ({ of }: { of: readonly Named[] }) => (
  <ul className="chart-legend">
    {of.map(({ key, color, isDashed }, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a series is its position, two may have one name
      <li key={index}>
        <i className={isDashed ? 'chart-legend__dashes' : undefined} style={{ color }} />
        {key}
      </li>
    ))}
  </ul>
);
