/*
 * Draws two pages of six live graphs, both from the one shared `gatewayStream`. Each page is a
 * list that pairs a title with a function for the present value, and `Charts` gives these
 * functions to the graphs, which call them as they draw. One page reads a getter for each muscle,
 * the other reads numbered words. `useAllModules` has to run on both, as it starts the stream.
 */
import { gatewayStream } from '../../../model/sensors/gateway-stream.client';
import { DebugGraph } from '../../../ui/charts/live/rolling-graphs';
import { Card } from '../../../ui/kit/card';
import { useAllModules } from './all-modules';

/** What modules measure of six muscles, as it comes. */

interface Chart {
  title: string;
  id: string;
  read: () => number | undefined;
}

const Charts = ({ of }: { of: readonly Chart[] }) =>
  of.map(({ title, id, read }) => (
    <Card key={title} title={title}>
      <DebugGraph chartId={id} graphData={read} chartWidth="100%" chartHeight={400} />
    </Card>
  ));

/**
 * The getters are passed as bare functions, apart from `gatewayStream`, so they must work without
 * `this`.
 */
const channels: readonly Chart[] = [
  { title: 'Left Hamstring Graph', id: 'leftHamstringDebug', read: gatewayStream.getLeftHamstringRaw },
  { title: 'Right Hamstring Graph', id: 'rightHamstringDebug', read: gatewayStream.getRightHamstringRaw },
  { title: 'Left Quad Graph', id: 'leftQuadDebug', read: gatewayStream.getLeftQuadRaw },
  { title: 'Right Quad Graph', id: 'rightQuadDebug', read: gatewayStream.getRightQuadRaw },
  { title: 'Left Glute Graph', id: 'leftGluteDebug', read: gatewayStream.getLeftGluteRaw },
  { title: 'Right Glute Graph', id: 'rightGluteDebug', read: gatewayStream.getRightGluteRaw },
];

export function DebugCharts() {
  useAllModules();
  return (
    <div className="card-column card-column--wide live-charts">
      <Charts of={channels} />
    </div>
  );
}

/**
 * The outer call fixes the index once; the inner one reads anew each time. A word that hasn't come
 * becomes NaN, so that `adjust` gets a number in any case.
 */
const debugWord = (index: number) => () => gatewayStream.adjust(gatewayStream.getEmgDebug(index) ?? Number.NaN);

/**
 * The number in a title is the index of the word that is read. The muscles are not listed in that
 * order: words 0 and 1 are the quads, 2 and 3 the hamstrings.
 */
const words: readonly Chart[] = [
  { title: 'Left Hamstring (2)', id: 'leftHamstringDebug', read: debugWord(2) },
  { title: 'Right Hamstring (3)', id: 'rightHamstringDebug', read: debugWord(3) },
  { title: 'Left Quad (0)', id: 'leftQuadDebug', read: debugWord(0) },
  { title: 'Right Quad (1)', id: 'rightQuadDebug', read: debugWord(1) },
  { title: 'Left Glute (4)', id: 'leftGluetDebug', read: debugWord(4) },
  { title: 'Right Glute (5)', id: 'rightGluteDebug', read: debugWord(5) },
];

export function EmgDebugCharts() {
  useAllModules();
  return (
    <div className="card-column card-column--wide">
      <Charts of={words} />
    </div>
  );
}
