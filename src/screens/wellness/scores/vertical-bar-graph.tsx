import type { Status } from '../../../ui/kit/status';
import './average-scores.css';

export interface BarValueRecord {
  /** From 0 to 100. */
  percentage: number;
  color: Status;
}

interface Inputs {
  values: readonly BarValueRecord[];
  width?: number;
  height?: number;
  barWidth?: number;
  barGap?: number;
  /** A letter below each bar, where it has one. */
  letters?: readonly string[];
}

/** A few days as small bars in tracks. More than have room stand closer. */
export function VerticalBarGraph(inputs: Inputs) {
  const { values, width = 128, height = 54, barWidth = 8, barGap = 12, letters = [] } = inputs;
  const pitch = Math.min(barWidth + barGap, (width + barGap) / Math.max(1, values.length));
  return (
    <svg
      className="vertical-bars"
      width={width + barGap}
      height={height + 20}
      viewBox={`${-barGap / 2} 0 ${width + barGap} ${height + 20}`}
      role="img"
      aria-label={values.map(({ percentage }, index) => `${letters[index] ?? ''} ${percentage}%`.trim()).join(', ')}
    >
      {values.map(({ percentage, color }, index) => {
        const filled = (height * Math.min(100, percentage)) / 100;
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its position
          <g key={index} transform={`translate(${index * pitch} 0)`}>
            <rect width={barWidth} height={height} fill="var(--line)" />
            <rect y={height - filled} width={barWidth} height={filled} rx="2" fill={`var(--${color})`} />
            <text x={barWidth / 2} y={height + 16} textAnchor="middle">
              {letters[index]}
            </text>
          </g>
        );
      })}
    </svg>
  );
}
