import { groupBy } from '../../platform/group-by';
import { mean } from '../../platform/statistics';
import { milesPerMetre } from '../packets/packet';
import { packetFigures } from '../packets/packet-figures.server';
import type { PacketSelection } from '../packets/packet-selection.server';
import { players } from '../people/records.server';
import { drillStamp } from '../sessions/drills';
import { speedBySteps } from './cadence';
import { internalLoad, wornInternalLoad } from './readings.server';

/** What a session's packets say of its players' muscles and steps. */
interface SessionPackets {
  teamId: string;
  teamSessionId: string;
  playerId?: string | undefined;
}

/** The internal load of a player, of a drill, or of a player in a drill; 0 without muscle readings. */
export async function muscleLoadOf({
  playerId,
  ...of
}: SessionPackets & { tagName?: string | undefined }): Promise<number> {
  const [row] = await packetFigures({
    of: { ...of, playerIds: playerId ? [playerId] : undefined },
    figures: { internalLoad },
  });
  return row?.figures.internalLoad ?? 0;
}

export interface SessionMuscleLoadRecord {
  /** The mean of the loads that aren't 0. */
  avgMuscleLoad: number;
  playerMuscleLoads: { playerId: string; muscleLoad: number }[];
}

export const averageMuscleLoad = (
  playerMuscleLoads: SessionMuscleLoadRecord['playerMuscleLoads'],
): SessionMuscleLoadRecord => ({
  avgMuscleLoad: mean(playerMuscleLoads.map(({ muscleLoad }) => muscleLoad).filter((load) => load > 0)),
  playerMuscleLoads,
});

/** The internal load of each player of a session, from the packets. */
export async function muscleLoadsOf({ playerId, ...of }: SessionPackets): Promise<SessionMuscleLoadRecord> {
  const rows = await packetFigures({
    of: { ...of, playerIds: playerId ? [playerId] : undefined },
    by: { playerId: '"playerId"' },
    figures: { muscleLoad: wornInternalLoad },
  });
  return averageMuscleLoad(rows.map(({ key, figures }) => ({ playerId: String(key.playerId), ...figures })));
}

/** A second estimate of speed (metres per second) and distance (miles), from the steps. */
export interface CadenceSpeedRecord {
  distance: number;
  speed: number;
}

interface DrillSteps extends CadenceSpeedRecord {
  playerId: string;
  /** `null` is the time outside drills. */
  tagName: string | null;
  tagId: string | null;
  tagSequence: number | null;
}

/** By player and drill, or by player and run of a drill, for players who have a curve of their own. */
export async function cadenceSpeedsOf(of: PacketSelection, byRun = false): Promise<DrillSteps[]> {
  // Few different numbers of steps stand for all the packets.
  const rows = await packetFigures({
    of,
    by: {
      ...{ playerId: '"playerId"', tagName: '"tagName"', tagId: '"tagId"', tagSequence: '"tagSequence"' },
      cadence: 'nullif(cadence, 0)',
    },
    figures: { packets: { count: 'true' } },
  });
  const runners = await players.find({ _id: { $in: [...new Set(rows.map(({ key }) => String(key.playerId)))] } });
  const curves = new Map(runners.map(({ _id, biometrics }) => [_id, biometrics?.coefficients]));
  const drills = groupBy(rows, ({ key: { playerId, tagName, tagId, tagSequence } }) =>
    JSON.stringify([playerId, tagName, ...(byRun ? [tagId, tagSequence] : [])]),
  );
  return [...drills.values()].flatMap((steps) => {
    const { playerId, ...drill } = steps[0]?.key ?? {};
    const curve = curves.get(String(playerId));
    if (!curve) return [];
    let total = 0;
    let moving = 0;
    for (const { key, figures } of steps) {
      const speed = speedBySteps(Number(key.cadence), curve);
      total += speed * figures.packets;
      if (speed > 0) moving += figures.packets;
    }
    return {
      playerId: String(playerId),
      ...drillStamp(drill),
      distance: total * milesPerMetre,
      speed: moving > 0 ? total / moving : 0,
    };
  });
}

export async function calculateCadenceBasedSpeedAndDistance({
  playerId,
  tagName = null,
  ...of
}: SessionPackets & { playerId: string; tagName?: string | null | undefined }): Promise<CadenceSpeedRecord> {
  const [found] = await cadenceSpeedsOf({ ...of, playerIds: [playerId], tagName });
  return { distance: found?.distance ?? 0, speed: found?.speed ?? 0 };
}
