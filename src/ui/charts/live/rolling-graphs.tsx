/*
 * Draws what callers' functions return, beat by beat. At each beat the function is asked, usable
 * numbers go into a window under a running position, and the answer to the beat says whether to
 * draw again. Windows and counters live in refs, so adding points doesn't draw by itself.
 */
import { useRef } from 'react';
import { colors } from '../../colors';
import { LiveChart, useBeat } from './live-chart';
import { liveFlags } from './live-source';
import { SampleWindow } from './sample-window';

type Reading = number | readonly number[] | null | undefined;

interface RollingInputs {
  chartId?: string;
  chartWidth?: number | string;
  chartHeight?: number;
  /** One number, or a list of those that are new. */
  graphData: () => Reading;
  /** "array" for lists. */
  dataInput?: string;
  /** How many points stay. */
  arrayLimit?: number;
  chartUpdateMs?: number;
}

/** The points that a reading brings: none when it isn't what was asked for. */
const newPoints = (reading: Reading, dataInput: string | undefined): readonly number[] => {
  // The reading must have the form that was asked for: a single 5 brings nothing in list mode, and
  // a list brings nothing without it.
  if (dataInput === 'array') return Array.isArray(reading) ? reading : [];
  return isNumber(reading) ? [reading] : [];
};

/**
 * 0 is a reading like others, so callers must not test for truth instead.
 */
const isNumber = (reading: unknown): reading is number => typeof reading === 'number' && !Number.isNaN(reading);

/**
 * Made once, outside the components. The axis reaches 0 and 100 even when the readings stay
 * between them.
 */
const percent = [0, 100];

/** What a function returns, as it goes on. */
export function DebugGraph(inputs: RollingInputs) {
  // At one number every 48 ms, 600 points are about 29 seconds. Lists fill the window sooner.
  const { chartId = 'debugGraph', chartWidth = 340, chartHeight, arrayLimit = 600, chartUpdateMs = 48 } = inputs;
  const window = useRef(new SampleWindow(arrayLimit)).current;
  const count = useRef(0);
  useBeat(chartUpdateMs, () => {
    const points = newPoints(inputs.graphData(), inputs.dataInput);
    for (const value of points) window.add(count.current++, value);
    // Without new points the chart isn't drawn again.
    return points.length > 0;
  });
  return (
    <div style={{ minHeight: chartHeight }}>
      <LiveChart
        id={chartId}
        name="Live readings"
        lines={[{ key: 'my test', color: colors.blue, window }]}
        cover={percent}
        width={chartWidth}
        height={chartHeight ?? 200}
      />
    </div>
  );
}

interface DualInputs extends RollingInputs {
  rightEMGData: () => number | null | undefined;
  rightEMGDataColor?: string;
}

/** Both sides of a muscle. It stands still while the live view does. */
export function DualEMGGraph(inputs: DualInputs) {
  const { chartId = 'debugGraph', chartWidth = 340, chartHeight, arrayLimit = 600, chartUpdateMs = 48 } = inputs;
  const left = useRef(new SampleWindow(arrayLimit)).current;
  const right = useRef(new SampleWindow(arrayLimit)).current;
  // One counter for both sides, so that their points share positions.
  const count = useRef(0);
  useBeat(chartUpdateMs, () => {
    // Comes before the readings are asked for: during a pause neither function is called and the
    // counter stands still.
    if (liveFlags.pauseDataFeed) return false;
    const points = newPoints(inputs.graphData(), inputs.dataInput);
    if (inputs.dataInput === 'array') {
      for (const value of points) left.add(count.current++, value);
      return points.length > 0;
    }
    const [value] = points;
    const other = inputs.rightEMGData();
    // Both sides or neither. With 42 on the left and null on the right nothing is added, and the
    // next full pair takes the same position.
    if (value === undefined || !isNumber(other)) return false;
    left.add(count.current, value);
    // The counter moves only with this second point. Raised a line earlier, it would set the right
    // side one position off.
    right.add(count.current++, other);
    return true;
  });
  return (
    <div style={{ minHeight: chartHeight }}>
      <LiveChart
        id={chartId}
        name="Live readings"
        lines={[
          { key: 'left', color: colors.blue, window: left },
          { key: 'right', color: inputs.rightEMGDataColor ?? colors.orange, window: right },
        ]}
        cover={percent}
        width={chartWidth}
        height={chartHeight ?? 200}
        hasLegend
      />
    </div>
  );
}
