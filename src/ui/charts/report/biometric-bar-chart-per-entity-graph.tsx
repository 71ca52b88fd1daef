/*
 * Turns records of players, groups, teams or periods into bar series and draws them upright, or
 * lying down where names would not fit. seriesOf builds the series, from ready ones or by picking
 * metrics out of the records, and labels, scale, tips and summary all derive from its result.
 * Labels come from the first series and the others are matched to it by position, so the series
 * must list their bars in the same order. ChartFrame hands over the room, and isLying decides from
 * it both the height and the kind of drawing, which keeps the two in step.
 */
import { useState } from 'react';
import { colors } from '../../colors';
import { ChartFrame, type Room } from '../core/chart-frame';
import { widestOf, widthOf } from '../core/labels';
import { Legend, type Named } from '../core/legend';
import { type LyingBar, LyingBars, lyingHeight } from '../core/lying-bars';
import { Bars } from '../core/marks';
import { Plot } from '../core/plot';
import { rangeOver, ticksBetween } from '../core/ranges';
import { type ChartSeriesRecord, summaryOf, toneOf } from '../core/series';
import { TipRows } from '../core/tips';

/**
 * The order is the precedence: seriesOf labels the bars by the first of these fields that is
 * filled, so a record with both a lastName and a date goes by its lastName.
 */
const naming = ['lastName', 'groupName', 'teamName', 'date', 'week'] as const;

/** A player, a group, a team, a date or a week, and its figures by their names. */
type EntityRecord = Partial<Record<(typeof naming)[number], string | number | null>> & {
  biometricData: Readonly<Record<string, unknown>> | null;
};

interface EntityGraphInputs {
  biometricsPerEntity: readonly EntityRecord[];
  graphMetric1?: string;
  graphMetric2?: string;
  graphMetric3?: string;
  graphKey1?: string;
  graphKey2?: string;
  graphKey3?: string;
  chartId?: string;
  width?: number | string;
  /**
   * Holds for upright bars only; lying bars get their height from lyingHeight.
   */
  height?: number;
  /** Several series, not one. */
  isStackedChart?: boolean;
  /** Several series stand on each other, not side by side. */
  isStacked?: boolean;
  rotateLabels?: number;
  reduceXTicks?: boolean;
  /**
   * Shown only with isStackedChart, and only beside upright bars.
   */
  yAxisLabel?: string;
  showLabelsInBars?: boolean;
  labelInBarsDecimals?: number;
  /** Writes figures in full. */
  noForcedRounding?: boolean;
  /** Ready series, used in place of the metrics. */
  formatedGraphData?: readonly ChartSeriesRecord[] | undefined;
}

interface Series extends Named {
  bars: readonly { label: string; value: number; color: string }[];
}

