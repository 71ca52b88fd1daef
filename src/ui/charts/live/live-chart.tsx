import { useEffect, useEffectEvent, useReducer, useRef } from 'react';
import { saidTime } from '../../../platform/time/said-time';
import { headCoachZone } from '../../zones';
import type { FrameInputs } from '../core/chart-frame';
import type { Named } from '../core/legend';
import { LineChart } from '../core/line-chart';
import { timesBetween } from '../core/ranges';
import { readable } from '../core/series';
import type { SampleWindow } from './sample-window';
import './live-charts.css';

/**
 * Draws anew in a steady beat, when `sample` says that there is something new. The beat begins when the chart is first
 * shown and ends when it goes.
 */
export function useBeat(everyMs: number, sample: () => boolean): void {
  const [, draw] = useReducer((drawn: number) => drawn + 1, 0);
  const look = useEffectEvent(sample);
  const beat = useRef(everyMs);
  useEffect(() => {
    const timer = setInterval(() => look() && draw(), beat.current);
    return () => clearInterval(timer);
  }, []);
}

/** Adds a listener to those of whoever gets the packets, for as long as the chart is there. It stays the first one. */
export function useListener<T extends (...args: never) => void>(listeners: T[] | undefined, listener: T): void {
  const own = useRef(listener);
  useEffect(() => {
    const hear = own.current;
    listeners?.push(hear);
    return () => {
      const place = listeners?.indexOf(hear) ?? -1;
      if (place >= 0) listeners?.splice(place, 1);
    };
  }, [listeners]);
}

interface LiveChartInputs extends Omit<FrameInputs, 'summary' | 'children'> {
  /** What is measured. */
  name: string;
  lines: readonly (Named & { window: SampleWindow })[];
  /** The axis reaches these values, whatever the readings. */
  cover?: readonly number[];
  /** Positions are times: the clock stands below, once there is one. */
  hasClock?: boolean;
  hasLegend?: boolean;
}

/** Readings while they arrive. It moves only with them. */
export const LiveChart = ({ name, lines, cover, hasClock, hasLegend, ...frame }: LiveChartInputs) => (
  <LineChart
    {...frame}
    lines={lines.map(({ key, color, window }) => ({ key, color, points: window.points }))}
    values={{ cover, text: threeDecimals }}
    positions={hasClock && lines.some(({ window }) => window.points.length > 0) ? clock : undefined}
    hasLegend={hasLegend}
    isLive
    summary={`${name}: ${lines.map(newestOf).join(', ')}`}
  />
);

const clock = {
  ticks: ([from, to]: readonly [number, number]) => timesBetween(from, to, 4),
  text: (at: number) => saidTime(at, 'hh:mm:ss A', headCoachZone()),
};

const threeDecimals = (value: number) => String(Number(value.toFixed(3)));

function newestOf({ key, window }: { key: string; window: SampleWindow }): string {
  const { value } = window.points.at(-1) ?? {};
  return `${key} ${value === undefined ? 'no data' : readable(value)}`;
}
