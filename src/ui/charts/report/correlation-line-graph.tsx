import { useState } from 'react';
import { rounded } from '../../../platform/statistics';
import { saidTime } from '../../../platform/time/said-time';
import { zoneHere } from '../../../platform/time/zone-names';
import { colorAt } from '../core/legend';
import { LineChart } from '../core/line-chart';

interface DayPoint {
  value: number;
  /** In milliseconds since 1970. */
  numDate: number;
}

interface CorrelationInputs {
  graphData: {
    questionALabel: string;
    questionBLabel: string;
    questionAGraphData: readonly DayPoint[];
    questionBGraphData: readonly DayPoint[];
  };
  chartId?: string;
  /** Whose calendar tells the days; without it the device's. */
  zone?: string | undefined;
}

/** The team's daily averages of two questions that moved together, or against each other. It draws what it was first given. */
export function CorrelationLineGraph(first: CorrelationInputs) {
  const [{ graphData, chartId = 'debugGraph', zone = zoneHere() }] = useState(first);
  const { questionALabel, questionBLabel, questionAGraphData, questionBGraphData } = graphData;
  // Each point of the first question has one of the second on the same day.
  const pointsOf = (points: readonly DayPoint[]) =>
    questionAGraphData.flatMap((_, index) => {
      const point = points[index];
      return point ? { at: point.numDate, value: rounded(point.value, 2) } : [];
    });
  const dayAt = (numDate: number) => saidTime(numDate, 'ddd', zone);
  return (
    <LineChart
      id={chartId}
      height={120}
      hasLegend
      lines={[
        { key: questionALabel, color: colorAt(0), points: pointsOf(questionAGraphData) },
        { key: questionBLabel, color: colorAt(1), points: pointsOf(questionBGraphData), isDashed: true },
      ]}
      positions={{ ticks: () => questionAGraphData.map(({ numDate }) => numDate), text: dayAt }}
      tipTitle={dayAt}
    />
  );
}
