/*
 * Draws muscle channels and heart samples as they come from two server feeds. Packets land in
 * refs, and the graphs fetch from there through functions that they are given, so the pace of
 * drawing is apart from the pace of arrival. The muscle page hands out the newest value again and
 * again, while the heart page hands out each sample once. Both take their point limit and beat
 * from the address unless an input says otherwise.
 */
import { useEffect, useRef, useState } from 'react';
import { router } from '../../../frame/navigation';
import { followFeed } from '../../../model/sensors/packet-feed.client';
import type { EmgChannelsRecord, HrSamplesRecord } from '../../../model/sensors/sensors';
import { DebugGraph, DualEMGGraph } from '../../../ui/charts/live/rolling-graphs';
import { Card } from '../../../ui/kit/card';
import { Empty } from '../../../ui/kit/states';
import './debug.css';

/** Raw muscles and hearts, whoever's they are. */

/** A number in the address, such as "?arrayLimit=100". */
function numberInPath(name: string, otherwise: number): number {
  // Zero, negative numbers and NaN all fail the comparison, so "abc" or "-5" gives `otherwise`,
  // and "100" gives 100.
  const asked = Number(router.place.query.get(name));
  return asked > 0 ? asked : otherwise;
}

const limitInPath = () => numberInPath('arrayLimit', 5000);
const beatInPath = () => numberInPath('chartUpdateMS', 500);

/**
 * The title is also the React key and the chart's id, so no two may be the same.
 */
const muscles = [
  { title: 'Quads', left: 'quad_left', right: 'quad_right' },
  { title: 'Hamstrings', left: 'ham_left', right: 'ham_right' },
  { title: 'Glutes', left: 'glute_left', right: 'glute_right' },
] as const;

interface EmgInputs {
  /** Drawn in place of what the server sends. */
  emgData?: EmgChannelsRecord;
  /** How many points stay. */
  arrayLimit?: number;
  chartUpdateMS?: number;
  chartHeight?: number;
  chartWidth?: number | string;
}

const deviceName = import.meta.env.LIVE_EMG_TRANSMITTER;

export function LiveEmgGraph({ emgData, chartHeight = 400, chartWidth = '100%', ...inputs }: EmgInputs) {
  // A ref and not state: a packet then replaces the value without rendering the page.
  const latest = useRef<EmgChannelsRecord | undefined>(undefined);
  const [arrayLimit, chartUpdateMs] = [inputs.arrayLimit ?? limitInPath(), inputs.chartUpdateMS ?? beatInPath()];
  const isFixed = emgData !== undefined;
  useEffect(() => {
    // With fixed data or no device there is nothing to follow. The check is in here because hooks
    // must run in every render, so the page may return early only after this one.
    if (isFixed || !deviceName) return;
    return followFeed<EmgChannelsRecord>('memoryRealTimeEMGFeed', { deviceName, playerId: 'any' }, (muscles) => {
      latest.current = muscles;
    });
  }, [isFixed]);
  if (!isFixed && !deviceName) {
    return <Empty>The server's setting LIVE_EMG_TRANSMITTER names the device that this page shows.</Empty>;
  }
  // Makes a getter for one channel. Given data goes before the feed's, and a channel that has no
  // value yet reads as 0.
  const now = (channel: keyof EmgChannelsRecord) => () => (emgData ?? latest.current)?.[channel] ?? 0;
  return (
    <div className="card-column card-column--wide">
      {muscles.map(({ title, left, right }) => (
        <Card key={title} title={title}>
          <DualEMGGraph
            chartId={title}
            graphData={now(left)}
            rightEMGData={now(right)}
            {...{ arrayLimit, chartUpdateMs, chartHeight, chartWidth }}
          />
        </Card>
      ))}
    </div>
  );
}

const figures = ['hr1', 'hr2', 'hr3', 'hr4', 'hr5', 'hr6'] as const;

export function LiveHrGraph() {
  // Samples that the graph hasn't fetched yet. `splice(0)` below returns them all and empties the
  // array in one step, so none is drawn twice.
  const pending = useRef<number[]>([]);
  const [latest, setLatest] = useState<HrSamplesRecord>();
  useEffect(
    () =>
      followFeed<HrSamplesRecord>('memoryRealTimeHRFeed', {}, (samples) => {
        // A packet without a list of samples is dropped whole: its `hr1` to `hr6` don't show
        // either.
        if (!Array.isArray(samples.c)) return;
        pending.current.push(...samples.c);
        setLatest(samples);
      }),
    [],
  );
  return (
    <div className="card-column card-column--wide">
      <Card title="Live HR graph here?">
        <div className="debug__lines">
          {figures.map((name) => (
            <p key={name}>
              {name}: <strong>{latest?.[name]}</strong>
            </p>
          ))}
        </div>
        <DebugGraph
          chartId="hr"
          dataInput="array"
          graphData={() => pending.current.splice(0)}
          arrayLimit={limitInPath()}
          chartUpdateMs={beatInPath()}
          chartWidth="100%"
          chartHeight={400}
        />
      </Card>
    </div>
  );
}
