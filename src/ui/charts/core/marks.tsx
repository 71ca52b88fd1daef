import { Bar, LinePath } from '@visx/shape';
import type { Placed } from './layout';

interface BarMark {
  at: number;
  value: number;
  color: string;
  /** Where it begins, when it stands on another. */
  from?: number;
}

interface BarsInputs {
  plot: Placed;
  bars: readonly BarMark[];
  /** Which of how many bars that share a place. */
  share?: readonly [index: number, of: number];
  /** Reads the scale at the right. */
  isRight?: boolean;
}

/** Bars up or down from zero. */
export function Bars({ plot: { x, y, rightY, bar }, bars, share: [index, of] = [0, 1], isRight }: BarsInputs) {
  const place = isRight ? rightY : y;
  const width = bar / of;
  const gap = of > 1 && width > 4 ? 1 : 0;
  return bars.map(({ at, value, color, from = 0 }) => (
    <Bar
      key={at}
      x={x(at) - bar / 2 + index * width}
      y={Math.min(place(from), place(from + value))}
      width={width - gap}
      height={Math.abs(place(from) - place(from + value))}
      rx={Math.min(4, width / 5)}
      fill={color}
    />
  ));
}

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
  /** Drawn many times a second: it goes without what costs the browser most. */
  isLive?: boolean | undefined;
  isDashed?: boolean | undefined;
}

/** A line that stays legible over bars and other lines. */
export function Line({ plot: { x, y, rightY }, points, color, isRight, width = 2.5, isLive, isDashed }: LineInputs) {
  const place = isRight ? rightY : y;
  return (
    <LinePath<LinePoint>
      x={({ at }) => x(at)}
      y={({ value }) => place(value ?? 0)}
      defined={({ value }) => Number.isFinite(value)}
    >
      {({ path }) => {
        const line = {
          d: path([...points]) ?? '',
          fill: 'none',
          strokeLinejoin: isLive ? 'bevel' : 'round',
          strokeLinecap: 'round',
        } as const;
        return (
          <>
            {!isLive && <path {...line} stroke="var(--card)" strokeWidth={2 * width} />}
            <path {...line} stroke={color} strokeWidth={width} strokeDasharray={isDashed ? dashes : undefined} />
            {points.filter(isAlone).map(({ at, value = 0 }) => (
              <circle key={at} cx={x(at)} cy={place(value)} r={1.6 * width} fill={color} />
            ))}
          </>
        );
      }}
    </LinePath>
  );
}

/** No line leads to a point without neighbours, which is a dot. */
const isAlone = ({ value }: LinePoint, index: number, all: readonly LinePoint[]): boolean =>
  Number.isFinite(value) && !Number.isFinite(all[index - 1]?.value) && !Number.isFinite(all[index + 1]?.value);

/** With their round ends. */
const dashes = '5 6';
