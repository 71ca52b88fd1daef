/*
 * Turns what the gateway stream last reported into the feeds of the live screen. Six samplers,
 * shared by the whole module, each pull one value out of the stream. followPlayer points the
 * stream at a player and empties the samplers when the player changes, so it has to run before
 * GetLiveData. Each call of GetLiveData adds one sample to every sampler, so its caller sets the
 * pace.
 */
import { gatewayStream } from '../../model/sensors/gateway-stream.client';
import { demoPlayer } from '../../model/sensors/sensors';
import { createSampler, type DataSampler, type LiveSampleRecord } from './data-sampler';

/** What the live screen of a player shows, read from the player's sensor at one moment. */
export interface LiveDataRecord {
  feeds?: LiveDataFeedRecord[];
}

interface Figure {
  name: FeedName;
  value: string;
  unit: string;
}

export type SmallFeedRecord = Figure & { tags: ['small'] };
export type LiveDataFeedRecord =
  | SmallFeedRecord
  | (Figure & { tags: ['graph', 'large']; data: LiveSampleRecord[] })
  | { tags: ['group']; data: SmallFeedRecord[] };

export type FeedName = 'Speed' | 'Distance' | 'Jump Count' | 'Max Jump Height' | 'Acceleration' | 'Last Jump Height';

/** Fifteen seconds. They go on from one visit of a player's screen to the next. */
const maxSamples = 30;
/**
 * The source is a function because the value has to be read anew at each sample.
 */
const samplerOf = (source: () => unknown) => createSampler({ source, maxSamples });
const speed = samplerOf(() => gatewayStream.getSpeed());
const distance = samplerOf(() => gatewayStream.getDeltaLength());
const jumpCount = samplerOf(() => gatewayStream.getJumps());
const highestJump = samplerOf(() => gatewayStream.getMaxJumps());
const acceleration = samplerOf(() => gatewayStream.getAcceleration());
const lastJumpHeight = samplerOf(() => gatewayStream.getPlayerJumpHeight());
const samplers = [speed, distance, jumpCount, highestJump, acceleration, lastJumpHeight];

/**
 * Outlives the screen, so that coming back to the same player finds the samples still there.
 */
let followed: string | undefined;

/** Another player begins with nothing of the one before. */
export function followPlayer(playerId: string): void {
  // The first player ever followed has nothing to clear.
  if (followed !== undefined && followed !== playerId) {
    for (const sampler of samplers) sampler.destroy();
    gatewayStream.forget();
  }
  followed = playerId;
  // Runs for the same player too, since the screen stops the stream whenever it goes.
  gatewayStream.start(playerId === demoPlayer ? { modules: 'all' } : { playerIds: [playerId] });
}

/**
 * Before the first sample lastSample is the plain number 0, afterwards a record whose y is shown.
 * Without the check a fresh sampler would read "undefined".
 */
const figure = (name: FeedName, unit: string, { lastSample }: DataSampler): Figure => ({
  name,
  value: String(lastSample === 0 ? 0 : lastSample.y),
  unit,
});

const large = (name: FeedName, unit: string, sampler: DataSampler): LiveDataFeedRecord => ({
  tags: ['graph', 'large'],
  ...figure(name, unit, sampler),
  data: sampler.data,
});

const small = (name: FeedName, unit: string, sampler: DataSampler): SmallFeedRecord => ({
  tags: ['small'],
  ...figure(name, unit, sampler),
});

export async function GetLiveData(): Promise<LiveDataRecord> {
  // Samples all before building any record, so that the figures of one answer belong to the same
  // call.
  for (const sampler of samplers) sampler.sample();
  return {
    feeds: [
      large('Speed', 'mph', speed),
      {
        tags: ['group'],
        data: [
          small('Distance', 'm', distance),
          small('Jump Count', '', jumpCount),
          small('Max Jump Height', 'in', highestJump),
        ],
      },
      large('Acceleration', 'm/s²', acceleration),
      large('Last Jump Height', 'in', lastJumpHeight),
    ],
  };
}
