import { useCallback, useRef } from 'react';
import {
  type BrushRecord,
  ReportBarGraph,
  type ReportBarGraphInputs,
} from '../../../ui/charts/report/report-bar-graph';
import type { Extent, IntervalPoint } from './session-times';

/** The load of a stretch of time. */
export interface LoadSeries {
  key: string;
  color: string;
  values: readonly IntervalPoint[];
}

interface GraphInputs extends Pick<ReportBarGraphInputs, 'chartId' | 'showLabelsInBars' | 'disabled'> {
  graphData: LoadSeries;
  extent: Extent | undefined;
  onBrush: (bars: readonly IntervalPoint[]) => void;
}

/** Loads on which a stretch can be marked. Typing elsewhere in the form doesn't draw them anew. */
export function PlayerLoadGraph({ onBrush, ...graph }: GraphInputs) {
  const latest = useRef(onBrush);
  latest.current = onBrush;
  const select = useCallback((brush: BrushRecord<IntervalPoint>) => latest.current(brush.graphDataFilteredValues), []);
  return (
    <ReportBarGraph
      height={150}
      isTime
      xAxisLabel="Time"
      yAxisLabel="Load"
      numTicks={15}
      showAllTicks={graph.graphData.values.length < 30}
      includeBrush
      {...graph}
      onBrushParentCallback={select}
    />
  );
}
