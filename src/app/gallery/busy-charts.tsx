import { DebugGraph } from '../../ui/charts/live/rolling-graphs';
import { wave } from './figures';
import type { Examples } from './gallery';

/** A full window at once, then one reading a beat. */
function readings(seed: number) {
  const all = wave(6000, 0, 100, seed);
  let sent = 0;
  return () => {
    const next = sent === 0 ? 600 : sent + 1;
    const news = all.slice(sent, next);
    sent = next % all.length;
    return news;
  };
}

/** As much as a screen ever shows at once. The benchmark watches it. */
export const examples: Examples = Object.fromEntries(
  [0, 1, 2, 3, 4, 5].map((seed) => [
    `Chart ${seed + 1}`,
    <DebugGraph key={seed} chartId={`busy${seed}`} dataInput="array" graphData={readings(seed)} chartUpdateMs={50} />,
  ]),
);
