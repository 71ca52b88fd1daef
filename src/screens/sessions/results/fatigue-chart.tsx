/*
 * Draws one session's efficiency as bars on the first axis and fatigue as a line on the second.
 * The graph gets bare coordinates, so its tooltip finds the full point again by x. Ticks and look
 * are handed on to the graph as they come.
 */
import type { FatigueResultsRecord } from '../../../model/biometrics/fatigue.server';
import { TimeUtils } from '../../../model/people/time-utils.client';
import { TipRows } from '../../../ui/charts/core/tips';
import { ReportMultiBarLineGraph } from '../../../ui/charts/report/report-multi-bar-line-graph';
import { colors } from '../../../ui/colors';
import type { EfficiencyPoint, TickLabels } from './session-course';

interface ChartInputs {
  results: FatigueResultsRecord;
  ticks: TickLabels;
  height: number;
  y1AxisLabel?: string;
  rotateLabels?: number;
}

/** What a player brings onto the field for what the muscles give, and the other way round, through one session. */
export function FatigueChart({ results: { effNumbers, fatigueNumbers }, ticks, ...look }: ChartInputs) {
  // Time in practice counts from the first point, not from the start of the session. Without
  // points there is no start and no tooltip.
  const start = effNumbers[0]?.reportTime;
  // Keyed by x, because the bars below carry no more than x, y and colour.
  const points = new Map(effNumbers.map((point) => [point.x, point]));
  return (
    <ReportMultiBarLineGraph
      chartId="fatigue-vs-efficiency"
      bar1={{
        key: 'efficiency',
        color: colors.orange,
        type: 'bar',
        yAxis: 1,
        values: effNumbers.map(({ x, y, color }) => ({ x, y, color })),
      }}
      line1={{
        key: 'fatigue',
        color: colors.blue,
        type: 'line',
        yAxis: 2,
        values: fatigueNumbers.map(({ x, y }) => ({ x, y })),
      }}
      tooltipFunction={({ data }) => {
        // A missing x becomes -1, a key that finds nothing as long as no point has that x.
        const point = points.get(data.x ?? -1);
        return point && start && <PointTip point={point} start={start} />;
      }}
      {...ticks}
      {...look}
    />
  );
}

/**
 * The load is divided by 100 and shown with two decimals: 250 reads "2.50".
 */
const PointTip = ({ point, start }: { point: EfficiencyPoint; start: Date }) => (
  <TipRows
    title={point.timeLabelLocal ?? ''}
    rows={[
      ['Tag:', point.docTagName],
      ['L/R Quad:', point.ratios.quadFinding],
      ['L/R Hamstring:', point.ratios.hamFinding],
      ['L/R Glutes:', point.ratios.gluteFinding],
      ['Load:', (point.load / 100).toFixed(2)],
      ['Time in practice:', TimeUtils.displayDiffAsClock({ start, end: point.reportTime, hideSeconds: true })],
      ['x:', String(point.x)],
    ]}
  />
);
