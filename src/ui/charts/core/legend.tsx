import { colors } from '../../colors';
import './charts.css';

export interface Named {
  key: string;
  color: string;
}

/** For series that come without a colour of their own. */
export const seriesColors = [colors.blue, colors.orange, colors.darkgrey, '#00759C'] as const;

export const colorAt = (index: number): string => seriesColors[index % seriesColors.length] ?? colors.blue;

/** Which colour is which series. */
export const Legend = ({ of }: { of: readonly Named[] }) => (
  <ul className="chart-legend">
    {of.map(({ key, color }, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a series is its position, two may have one name
      <li key={index}>
        <i style={{ background: color }} />
        {key}
      </li>
    ))}
  </ul>
);
