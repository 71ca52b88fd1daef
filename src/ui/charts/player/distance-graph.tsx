/*
 * Draws an SVG cross inside a frame, with one marker for each direction. A share sets both how far
 * its marker lies from the centre and how long it is, so all geometry derives from the centre and
 * the insets. When all four shares are 0, a dot in the centre takes the markers' place.
 */
import { memo } from 'react';
import { colors } from '../../colors';
import { wholePercent } from '../../kit/figures';
import '../core/charts.css';

type Share = number | string;

interface DistanceInputs {
  width?: number;
  height?: number;
  /** Shares of the distance, from 0 to 1. */
  forward?: Share;
  back?: Share;
  left?: Share;
  right?: Share;
  noBorder?: boolean;
}

const inset = { side: 48, end: 20, label: 24 };
const marker = { longest: 40, thickness: 3 };

/** How a distance splits into forward, back, left and right: the farther out a marker, and the longer, the more. */
export const DistanceGraph = memo(function DistanceGraph(inputs: DistanceInputs) {
  const { width = 315, height = 200, noBorder } = inputs;
  // Missing shares and text that isn't a number become 0, so NaN reaches neither the coordinates
  // nor the summary.
  const [forward, back, left, right] = [inputs.forward, inputs.back, inputs.left, inputs.right].map(
    (share) => Number(share) || 0,
  ) as [number, number, number, number];
  const [x, y] = [Math.floor(width / 2), Math.floor(height / 2)];
  const bottom = height - inset.end;
  // The way from the centre to the frame. At 315 by 200 these are 109 and 80, so a left share of
  // 0.5 puts its marker at 157 - 54.5 = 102.5.
  const [toSide, toEnd] = [x - inset.side, y - inset.end];

  // A share of 0.25 gives a length of 10, and from 1 on it stays at 40. A share of 0 has no
  // length, so its marker doesn't show beside the others.
  const lengthOf = (share: number) => Math.min(marker.longest * share, marker.longest);
  const upright = (share: number, at: number) => (
    <rect x={at} y={y - lengthOf(share) / 2} width={marker.thickness} height={lengthOf(share)} />
  );
  const flat = (share: number, at: number) => (
    <rect x={x - lengthOf(share) / 2} y={at} width={lengthOf(share)} height={marker.thickness} />
  );
  // The outer border borrows this stroke too, but `noBorder` takes away only that one.
  const frame = { fill: 'none', stroke: 'var(--track)' };
  const summary = Object.entries({ Forward: forward, Back: back, Left: left, Right: right })
    .map(([name, share]) => `${name} ${wholePercent(share)}%`)
    .join(', ');
  return (
    <svg
      className="chart"
      fill="var(--ink)"
      viewBox={`0 0 ${width} ${height}`}
      style={{ maxWidth: width, overflow: 'hidden' }}
      role="img"
      aria-label={summary}
    >
      <rect width={width} height={height} fill="var(--card)" stroke={noBorder ? 'none' : frame.stroke} />
      <rect x={inset.side} y={inset.end} width={width - 2 * inset.side} height={height - 2 * inset.end} {...frame} />
      <path d={`M${inset.side} ${y}H${width - inset.side}M${x} ${bottom}V${inset.end}`} stroke={colors.blue} />
      <g textAnchor="middle" fontSize="12">
        <text x={x} y={inset.end - 4}>
          Forward
        </text>
        <text x={x} y={bottom + 13}>
          Back
        </text>
        <text x={inset.label} y={y} dy="0.35em">
          Left
        </text>
        <text x={width - inset.label} y={y} dy="0.35em">
          Right
        </text>
      </g>
      {forward || back || left || right ? (
        <>
          {upright(left, x - left * toSide)}
          {upright(right, x + right * toSide - 1)}
          {flat(forward, y - forward * toEnd)}
          {flat(back, y + back * toEnd - 1)}
        </>
      ) : (
        <circle cx={x} cy={y} r={6} />
      )}
    </svg>
  );
});
