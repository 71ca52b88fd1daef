import type { TableColumnRecord } from './table-utils';

interface BarInputs {
  /** From -100 to 100: to the right of the middle is more than usual, to the left is less. */
  value: number;
  barColor?: string;
  lineColor?: string;
  labelFormat?: (value: number) => string | number;
}

const wholePercent = (value: number) => `${Math.trunc(value) || 0}%`;

/** A figure over a thin bar that tells how far it lies from the usual one. */
export function PercentageBarSvg({ value, barColor, lineColor, labelFormat = wholePercent }: BarInputs) {
  const width = Math.trunc(Math.abs(value)) || 0;
  return (
    <span className="percentage-bar">
      <b>{labelFormat(value)}</b>
      <svg viewBox="0 0 200 20" preserveAspectRatio="none" aria-hidden>
        <rect x={value < 0 ? 100 - width : 100} y="3" width={width} height="14" fill={barColor} />
        <line x1="100" x2="100" y2="20" stroke={lineColor} />
      </svg>
    </span>
  );
}

type Renderer = TableColumnRecord['columnRenderer'];

/** Figures below each other are compared at a glance when their points are. */
export const twoDecimals: Renderer = ({ value }) => (typeof value === 'number' ? value.toFixed(2) : null);

/** Yards and metres are whole. */
const readable = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? value.toFixed(Number.isInteger(value) ? 0 : 2) : '';

export const distanceCell: Renderer = ({ value }) => readable(value);

/** For columns whose rows hold a bar: its fields end in `_bar` and `_label`. */
export const barCell: Renderer = ({ cell, column: { dataKey } }) => (
  <PercentageBarSvg
    value={Number(cell[`${dataKey}_bar`]) || 0}
    labelFormat={() => readable(cell[`${dataKey}_label`])}
  />
);
