import { observer } from 'mobx-react-lite';
import { memo, useEffect, useRef } from 'react';
import { useBeat, useListener } from '../../../ui/charts/live/live-chart';
import { SessionGraph } from '../../../ui/charts/live/session-graphs';
import { useWide } from '../../../ui/kit/tap';
import { figureOf } from './live-figures';
import type { LoadListener, MapListener } from './live-team';
import type { LiveTransmitterTotalsRecord } from './transmitter-totals';

/** Milliseconds. */
const minute = 60_000;
const sampleEvery = 65_000;

interface MinuteInputs {
  /** Whoever gets packets calls each function in here with the load of one. */
  cb: LoadListener[];
  /** The minutes before, read once. */
  previousDBPlayerLoad?: () => readonly { x: number; y: number }[];
}

/** What the whole team does in a minute. */
export function PlayerLoadPerMinuteGraph({ cb, previousDBPlayerLoad }: MinuteInputs) {
  const isWide = useWide();
  const load = useRef({ minutePlayerLoad: 0, previousMinute: 0 }).current;
  useListener<LoadListener>(cb, (playerLoad) => {
    load.minutePlayerLoad += playerLoad;
  });
  useEffect(() => {
    const timer = setInterval(() => {
      load.previousMinute = load.minutePlayerLoad;
      load.minutePlayerLoad = 0;
    }, minute);
    return () => clearInterval(timer);
  }, [load]);
  return (
    <SessionGraph
      chartId="playerLoadPerMinuteGraph"
      enableAutoSize
      chartHeight={isWide ? 252 : 140}
      graphData={() => load.previousMinute}
      graphUpdateInterval={sampleEvery}
      {...(previousDBPlayerLoad && { previousData: previousDBPlayerLoad })}
    />
  );
}

/** Nothing is drawn on a panel while another one has its place. */
export const isOnShow = (element: Element | null): boolean => element !== null && !element.closest('[hidden]');

/** The axis reaches this even when nobody has got so far. */
const shortestAxis = 0.5;
const beat = 250;

/** How far each player has got. Bars lie, so that each name can be read, and keep their places. */
export const TeamDistanceByPlayerGraph = observer(function TeamDistanceByPlayerGraph({ cb }: { cb: MapListener[] }) {
  const bars = useRef<readonly LiveTransmitterTotalsRecord[]>([]);
  const isChanged = useRef(false);
  useListener<MapListener>(cb, (activePlayers) => {
    isChanged.current = true;
    if (bars.current.length < activePlayers.size) bars.current = withNew(bars.current, activePlayers.values());
  });
  const list = useRef<HTMLOListElement>(null);
  useBeat(beat, () => {
    if (!isChanged.current || !isOnShow(list.current)) return false;
    isChanged.current = false;
    return true;
  });
  const distances = bars.current.map(({ totalDistance }) => figureOf('distance', totalDistance));
  const farthest = Math.max(shortestAxis, ...distances.map(Number));
  return (
    <ol ref={list} className="bar-list">
      {bars.current.map((totals, index) => (
        <Bar
          key={totals.transmitterId}
          label={labelOf(totals)}
          value={distances[index] ?? ''}
          // Whole steps: otherwise each bar would move with every packet of anybody.
          percentage={Math.round((100 * Number(distances[index])) / farthest)}
        />
      ))}
    </ol>
  );
});

const Bar = memo(({ label, value, percentage }: { label: string; value: string; percentage: number }) => (
  <li>
    <span>{label}</span>
    <i style={{ width: `${percentage}%` }} />
    <b>{Number(value) === 0 ? '' : value}</b>
  </li>
));

const labelOf = ({ playerName, transmitterId }: LiveTransmitterTotalsRecord) => playerName ?? transmitterId;

/** Numbers come in their order. Names don't change places while somebody reads them. */
function withNew(
  bars: readonly LiveTransmitterTotalsRecord[],
  all: Iterable<LiveTransmitterTotalsRecord>,
): readonly LiveTransmitterTotalsRecord[] {
  const byNumber = (a: LiveTransmitterTotalsRecord, b: LiveTransmitterTotalsRecord) =>
    Number(labelOf(a)) - Number(labelOf(b)) || 0;
  return [...new Set([...bars, ...all])].sort(byNumber);
}
