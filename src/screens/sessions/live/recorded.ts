/*
 * Asks the server for a session's summed figures and turns its rows into the shapes and units that
 * `LiveTeam` counts in. Both queries go through `recorded`, which sorts the rows; `wearerOf` then
 * converts one row, and `averagesOfTeam` builds on that to get means per player.
 */
import { PlayerBiometrics } from '../../../model/biometrics/player-biometrics.client';
import type { PlayerRow } from '../../../model/results/player-tables.server';
import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import type { LiveTeamAveragesRecord, RecordedWearer } from './live-team';

/** What the server has of a session's packets, as the monitor counts them. */

interface OfSession {
  teamId: string;
  teamSessionId: string;
}

export interface Recorded {
  teamSessionDoc: TeamSessionDoc;
  /** None before the first packet. */
  rows: readonly PlayerRow[];
}

/** One row for the team. */
export const recordedTeam = (of: OfSession): Promise<Recorded | undefined> => recorded(of, {});

/** One row for each transmitter, by the last names of who wears them. */
export const recordedTransmitters = (of: OfSession): Promise<Recorded | undefined> =>
  recorded(of, { groupBy: '$transmitterId', includePlayerName: true, latest: true });

async function recorded(
  of: OfSession,
  by: { groupBy?: '$transmitterId'; includePlayerName?: true; latest?: true },
): Promise<Recorded | undefined> {
  const answer = await PlayerBiometrics.getStatsPerPlayerForSession({
    ...of,
    ...by,
    mode: 'aggregation',
    graphs: false,
  });
  // Undefined means that there is no usable answer, as opposed to a session with no rows yet.
  if (typeof answer !== 'object' || !('teamSessionDoc' in answer) || !answer.teamSessionDoc) return undefined;
  const { teamSessionDoc, sessionData = [] } = answer;
  const lastNames = new Map(
    'playerDocs' in answer ? answer.playerDocs.map((player) => [player._id, player.lastName]) : [],
  );
  const lastNameOf = ({ playerId = '' }: PlayerRow) => lastNames.get(playerId) ?? '';
  // `flat` takes a single row as well as a list. Rows without a known last name compare as empty
  // text and come first. The order matters: `LiveTeam.preload` enters new transmitters in it.
  return { teamSessionDoc, rows: [sessionData].flat().sort((a, b) => text.compare(lastNameOf(a), lastNameOf(b))) };
}

const text = new Intl.Collator();

/** What a player has done in the mean. The highest speed isn't known of the team as a whole. */
export function averagesOfTeam(row: PlayerRow): LiveTeamAveragesRecord {
  const { traditionalPlayerLoad, ...own } = wearerOf(row);
  // At least 1, so that a row without players doesn't divide by zero. With three players, 60000 ms
  // of active time become 60 s and then 20 s each.
  const count = row.playerIds.length || 1;
  return {
    totalActiveTime: own.totalActiveTime / 1000 / count,
    avgTraditionalPlayerLoad: traditionalPlayerLoad / count,
    maxSpeed: 0,
    totalDistance: own.totalDistance / count,
    numJumps: own.numJumps / count,
    totalNumberExplosiveMovements: (own.numHighMovement + own.numMediumMovement + own.numLowMovement) / count,
  };
}

/**
 * Units must match those of a counted packet, because `goOnFrom` adds such packets on top: a
 * stored load of 700 becomes 7, and time stays in milliseconds. Each movement class joins speeding
 * up and slowing down.
 */
export const wearerOf = (row: PlayerRow): RecordedWearer => ({
  transmitterId: String(row._id),
  playerName: row.playerName,
  playerId: row.playerId,
  latestPackets: row.latestPackets ?? [],
  totalActiveTime: row.totalActiveTime,
  totalDistance: row.totalDistance,
  distanceSpeed345: row.distanceZoneThree + row.distanceZoneFour + row.distanceZoneFive,
  traditionalPlayerLoad: row.traditionalPlayerLoad / 100,
  numJumps: row.numJumps,
  maxSpeed: row.maxSpeed ?? 0,
  numHighMovement: row.highAccelerations + row.highDecelerations,
  numMediumMovement: row.mediumAccelerations + row.mediumDecelerations,
  numLowMovement: row.lowAccelerations + row.lowDecelerations,
});
