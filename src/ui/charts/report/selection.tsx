import { Brush } from '@visx/brush';
import { Group } from '@visx/group';
import { scaleLinear } from '@visx/scale';
import { useState } from 'react';
import { colors } from '../../colors';
import type { Placed } from '../core/layout';

/** Where a selection lies, in px of the plot. */
export type Span = readonly [left: number, right: number];

/** The first and the last bar of a selection. */
export type Extent = readonly [first: number, last: number];

/** Nothing unless both are bars, one after the other. */
export const validExtent = (extent: readonly number[] | undefined, bars: number): Extent | undefined => {
  const [first, last] = extent ?? [];
  if (!Number.isInteger(first) || !Number.isInteger(last) || first === undefined || last === undefined)
    return undefined;
  return first >= 0 && first < last && last < bars ? [first, last] : undefined;
};

interface SelectionInputs {
  plot: Placed;
  bars: number;
  extent: Extent | undefined;
  isDisabled: boolean;
  onEnd: (span: Span, bars: number[]) => void;
}

/** Lets somebody drag a selection over the bars, and change it at its edges. */
export function Selection({ plot, bars, extent, isDisabled, onEnd }: SelectionInputs) {
  const [hasStarted, setHasStarted] = useState(false);
  const { left, right, top, bottom, bar } = plot;
  const [width, height] = [right - left, bottom - top];
  const leftEdge = (index: number) => plot.x(index) - bar / 2 - left;

  const end = (span: Span) =>
    onEnd(
      span,
      Array.from({ length: bars }, (_, index) => index).filter(
        (index) => leftEdge(index) >= span[0] && leftEdge(index) <= span[1],
      ),
    );
  return (
    <Group
      left={left}
      top={top}
      className={hasStarted ? 'chart__selection brush-started' : 'chart__selection'}
      pointerEvents={isDisabled ? 'none' : undefined}
    >
      <Brush
        // A plot of another size has its bars elsewhere.
        key={`${width} ${height}`}
        // Pixels in, pixels out.
        xScale={scaleLinear<number>({ domain: [0, width], range: [0, width] })}
        yScale={scaleLinear<number>({ domain: [0, height], range: [0, height] })}
        width={width}
        height={height}
        margin={{ left, top }}
        handleSize={16}
        useWindowMoveEvents={false}
        initialBrushPosition={
          extent ? { start: { x: leftEdge(extent[0]) }, end: { x: leftEdge(extent[1]) + bar } } : undefined
        }
        selectedBoxStyle={{
          fill: colors.black,
          fillOpacity: isDisabled ? 0 : 0.1,
          stroke: colors.black,
          strokeOpacity: isDisabled ? 0 : 0.4,
        }}
        onBrushStart={() => extent && setHasStarted(true)}
        // The library tells it in the middle of its own drawing.
        onBrushEnd={(bounds) => queueMicrotask(() => end(bounds ? [bounds.x0, bounds.x1] : [0, 0]))}
      />
    </Group>
  );
}
