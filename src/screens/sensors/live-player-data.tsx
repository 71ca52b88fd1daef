/*
 * Shows a player's live feeds as cards and keeps them up to date. The container follows the player
 * of the path, asks GetLiveData for a new record on every beat and hands it to the view, which
 * only draws. The view picks a card by the fields a feed has, and looks up its icon and graph by
 * the feed's name.
 */
import { type ComponentType, useEffect, useState } from 'react';
import { router } from '../../frame/navigation';
import { gatewayStream } from '../../model/sensors/gateway-stream.client';
import {
  LivePlayerDataPlayerAccelerationGraph,
  LivePlayerDataPlayerJumpHeightGraph,
  LivePlayerDataPlayerSpeedGraph,
} from '../../ui/charts/live/player-data-graphs';
import { colors } from '../../ui/colors';
import { LargeLiveDataCard, SmallLiveDataCard } from '../../ui/live-cards';
import { AccelerationIcon, DistanceIcon, JumpCountIcon, JumpHeightIcon, SpeedIcon } from '../../ui/metric-icons';
import type { LiveSampleRecord } from './data-sampler';
import {
  type FeedName,
  followPlayer,
  GetLiveData,
  type LiveDataFeedRecord,
  type LiveDataRecord,
  type SmallFeedRecord,
} from './live-data';
import './live-player-data.css';

type Graph = ComponentType<{ graphData: readonly LiveSampleRecord[] }>;
type SeriesGraph = typeof LivePlayerDataPlayerSpeedGraph | typeof LivePlayerDataPlayerJumpHeightGraph;

/**
 * Called once for each graph as the module loads, so the component stays the same one between
 * renders. Made during a render, it would be a new type each time, and React would mount the graph
 * afresh on every beat.
 */
const graphOf =
  (Series: SeriesGraph, key: string): Graph =>
  ({ graphData }) => <Series graphData={[{ key, color: colors.blue, values: graphData }]} />;

/**
 * Only the feeds drawn as large cards have a graph; the small ones have none to look up.
 */
export const FEED_GRAPHS: Readonly<Partial<Record<FeedName, Graph>>> = {
  Speed: graphOf(LivePlayerDataPlayerSpeedGraph, 'playerSpeed'),
  Acceleration: graphOf(LivePlayerDataPlayerAccelerationGraph, 'playerAcceleration'),
  'Last Jump Height': graphOf(LivePlayerDataPlayerJumpHeightGraph, 'playerJumpHeight'),
};

export const FEED_ICONS: Readonly<Record<FeedName, ComponentType>> = {
  Speed: SpeedIcon,
  Distance: DistanceIcon,
  'Jump Count': JumpCountIcon,
  'Max Jump Height': JumpHeightIcon,
  'Last Jump Height': JumpHeightIcon,
  Acceleration: AccelerationIcon,
};

const beat = 500;

/** What a player's sensor says right now, twice a second for as long as the screen is there. */
export function LivePlayerDataContainer() {
  const { playerId = '' } = router.place.parameters;
  const [liveData, setLiveData] = useState<LiveDataRecord>({});
  // The order matters: followPlayer clears the samples of another player before the first show()
  // takes a new one.
  useEffect(() => {
    followPlayer(playerId);
    const show = () => GetLiveData().then(setLiveData);
    // Shows the first figures at once instead of after half a second.
    void show();
    const timer = setInterval(show, beat);
    // Also runs when the player changes, before the next one is followed. It ends the timer and
    // the stream, while the samples stay in their module.
    return () => {
      clearInterval(timer);
      gatewayStream.stop();
    };
  }, [playerId]);
  return <LivePlayerDataView liveData={liveData} />;
}

/**
 * The record is empty until the first answer, so feeds falls back to an empty list. The group has
 * no name and takes a fixed key, which is enough for the single group there is.
 */
export const LivePlayerDataView = ({ liveData: { feeds = [] } }: { liveData: LiveDataRecord }) => (
  <div className="live-player">
    {feeds.map((feed) => (
      <Feed key={'name' in feed ? feed.name : 'group'} feed={feed} />
    ))}
  </div>
);

function Feed({ feed }: { feed: LiveDataFeedRecord }) {
  // Tells the three kinds of feed apart: name and data make a large card, a name alone a small
  // one, and data alone the group.
  if ('name' in feed && 'data' in feed) {
    const { name, value, unit, data } = feed;
    return (
      <LargeLiveDataCard
        Icon={FEED_ICONS[name]}
        Graph={FEED_GRAPHS[name]}
        labelText={name}
        dataValue={value}
        dataUnit={unit}
        graphData={data}
      />
    );
  }
  if ('name' in feed) return <SmallFeed feed={feed} />;
  return (
    <div className="live-player__group">
      {feed.data.map((small) => (
        <SmallFeed key={small.name} feed={small} />
      ))}
    </div>
  );
}

const SmallFeed = ({ feed: { name, value, unit } }: { feed: SmallFeedRecord }) => (
  <SmallLiveDataCard Icon={FEED_ICONS[name]} labelText={name} dataValue={value} dataUnit={unit} />
);