/** Figures of each player, group, day or week as bars. It draws what it was first given. */
export function BiometricBarChartPerEntityGraph(first: EntityGraphInputs) {
  // State keeps the first inputs for as long as the component is mounted, so later props change
  // nothing. A host that wants other data drawn has to mount it anew, for example under another
  // key.
  const [inputs] = useState(first);
  const { chartId = 'sessionLoadPerPlayer', width, height = 400, isStackedChart, isStacked, showLabelsInBars } = inputs;
  const series = seriesOf(inputs);
  const labels = (series[0]?.bars ?? []).map(({ label }) => label);
  // With the default of 0 decimals 7.46 is written "7"; with noForcedRounding it stays "7.46" and
  // labelInBarsDecimals is ignored.
  const write = (value: number) =>
    inputs.noForcedRounding ? String(value) : value.toFixed(inputs.labelInBarsDecimals ?? 0);

  // Serves only to measure the widest figure in isLying. Zeros are empty here because no figure is
  // drawn for them.
  const figures = series.flatMap(({ bars }) =>
    bars.map(({ value }) => (value && showLabelsInBars ? write(value) : '')),
  );
  const lying: LyingBar[] = labels.map((label, index) => ({
    label,
    parts: series.flatMap(({ bars }) => {
      // A series with fewer bars than the first adds no part at this index; a bar of 0 keeps its
      // part but has no text.
      const bar = bars[index];
      return bar ? { ...bar, text: bar.value && showLabelsInBars ? write(bar.value) : '' } : [];
    }),
  }));
  /** Names lie when they, or their figures, have no room side by side. Days and weeks give way instead. */
  const isLying = ({ width: room, em }: Pick<Room, 'width' | 'em'>) => {
    // 5 em are set aside before the bars share the width. At 600 px, an em of 12 and 20 labels a
    // column is (600 - 60) / 20 = 27 px. It must exceed the widest figure, or 18 px if that is
    // more, plus 4, so figures under 23 px fit. With 30 labels it is 18 px and nothing fits.
    const column = (room - 5 * em) / labels.length;
    const hasRoom = column > Math.max(widestOf(figures, em), 1.5 * em) + 4;
    // Two letters in a row mark a label as a name: "Zone" counts, "12/3" or "W7" doesn't. One such
    // label is enough to lay down the whole chart. Without labels the result is false, so an empty
    // chart goes to Plot and its isEmpty.
    return !hasRoom && labels.some((label) => /\p{L}{2}/u.test(label)) && widthOf(labels.join(' '), em) > 0;
  };
  const totals = labels.map((_, index) => series.reduce((sum, { bars }) => sum + (bars[index]?.value ?? 0), 0));
  // Zero is always in the range, and 0.5 keeps a single series of zeros from having a range
  // without extent. Stacked bars need the sums: 3 under 4 reaches 7, where side by side 4 is
  // enough.
  const range = rangeOver([
    0,
    ...(isStackedChart ? [] : [0.5]),
    ...(isStackedChart && isStacked ? totals : series.flatMap(({ bars }) => bars.map(({ value }) => value))),
  ]);
  // Positions are indexes, not names, so two players with the same name keep separate columns.
  const places = labels.map((_, index) => index);
  return (
    <div className="biometric-bar-chart-graphs-container" style={{ maxWidth: width }}>
      {series.length > 1 && <Legend of={series} />}
      <ChartFrame
        id={chartId}
        height={(room) => (isLying(room) ? lyingHeight(lying, room.em, isStacked) : height)}
        summary={series.map(({ key, bars }) => summaryOf(key, bars)).join('. ')}
      >
        {(room) =>
          isLying(room) ? (
            <LyingBars room={room} bars={lying} isStacked={isStacked} />
          ) : (
            <Plot
              room={room}
              isEmpty={labels.length === 0}
              values={{
                range,
                ticks: ticksBetween(...range, 4),
                title: isStackedChart ? inputs.yAxisLabel : undefined,
              }}
              positions={{
                places,
                labels: labels.map((text, at) => ({ at, text })),
                turn: inputs.rotateLabels ?? usualTurn,
              }}
              figures={
                showLabelsInBars
                  ? series.map(({ color, bars }) => ({
                      color: series.length > 1 ? color : undefined,
                      labels: bars.flatMap(({ value }, at) => (value ? { at, text: write(value) } : [])),
                    }))
                  : undefined
              }
              tip={{
                places,
                // Unlike the figures at the bars, a tip writes a zero out, and a missing bar reads
                // as zero too.
                show: (at) => (
                  <TipRows
                    title={labels[at] ?? ''}
                    rows={series.map(({ key, bars }) => [key, write(bars[at]?.value ?? 0)])}
                  />
                ),
              }}
            >
              {(plot) =>
                series.map(({ bars }, index) => (
                  <Bars
                    // biome-ignore lint/suspicious/noArrayIndexKey: a series is its position, two may have one name
                    key={index}
                    plot={plot}
                    share={isStacked ? undefined : [index, series.length]}
                    bars={bars.map(({ value, color }, at) => ({
                      at,
                      value,
                      color,
                      from: isStacked
                        ? series.slice(0, index).reduce((sum, below) => sum + (below.bars[at]?.value ?? 0), 0)
                        : 0,
                    }))}
                  />
                ))
              }
            </Plot>
          )
        }
      </ChartFrame>
    </div>
  );
}

/** Names that have no room side by side. */
const usualTurn = -35;

/**
 * Colours for ready series that bring none of their own; they repeat, so a fourth series is blue
 * again.
 */
const seriesColors = [colors.blue, colors.red, colors.green] as const;

function seriesOf(inputs: EntityGraphInputs): Series[] {
  const { isStackedChart, formatedGraphData, graphMetric1, graphMetric2, graphMetric3 } = inputs;
  if (isStackedChart && formatedGraphData) {
    return formatedGraphData.map(({ key, color, values }, index) => {
      // A point's own colour goes before this one, which goes before the fallback by position.
      const own = toneOf(color) ?? seriesColors[index % seriesColors.length] ?? colors.blue;
      const bars = values.map((point) => ({
        label: point.label ?? '',
        value: point.value ?? point.y ?? 0,
        color: toneOf(point.color) ?? own,
      }));
      return { key, color: own, bars };
    });
  }
  // Records without biometricData get no bar at all, rather than one of zero. Filtering comes
  // first because the next line judges by the first record that remains.
  const entities = inputs.biometricsPerEntity.filter(({ biometricData }) => biometricData);
  // One field names all bars. A later record that lacks it gets an empty label, even if another of
  // its fields is filled.
  const name = naming.find((field) => entities[0]?.[field]) ?? 'week';
  const metrics = [
    { metric: graphMetric1, key: inputs.graphKey1, color: colors.blue },
    ...(isStackedChart ? [{ metric: graphMetric2, key: inputs.graphKey2, color: colors.red }] : []),
    ...(isStackedChart && graphMetric3 ? [{ metric: graphMetric3, key: inputs.graphKey3, color: colors.green }] : []),
  ];
  // Number reads texts such as "7.5" as well; whatever is missing or no number becomes 0, so the
  // sums and the range never meet NaN.
  return metrics.map(({ metric = '', key = '', color }) => ({
    key,
    color,
    bars: entities.map((entity) => ({
      label: String(entity[name] ?? ''),
      value: Number(entity.biometricData?.[metric]) || 0,
      color,
    })),
  }));
}
