/*
 * Counts a session's packets anew when asked, once by run of a drill and once as a whole, and
 * finds the players who wear the transmitters. measuredDrills and measuredTotals do the counting;
 * the live screens use one of them each, and the report of a session uses both. Loads of drills
 * are brought down from hundredths in tagOf, while those of the whole session stay in hundredths.
 * An unknown session gives undefined before any count starts. The player ids in the answers are
 * complete, and withoutUnseenPlayers narrows them as a step of its own.
 */
import { MergedRuns } from '../../platform/jobs/merged-runs.server';
import { movementClasses } from '../biometrics/readings.server';
import { packetFigures } from '../packets/packet-figures.server';
import { teams } from '../people/records.server';
import type { PlayerDoc } from '../people/roster';
import { idsShownTo, seenPlayers } from '../people/seen.server';
import { Team } from '../roster/team.server';
import { placeOf } from '../sessions/drills';
import type { SessionTagRecord, TeamSessionDoc } from '../sessions/sessions';
import { type SessionOfTeam, sessionOf } from '../sessions/stored-session.server';
import type { SessionTotalsRecord, TagBiometricDataRecord } from './summaries';
import { activeLoad, efforts, isActive, sums } from './summary-figures.server';

/** Figures of a session's packets as they are at the moment: what moves on the screens while a session runs. */

/** A player as these screens list it. */
export type ActivePlayer = Pick<PlayerDoc, '_id' | 'firstName' | 'lastName' | 'playerNumber' | 'transmitterId'>;

export interface TeamSessionTagDataRecord {
  /**
   * One for each run with packets, and one with null as id and sequence for packets outside
   * drills.
   */
  tags: TagBiometricDataRecord[];
  /** Who wears the session's transmitters now. */
  activePlayers: ActivePlayer[];
  /** Transmitters with packets of the session, or 1 without any. */
  playerCount: number;
}

/** Screens ask every few seconds, each by itself: one count serves all who have asked before it began. */
const counts = new MergedRuns(measuredDrills, (one) => one);

export async function getTeamSessionTagData(of: SessionOfTeam): Promise<TeamSessionTagDataRecord | undefined> {
  const { teamId, teamSessionId } = of;
  // This is checked for each asker, before the count that may be shared with others.
  if (!(await sessionOf(of))) return undefined;
  const drills = await counts.ask(teamSessionId, of);
  const worn = transmittersOf(drills);
  // The number is of transmitters and the list is of present wearers, so they differ when a
  // transmitter with packets is worn by nobody now.
  return { tags: drills.map(tagOf), activePlayers: await wearersOf(teamId, worn), playerCount: worn.size || 1 };
}

/**
 * Derived from the query, so that a figure added there is known to tagOf without a second list.
 */
type MeasuredRow = Awaited<ReturnType<typeof measuredDrills>>[number];

/**
 * Sequence is part of the key, so a drill that was run twice gives two rows. A packet whose load
 * is exactly at the threshold isn't active here but is in measuredTotals, so active times of the
 * drills can add up to less than that of the session.
 */
async function measuredDrills({ teamId, teamSessionId }: SessionOfTeam) {
  return packetFigures({
    of: { teamSessionId },
    by: { tagId: '"tagId"', sequence: '"tagSequence"' },
    figures: {
      playerIds: { distinct: '"playerId"' },
      transmitterIds: { distinct: '"transmitterId"' },
      ...sums(isActive(await teams.get(teamId), '>')),
      ...movementClasses,
    },
  });
}

/**
 * A set, because a transmitter with packets in several drills comes up in the row of each and must
 * count once.
 */
const transmittersOf = (drills: readonly MeasuredRow[]): Set<string> =>
  new Set(drills.flatMap(({ figures }) => figures.transmitterIds));

/**
 * The transmitters are taken out because the record has no place for them. A null key has to stay
 * null and not become the text "null" or the number 0. Explosive movements join both directions: 3
 * high accelerations and 2 high decelerations make 5.
 */
const tagOf = ({ key, figures: { transmitterIds: _, ...figures } }: MeasuredRow): TagBiometricDataRecord => ({
  _id: key.tagId === null ? null : String(key.tagId),
  sequence: key.sequence === null ? null : Number(key.sequence),
  ...figures,
  traditionalPlayerLoad: figures.traditionalPlayerLoad / 100,
  highExplosiveMovements: figures.highAccelerations + figures.highDecelerations,
  mediumExplosiveMovements: figures.mediumAccelerations + figures.mediumDecelerations,
  lowExplosiveMovements: figures.lowAccelerations + figures.lowDecelerations,
});

