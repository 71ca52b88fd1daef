/*
 * Shows tiles, icons and live cards, with and without their optional parts, and the small live
 * graphs by themselves. Two helpers wrap a wave in a list with one series: samples for readings by
 * the second, days for a period with one figure a day. Which of the two a graph gets goes together
 * with isPlayerDetail, set only for the daily ones.
 */
import {
  LivePlayerDataPlayerAccelerationGraph,
  LivePlayerDataPlayerDecelerationGraph,
  LivePlayerDataPlayerJumpHeightGraph,
  LivePlayerDataPlayerSpeedGraph,
} from '../../ui/charts/live/player-data-graphs';
import { Warning } from '../../ui/kit/status';
import { LargeLiveDataCard, SmallLiveDataCard } from '../../ui/live-cards';
import {
  AccelerationIcon,
  ChangeDirectionIcon,
  DecelerationIcon,
  DistanceIcon,
  JumpCountIcon,
  JumpHeightIcon,
  ReactionTimeIcon,
  SpeedIcon,
} from '../../ui/metric-icons';
import { Tile, TileGroup } from '../../ui/tiles';
import { wave } from './figures';
import type { Examples } from './gallery';

/**
 * Read once at load, so every series made here starts at the same moment.
 */
const now = Date.now();
/**
 * Thirty readings a second apart, from now to 29 seconds later. No seed is passed, so all series
 * have the same shape and differ only in scale: acceleration and deceleration, both from 0 to 4,
 * get identical values.
 */
const samples = (key: string, from: number, to: number) => [
  { key, color: '#00A3DA', values: wave(30, from, to).map((y, index) => ({ x: now + index * 1000, y })) },
];
/**
 * Seven days, "Dec 10" to "Dec 16". The figure is given as both value and y, so it can be read
 * under either name.
 */
const days = (key: string) => [
  { key, values: wave(7, 2, 9).map((y, index) => ({ label: `Dec ${index + 10}`, value: y, y })) },
];
/**
 * Does nothing when called. It is there because some tiles get a tap handler and others don't, and
 * the two can then be compared.
 */
const tap = () => {};

/**
 * Large cards receive Icon and Graph as components, not as finished elements, so the props those
 * get are up to the card. The second card leaves out graphData to show the state before any
 * samples arrive. Daily speeds stay between 2 and 9, below the maxSpeedData of 14.
 */
export const examples: Examples = {
  'A large tile': <Tile header="21-DAY AVERAGE" value="64%" units={<Warning>TODAY: Soreness</Warning>} />,
  'Medium tiles': (
    <TileGroup header="Load">
      <Tile size="medium" header="Player Load" value={0} units="m/s²" />
      <Tile size="medium" header="A caption that takes two lines" value="12.5" onTouchTap={tap} />
    </TileGroup>
  ),
  'Small tiles': (
    <TileGroup>
      <Tile size="small" header="Weight" value={184} units="lbs" onTouchTap={tap} />
      <Tile size="small" header="Reaction Time" value={246} units="ms" />
      <Tile size="small" header="Compliance" />
    </TileGroup>
  ),
  Icons: (
    <TileGroup>
      <SpeedIcon />
      <DistanceIcon />
      <JumpCountIcon />
      <JumpHeightIcon />
      <AccelerationIcon />
      <DecelerationIcon />
      <ChangeDirectionIcon />
      <ReactionTimeIcon />
    </TileGroup>
  ),
  'A live card': (
    <LargeLiveDataCard
      Icon={SpeedIcon}
      Graph={LivePlayerDataPlayerSpeedGraph}
      labelText="Speed"
      dataValue="3.4"
      dataUnit="mph"
      graphData={samples('playerSpeed', 0, 12)}
    />
  ),
  'A live card without samples': (
    <LargeLiveDataCard
      Icon={AccelerationIcon}
      Graph={LivePlayerDataPlayerAccelerationGraph}
      labelText="Acceleration"
      dataValue="0"
      dataUnit="m/s²"
    />
  ),
  'Small live cards': (
    <TileGroup>
      <SmallLiveDataCard Icon={DistanceIcon} labelText="Distance" dataValue="812" dataUnit="m" />
      <SmallLiveDataCard Icon={JumpCountIcon} labelText="Jump Count" dataValue="12" />
      <SmallLiveDataCard Icon={JumpHeightIcon} labelText="Max Jump Height" dataValue="21.4" dataUnit="in" />
    </TileGroup>
  ),
  'Acceleration, live': <LivePlayerDataPlayerAccelerationGraph graphData={samples('playerAcceleration', 0, 4)} />,
  'Deceleration, live': <LivePlayerDataPlayerDecelerationGraph graphData={samples('playerDeceleration', 0, 4)} />,
  'Jump heights, live': <LivePlayerDataPlayerJumpHeightGraph graphData={samples('playerJumpHeight', 5, 24)} />,
  'Speed over a period': <LivePlayerDataPlayerSpeedGraph graphData={days('speed')} isPlayerDetail maxSpeedData={14} />,
  'Jump heights over a period': (
    <LivePlayerDataPlayerJumpHeightGraph graphData={days('jumps')} isPlayerDetail height={250} />
  ),
};
