import { useState } from 'react';
import { rounded } from '../../../platform/statistics';
import { saidTime } from '../../../platform/time/said-time';
import { zoneHere } from '../../../platform/time/zone-names';
import { type Day, dayOf } from '../../../platform/time/zones';
import { colorAt } from '../core/legend';
import { LineChart } from '../core/line-chart';

interface DayPoint {
  value: number;
  /** Earlier records have only a time, in milliseconds since 1970. */
  day?: Day;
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
  const placeOf = ({ day, numDate }: DayPoint) => Date.parse(day ?? dayOf(numDate, zone));
  const pointsOf = (points: readonly DayPoint[]) =>
    points.map((point) => ({ at: placeOf(point), value: rounded(point.value, 2) }));
  const days = [...new Set([...questionAGraphData, ...questionBGraphData].map(placeOf))].sort((a, b) => a - b);
  const weekdayAt = (at: number) => saidTime(at, 'ddd', 'UTC');
  return (
    <LineChart
      id={chartId}
      height={120}
      hasLegend
      lines={[
        { key: questionALabel, color: colorAt(0), points: pointsOf(questionAGraphData) },
        { key: questionBLabel, color: colorAt(1), points: pointsOf(questionBGraphData), isDashed: true },
      ]}
      positions={{ ticks: () => days, text: weekdayAt }}
      tipTitle={weekdayAt}
    />
  );
}
