import { useState } from 'react';
import { nameOf } from '../../../model/surveys/question';
import { saidTime } from '../../../platform/time/said-time';
import { colors } from '../../colors';
import { BarChart } from '../core/bar-chart';
import './report-charts.css';

interface ZScorePoint {
  score: number;
  /** The day to which it belongs. */
  zScoreDate: Date;
}

interface ZScoreInputs {
  graphData: { zScores: readonly ZScorePoint[]; questionDoc?: Parameters<typeof nameOf>[0] };
  chartId?: string;
  chartHeight?: number;
  chartWidth?: number;
  maxHeight?: number;
  noLabel?: boolean;
  /** Whose calendar tells the days. */
  zone?: string | undefined;
}

/** How unusual each day was: a bar down is a day worse than most. It draws what it was first given. */
export function ZScoreGraph(first: ZScoreInputs) {
  const [inputs] = useState(first);
  const { graphData, chartId = 'debugGraph', chartHeight = 100, chartWidth = 280, maxHeight, noLabel } = inputs;
  const label = nameOf(graphData.questionDoc ?? {});
  return (
    <div className="z-score-graph" style={{ maxHeight }}>
      {!noLabel && <h3>{label}</h3>}
      <BarChart
        id={chartId}
        name={label || 'Against usual days'}
        width={chartWidth}
        height={chartHeight}
        bars={graphData.zScores.map(({ score, zScoreDate }) => ({
          label: saidTime(zScoreDate, 'ddd', inputs.zone ?? 'UTC'),
          value: score,
          color: colorOf(score),
        }))}
        cover={[-2, 2]}
        ticks={() => [-2, 0, 2]}
        figure={oneDecimal}
      />
    </div>
  );
}

function colorOf(score: number): string {
  if (score < -1.5) return colors.red;
  return score < 0 ? colors.yellow : colors.green;
}

/** Never "-0.0". */
const oneDecimal = (value: number) => (Math.round(10 * value) / 10 || 0).toFixed(1);
