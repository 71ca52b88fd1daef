import type { FeedSelection } from '../../platform/ddp/feed.server';
import { inTurn } from '../../platform/in-turn';
import { startRecurring } from '../../platform/jobs/recurring.server';
import { log } from '../../platform/log.server';
import { toText } from '../../platform/values';
import { organisationsOf } from '../people/organisations.server';
import { players } from '../people/records.server';
import { Gateway } from './gateway.server';
import type { Asked, Source } from './live-sources.server';
import { gateways } from './records.server';

/**
 * Gateways pass on how the muscles of a transmitter work only while they are told to. They are for as long as somebody
 * watches.
 */

interface Stream {
  orgId: string;
  transmitterId: string;
}

/** What the gateways have to pass on for somebody who follows these players, or this transmitter. */
export async function streamsOf(
  { transmitterId, playerIds }: Asked,
  isWanted: (source: Source) => boolean,
): Promise<Stream[]> {
  const worn = await players.find(playerIds ? { _id: { $in: playerIds } } : { transmitterId });
  const streams = await Promise.all(
    worn.map(async ({ _id: playerId, transmitterId: id, teams: teamIds }) =>
      id && isWanted({ playerId, transmitterId: id })
        ? [...new Set(teamIds.flatMap(await organisationsOf(teamIds)))].map((orgId) => ({ orgId, transmitterId: id }))
        : [],
    ),
  );
  return streams.flat();
}

/** The same feed; while somebody hears it, gateways pass these streams on. */
export const whileStreamed = (selection: FeedSelection, streams: readonly Stream[]): FeedSelection => ({
  ...selection,
  listen: (hear, hasHeard) => {
    const leave = selection.listen(hear, hasHeard);
    const leaves = [leave, ...streams.map(follow)];
    return () => {
      for (const end of leaves) end();
    };
  },
});

interface Followed {
  stream: Stream;
  followers: number;
  ending?: ReturnType<typeof setTimeout>;
}

const followed = new Map<string, Followed>();
/** Milliseconds in which somebody whose link broke is back. */
const patience = 3000;

function follow(stream: Stream): () => void {
  const key = toText([stream.orgId, stream.transmitterId]);
  const entry = followed.get(key) ?? { stream, followers: 0 };
  followed.set(key, entry);
  clearTimeout(entry.ending);
  entry.followers++;
  tell(key, () => Gateway.enableRealTimeStream(stream));
  return () => {
    if (--entry.followers > 0) return;
    entry.ending = setTimeout(() => {
      followed.delete(key);
      tell(key, () => Gateway.disableRealTimeStream(stream));
    }, patience).unref();
  };
}

const tell = (key: string, change: () => Promise<unknown>) =>
  inTurn(`stream ${key}`, change).catch((error) => log.error('A stream could not be changed', error));

/** A gateway that comes later passes on what somebody watches already. */
export const startKeepingStreams = () =>
  startRecurring('Muscle streams', 30, async () => {
    for (const { stream } of followed.values()) await Gateway.enableRealTimeStream(stream);
  });

/** Nobody watches yet when the server starts; the last time it may have ended without a word. */
export const endOldStreams = (): Promise<number> =>
  gateways.updateMany({ 'config.realTimeDevices.0': { $exists: true } }, { $set: { 'config.realTimeDevices': [] } });
