import { Fragment } from 'react';
import type { Room } from './chart-frame';
import { shortened, widestOf } from './labels';

export interface LyingBar {
  label: string;
  /** One part a series, each with its figure. */
  parts: readonly { value: number; color: string; text: string }[];
}

interface LyingInputs {
  room: Room;
  bars: readonly LyingBar[];
  /** The parts of a bar follow each other on one line. */
  isStacked?: boolean;
}

const thickness = 12;
const space = 8;

const linesOf = (bar: LyingBar, isStacked: boolean | undefined) => (isStacked ? 1 : Math.max(1, bar.parts.length));

/** How much room bars with names need. */
export const lyingHeight = (bars: readonly LyingBar[], em: number, isStacked?: boolean): number =>
  bars.reduce((sum, bar) => sum + linesOf(bar, isStacked) * lineOf(em) + space, 0);

const lineOf = (em: number) => Math.max(thickness, Math.ceil(em)) + 2;

/** Bars with names lie below each other: the name, the bar, its figure. So there is room for every name. */
export function LyingBars({ room: { width, em }, bars, isStacked }: LyingInputs) {
  const names =
    Math.min(
      widestOf(
        bars.map(({ label }) => label),
        em,
      ),
      0.35 * width,
    ) + 8;
  const textOf = ({ parts }: LyingBar) => parts.map(({ text }) => text).join(' + ');
  const texts = isStacked ? bars.map(textOf) : bars.flatMap(({ parts }) => parts.map(({ text }) => text));
  const room = Math.max(0, width - names - widestOf(texts, em) - 8);
  const totals = bars.map(({ parts }) =>
    isStacked ? parts.reduce((sum, { value }) => sum + value, 0) : Math.max(0, ...parts.map(({ value }) => value)),
  );
  const scale = room / (Math.max(...totals) || 1);
  const line = lineOf(em);
  let y = space / 2;
  return bars.map((bar, index) => {
    const top = y;
    y += linesOf(bar, isStacked) * line + space;
    let x = names;
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its position
      <Fragment key={index}>
        <text y={top + line / 2} dy="0.35em">
          {shortened(bar.label, names - 8, em)}
        </text>
        {bar.parts.map(({ value, color, text }, part) => {
          const length = Math.max(0, value * scale);
          const start = x;
          if (isStacked) x += length;
          const lineTop = top + (isStacked ? 0 : part * line);
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: a part is its position
            <Fragment key={part}>
              <rect x={start} y={lineTop + 1} width={length} height={thickness} rx="3" fill={color} />
              {!isStacked && (
                <text className="chart__value" x={start + length + 6} y={lineTop + line / 2} dy="0.35em">
                  {text}
                </text>
              )}
            </Fragment>
          );
        })}
        {isStacked && (
          <text className="chart__value" x={x + 6} y={top + line / 2} dy="0.35em">
            {textOf(bar)}
          </text>
        )}
      </Fragment>
    );
  });
}