interface PlayersSessionData {
  /** Absent without packets. */
  sessionData?: SessionTotalsRecord;
  activePlayers: ActivePlayer[];
  /**
   * All with packets of the session, also those that no player wears now.
   */
  transmitterIds: string[];
}

export async function getPlayersSessionData({
  teamId,
  teamSessionId,
}: {
  teamId: string;
  teamSessionId?: string | undefined;
}): Promise<PlayersSessionData | undefined> {
  // Without a session id there is nothing to look up, and the answer is the same as for an unknown
  // session.
  if (!teamSessionId || !(await sessionOf({ teamId, teamSessionId }))) return undefined;
  // A session without totals still gets an answer: both lists are empty and sessionData is left
  // out.
  const { sessionData, transmitterIds = [] } = (await measuredTotals({ teamId, teamSessionId })) ?? {};
  return {
    ...(sessionData && { sessionData }),
    activePlayers: await wearersOf(teamId, new Set(transmitterIds)),
    transmitterIds,
  };
}

/**
 * No grouping is asked for, so the one row covers the drills and the time between them.
 */
async function measuredTotals({ teamId, teamSessionId }: SessionOfTeam) {
  const active = isActive(await teams.get(teamId), '>=');
  const [total] = await packetFigures({
    of: { teamSessionId },
    figures: {
      ...sums(active),
      ...efforts,
      totalActiveLoad: activeLoad(active),
      transmitterIds: { distinct: '"transmitterId"' },
    },
  });
  if (!total) return undefined;
  // The ids travel beside the figures, so that sessionData holds nothing but sums.
  const { transmitterIds, ...sessionData } = total.figures;
  return { transmitterIds, sessionData };
}

/**
 * Starts from the team's players as they are now, so someone who has since handed the transmitter
 * on isn't listed for it.
 */
const wearersOf = async (teamId: string, worn: ReadonlySet<string>): Promise<ActivePlayer[]> =>
  (await Team.getPlayersInTeamWithDevices({ teamIds: [teamId] })).filter(
    ({ transmitterId }) => transmitterId && worn.has(transmitterId),
  );

/** An answer for a coach, by default the caller, who may not know of all the players. Sums are for everybody. */
export async function withoutUnseenPlayers<T extends { tags: { playerIds?: string[] }[] }>(
  teamId: string,
  answer: T | undefined,
  coachId?: string,
): Promise<T | undefined> {
  const seen = await seenPlayers({ teamId, coachId });
  // An undefined answer passes through. A drill without player ids stays without the key, and its
  // other figures are copied unchanged.
  return (
    answer && {
      ...answer,
      tags: answer.tags.map(({ playerIds, ...tag }) => ({
        ...tag,
        ...(playerIds && { playerIds: idsShownTo(seen, playerIds) }),
      })),
    }
  );
}

/** A drill with what was measured in it. */
type MeasuredDrill = Omit<SessionTagRecord, 'sequence'> & Partial<Omit<TagBiometricDataRecord, '_id'>>;

/** A session as its report shows it. */
export interface TeamSessionOverviewRecord {
  teamSession: Omit<TeamSessionDoc, 'tags'>;
  /**
   * In the order of the stored session. A drill without packets is here too, with its stored
   * fields alone.
   */
  tags: MeasuredDrill[];
  playerCount: number;
  playerTeamSessionData: SessionTotalsRecord | undefined;
}

export async function getTeamSessionData(of: SessionOfTeam): Promise<TeamSessionOverviewRecord | undefined> {
  const session = await sessionOf(of);
  if (!session) return undefined;
  const [drills, totals] = await Promise.all([measuredDrills(of), measuredTotals(of)]);
  const { tags = [], ...teamSession } = session;
  // Figures by the drill's place in the session's list, since the id alone doesn't tell two runs
  // of a drill apart.
  const measured = new Map(
    drills.flatMap((row) => {
      const { _id, sequence, ...tag } = tagOf(row);
      // Time outside drills has no place in the list and is left out; it still counts in the
      // totals of the session.
      return _id === null ? [] : [[placeOf(tags, { _id, sequence: sequence ?? undefined }), { sequence, ...tag }]];
    }),
  );
  // Measured figures are spread over the stored drill and win where names are the same. The id was
  // taken out of them above, so the drill keeps its own.
  return {
    teamSession,
    tags: tags.map((drill, place) => ({ ...drill, ...measured.get(place) })),
    playerCount: transmittersOf(drills).size || 1,
    playerTeamSessionData: totals?.sessionData,
  };
}
