import { Brush } from '@visx/brush';
import { Group } from '@visx/group';
import { scaleLinear } from '@visx/scale';
import { useRef, useState } from 'react';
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

/** In px. */
const leastSwipe = 8;

interface SelectionInputs {
  plot: Placed;
  points: readonly unknown[];
  /** What the host wants selected. Another list moves the selection there. */
  extent: readonly number[] | undefined;
  isDisabled: boolean;
  onEnd: (span: Span, bars: number[]) => void;
}

/** Lets somebody drag a selection over the bars, and change it at its edges. It stays over its bars when they move. */
export function Selection({ plot, points, extent, isDisabled, onEnd }: SelectionInputs) {
  const [hasStarted, setHasStarted] = useState(false);
  const asked = { points, extent, selected: validExtent(extent, points.length), round: 0 };
  const [kept, keep] = useState(asked);
  if (kept.points !== points || kept.extent !== extent) keep({ ...asked, round: kept.round + 1 });
  const { left, right, top, bottom, bar } = plot;
  const [width, height] = [right - left, bottom - top];
  const leftEdge = (index: number) => plot.x(index) - bar / 2 - left;

  const isTouched = useRef(false);
  const end = (span: Span) => {
    // Whoever scrolls a phone taps on charts by the way, and means nothing by it.
    if (isTouched.current && span[1] - span[0] < leastSwipe) {
      return keep((before) => ({ ...before, round: before.round + 1 }));
    }
    const bars = points.flatMap((_, index) => (leftEdge(index) >= span[0] && leftEdge(index) <= span[1] ? index : []));
    const [first, last] = [bars[0], bars.at(-1)];
    keep((before) => ({
      ...before,
      selected: first === undefined || last === undefined ? undefined : [first, last],
    }));
    onEnd(span, bars);
  };
  return (
    <Group
      left={left}
      top={top}
      className={hasStarted ? 'chart__selection brush-started' : 'chart__selection'}
      pointerEvents={isDisabled ? 'none' : undefined}
      onPointerDownCapture={({ pointerType }) => {
        isTouched.current = pointerType === 'touch';
      }}
    >
      <Brush
        // It reads where to begin only once.
        key={`${width} ${height} ${kept.round}`}
        // Pixels in, pixels out.
        xScale={scaleLinear<number>({ domain: [0, width], range: [0, width] })}
        yScale={scaleLinear<number>({ domain: [0, height], range: [0, height] })}
        width={width}
        height={height}
        margin={{ left, top }}
        handleSize={16}
        useWindowMoveEvents={false}
        initialBrushPosition={
          kept.selected && {
            start: { x: leftEdge(kept.selected[0]) },
            end: { x: leftEdge(kept.selected[1]) + bar },
          }
        }
        selectedBoxStyle={{
          fill: 'var(--ink)',
          fillOpacity: isDisabled ? 0 : 0.1,
          stroke: 'var(--ink)',
          strokeOpacity: isDisabled ? 0 : 0.4,
        }}
        onBrushStart={() => kept.selected && setHasStarted(true)}
        // The library tells it in the middle of its own drawing.
        onBrushEnd={(bounds) => queueMicrotask(() => end(bounds ? [bounds.x0, bounds.x1] : [0, 0]))}
      />
    </Group>
  );
}
