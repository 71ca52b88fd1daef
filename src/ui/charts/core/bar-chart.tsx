import type { ReactNode } from 'react';
import { colors } from '../../colors';
import { ChartFrame, type FrameInputs } from './chart-frame';
import type { Placed, PositionAxis, ValueAxis } from './layout';
import { Bars } from './marks';
import { Plot } from './plot';
import { rangeOver } from './ranges';
import { summaryOf, toneOf } from './series';
import { TipRows } from './tips';

interface ChartBar {
  label: string;
  value: number;
  color?: string | undefined;
}

export interface BarChartInputs extends Omit<FrameInputs, 'summary' | 'children'> {
  /** What the figures are. */
  name: string;
  bars: readonly ChartBar[];
  /** The axis reaches these values, whatever the bars. It always holds zero. */
  cover?: readonly number[];
  /** Which values the axis names, of the range that it has. */
  ticks?: (range: readonly [number, number]) => readonly number[];
  /** Which bars have their label; without it all that have room. */
  isLabelled?: (index: number) => boolean;
  /** Writes each bar's figure below it. */
  figure?: ((value: number) => string) | undefined;
  values?: Pick<ValueAxis, 'text' | 'title'>;
  positions?: Pick<PositionAxis, 'title' | 'turn' | 'isHidden'>;
  /** Tells a bar's figure to who points at it. */
  hasTips?: boolean;
  /** The bars are still on their way. */
  isWaiting?: boolean;
  /** What lies over the bars. */
  over?: (plot: Placed) => ReactNode;
}

/** Bars whose labels aren't shown are told without them, too. */
const unnamed = ({ value }: ChartBar) => ({ label: '', value });

/** One bar a place. */
export function BarChart(inputs: BarChartInputs) {
  const { name, bars, cover = [], ticks = () => [], isLabelled = () => true, figure, ...rest } = inputs;
  const { values, positions, hasTips, isWaiting, over, ...frame } = rest;
  const range = rangeOver([0, ...cover, ...bars.map(({ value }) => value)]);
  const places = bars.map((_, index) => index);
  const write = figure ?? String;
  const tip = {
    places,
    show: (at: number) => {
      const bar = bars[at];
      return bar && <TipRows title={bar.label} rows={[[name, write(bar.value)]]} />;
    },
  };
  return (
    <ChartFrame summary={summaryOf(name, positions?.isHidden ? bars.map(unnamed) : bars)} {...frame}>
      {(room) => (
        <Plot
          room={room}
          values={{ ...values, range, ticks: ticks(range) }}
          positions={{
            ...positions,
            places,
            labels: bars.flatMap(({ label }, at) => (isLabelled(at) ? { at, text: label } : [])),
          }}
          figures={
            figure && [{ labels: bars.flatMap(({ value }, at) => (value === 0 ? [] : { at, text: figure(value) })) }]
          }
          tip={hasTips ? tip : undefined}
          isEmpty={bars.length === 0 && !isWaiting}
        >
          {(plot) => (
            <>
              <Bars
                plot={plot}
                bars={bars.map(({ value, color }, at) => ({ at, value, color: toneOf(color) ?? colors.blue }))}
              />
              {over?.(plot)}
            </>
          )}
        </Plot>
      )}
    </ChartFrame>
  );
}
