/*
 * Draws daily loads as bars with a line for one of two averages, chosen by a switch above the
 * chart. The chosen average lives in state, while the days shown are worked out from the room that
 * ChartFrame hands over. Bars, figures, game icons and line all take their places from the index
 * in the full list of days, so the three series must run parallel, one point a day.
 */
import GameIcon from '@mui/icons-material/ConfirmationNumber';
import { memo, type ReactNode, useState } from 'react';
import { colors } from '../../colors';
import { Either } from '../../kit/choices';
import { ChartFrame } from '../core/chart-frame';
import { widestOf } from '../core/labels';
import { Bars, Line } from '../core/marks';
import { Plot } from '../core/plot';
import { ticksBetween } from '../core/ranges';
import { type ChartPointRecord, type ChartSeriesRecord, loadColor, summaryOf, toneOf } from '../core/series';
import './load-chart.css';

interface LoadGraphInputs {
  chartId: string;
  data: {
    bar: ChartSeriesRecord;
    /** The average load of 7 days, one point a bar. */
    acute: ChartSeriesRecord;
    /** The average load of 21 days. */
    chronic: ChartSeriesRecord;
  };
  /** Stands beside the switch, such as a card's heading. */
  title?: ReactNode;
  width?: number | string;
  height?: number;
}

/**
 * These texts are the options of the switch, the type of its state and what the choice of line
 * compares with, so a renamed option must change there too.
 */
const averages = ['7-day', '21-day'] as const;

/** The load of recent session days under the average that led up to them: as many of the last days as there is room for. */
export const ReportAcuteChronicLoadGraph = memo(function ReportAcuteChronicLoadGraph(inputs: LoadGraphInputs) {
  const { chartId, data, title, width, height = 150 } = inputs;
  const [average, setAverage] = useState<(typeof averages)[number]>('7-day');
  const line = average === '7-day' ? data.acute : data.chronic;
  const days = data.bar.values;
  // Stands after useState, since React needs the same hooks to run in every render, also when
  // there are no days.
  if (days.length === 0) return null;
  // Covers all days, also those that have no room in the drawing.
  const summary = summaryOf(
    'Load',
    days.map(({ label = '', value }) => ({ label, value: value ?? 0 })),
  );
  return (
    <div className="report-acute-chronic-load-graph-container">
      <div className="load-chart__head">
        {title}
        <Either options={averages} chosen={average} choose={setAverage} />
      </div>
      <ChartFrame id={`acute-chronic-load-graph-${chartId}`} summary={summary} width={width} height={height}>
        {(room) => {
          // Measured over all days, not just the shown ones: which days are shown depends on this
          // width.
          const column = widestOf(
            days.flatMap(({ label = '', value }) => [label, loadText(value)]),
            room.em,
          );
          // 3.5 em are set aside, and half an em goes between columns. At 400 px, an em of 12 and
          // a column of 28 that gives 358 / 34, so 10 bars: of 30 days the first shown is number
          // 20, counted from 0. With 8 days the difference is negative and Math.max keeps it at 0.
          const first = Math.max(0, days.length - Math.floor((room.width - 3.5 * room.em) / (column + room.em / 2)));
          const bars = days.slice(first).map((day, index) => ({ ...day, at: first + index, value: day.value ?? 0 }));
          // After light days the averages are the highest. All loads 0 still have a scale.
          const usual = [data.acute, data.chronic].flatMap(({ values }) => values.slice(first).map(({ y }) => y ?? 0));
          // Both averages count, not just the chosen one, so the switch doesn't change the scale.
          // Loads count from all days, averages only from the shown ones. A highest value of 12.3
          // gives 13.
          const most = Math.ceil(Math.max(...days.map(({ value }) => value ?? 0), ...usual)) || 1;
          // A missing average stays undefined instead of becoming 0 as a missing load does, since
          // 0 would be a false average.
          const points = line.values.slice(first).map(({ y }, index) => ({ at: first + index, value: y ?? undefined }));
          return (
            <Plot
              room={room}
              headroom={18}
              positions={{
                places: bars.map(({ at }) => at),
                labels: bars.map(({ at, label = '' }) => ({ at, text: label })),
                title: 'Time',
              }}
              values={{
                range: [0, most],
                ticks: ticksBetween(0, most, 3).filter(Boolean),
                title: 'Load',
              }}
              figures={[{ labels: bars.map(({ at, value }) => ({ at, text: loadText(value) })) }]}
            >
              {(plot) => (
                <>
                  <Bars
                    plot={plot}
                    bars={bars.map(({ at, value, color }) => ({ at, value, color: loadColor(value, color) }))}
                  />
                  {bars.filter(isGame).map(({ at, value }) => (
                    <GameIcon
                      key={at}
                      x={plot.x(at) - 8}
                      y={plot.y(value) - 18}
                      width={16}
                      height={16}
                      color="action"
                    />
                  ))}
                  <Line plot={plot} points={points} color={toneOf(line.color) ?? colors.red} />
                </>
              )}
            </Plot>
          );
        }}
      </ChartFrame>
    </div>
  );
});

/** Days with a game come in green; the icon says so to those who don't tell the colours. */
const isGame = ({ color }: ChartPointRecord) => color?.toLowerCase() === colors.green.toLowerCase();

/**
 * Measures the columns and writes the figures, so the width reserved is that of the text drawn.
 */
const loadText = (value: number | null | undefined) => (value ?? 0).toFixed(0);
