import { useEffect, useReducer, useRef, useState } from 'react';
import { mean } from '../../../platform/statistics';
import { colors } from '../../colors';
import { LiveChart } from './live-chart';
import { liveFlags } from './live-source';
import { ListFollower, SampleWindow } from './sample-window';

const charts = [
  { title: 'Quads', suffix: '_quads', left: 'quad_left', right: 'quad_right' },
  { title: 'Hamstring', suffix: '_hamstrings', left: 'ham_left', right: 'ham_right' },
  { title: 'Glutes', suffix: '_glutes', left: 'glute_left', right: 'glute_right' },
  {
    title: 'Quad Frequency',
    suffix: '_quads_frequency',
    left: 'quad_frequency_left',
    right: 'quad_frequency_right',
  },
  {
    title: 'Hamstring Frequency',
    suffix: '_hamstrings_frequency',
    left: 'hamstring_frequency_left',
    right: 'hamstring_frequency_right',
  },
  {
    title: 'Glute Frequency',
    suffix: '_glutes_frequency',
    left: 'glute_frequency_left',
    right: 'glute_frequency_right',
  },
] as const;

type Channel = (typeof charts)[number]['left' | 'right'];

/** The muscles at one moment, by the clock of this device. */
export type MuscleSample = Readonly<Record<Channel, number>> & { ts: number };

type UpdateAllGraphs = (clear?: boolean, end?: number) => void;

interface SixChannelInputs {
  chartId?: string;
  /** How many samples are shown. */
  graphLimit?: number;
  /** The host goes on adding to this list. */
  emgDataArray: readonly MuscleSample[];
  /** -1: only when the host says so. */
  chartUpdateMS: number;
  childActions?: { updateAllGraphs?: UpdateAllGraphs };
}

/** There is one at a time. */
let refreshing: ReturnType<typeof setInterval> | undefined;

/** Both sides of three muscles: how active they are and how fast they twitch. */
export function SixChannelEMGGraph(inputs: SixChannelInputs) {
  const { chartId = 'debugGraph', chartUpdateMS, childActions } = inputs;
  const [, draw] = useReducer((drawn: number) => drawn + 1, 0);
  const newest = useRef(inputs);
  newest.current = inputs;
  const [samples] = useState(() => new ListFollower<MuscleSample>());
  const beat = useRef(chartUpdateMS);

  useEffect(() => {
    let isShown = true;
    const copy = (end: number | undefined) => {
      if (!isShown) return;
      const { emgDataArray, graphLimit = 200 } = newest.current;
      samples.follow(emgDataArray, graphLimit, end);
      draw();
    };
    const update: UpdateAllGraphs = (clear, end) => {
      if (clear || liveFlags.clearDataFeed) samples.clear();
      // The host may still be adding samples.
      setTimeout(copy, 0, end);
    };
    if (childActions) childActions.updateAllGraphs = update;

    clearInterval(refreshing);
    const refresh = () => (liveFlags.pauseDataFeed === false ? update() : clearInterval(refreshing));
    refreshing = beat.current === -1 ? undefined : setInterval(refresh, beat.current);
    const own = refreshing;
    if (!own) update();
    return () => {
      isShown = false;
      clearInterval(own);
    };
  }, [childActions, samples]);

  return (
    <div className="six-channels">
      {charts.map(({ title, suffix, left, right }) => (
        <section key={title}>
          <h3>{title}</h3>
          <LiveChart
            id={`${chartId}${suffix}`}
            name={title}
            lines={[
              { key: 'left', color: colors.blue, window: windowOf(samples.entries, left) },
              { key: 'right', color: colors.orange, window: windowOf(samples.entries, right) },
            ]}
            cover={[0, 100]}
            height={200}
            hasLegend
          />
        </section>
      ))}
    </div>
  );
}

/** More points than this would be one block of colour, and slow. */
const mostPoints = 800;

/** One channel of the samples. Of a long recording each point is the mean of a moment, so that both sides can be told apart. */
function windowOf(samples: readonly MuscleSample[], channel: Channel): SampleWindow {
  const together = Math.max(1, Math.ceil(samples.length / mostPoints));
  const points = [];
  for (let start = 0; start < samples.length; start += together) {
    const moment = samples.slice(start, start + together);
    points.push({ at: moment[0]?.ts ?? 0, value: mean(moment.map((sample) => sample[channel])) });
  }
  return new SampleWindow(points.length, points);
}
