import { Bar, LinePath } from '@visx/shape';
import type { Placed } from './plot';

export interface BarMark {
  at: number;
  value: number;
  color: string;
}

/** One bar a place, up or down from zero. */
export const Bars = ({ plot: { x, y, bar }, bars }: { plot: Placed; bars: readonly BarMark[] }) =>
  bars.map(({ at, value, color }) => (
    <Bar
      key={at}
      x={x(at) - bar / 2}
      y={Math.min(y(value), y(0))}
      width={bar}
      height={Math.abs(y(value) - y(0))}
      rx={Math.min(4, bar / 5)}
      fill={color}
    />
  ));

export interface LinePoint {
  at: number;
  /** Nothing makes a gap. */
  value: number | undefined;
}

interface LineInputs {
  plot: Placed;
  points: readonly LinePoint[];
  color: string;
  /** Reads the scale at the right. */
  isRight?: boolean;
  width?: number;
}

/** A line that stays legible over bars and other lines. */
export function Line({ plot: { x, y, rightY }, points, color, isRight, width = 2.5 }: LineInputs) {
  const place = isRight ? rightY : y;
  return (
    <LinePath<LinePoint>
      x={({ at }) => x(at)}
      y={({ value }) => place(value ?? 0)}
      defined={({ value }) => Number.isFinite(value)}
    >
      {({ path }) => {
        // A single point is a dot: the round ends of a line without length.
        const line = {
          d: path([...points]) ?? '',
          fill: 'none',
          strokeLinejoin: 'round',
          strokeLinecap: 'round',
        } as const;
        return (
          <>
            <path {...line} stroke="var(--card)" strokeWidth={2 * width} />
            <path {...line} stroke={color} strokeWidth={width} />
          </>
        );
      }}
    </LinePath>
  );
}
