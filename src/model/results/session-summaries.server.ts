/*
 * Sums the packets of one session and regroups the sums into four views: the whole session, its
 * players, its drills, and each player within each drill. The packets are summed once by drill and
 * player, and the views are drawn from those groups, so they rest on the same measurements. Before
 * that, the drill keys are evened out, which decides whether runs of a drill stay apart. Names
 * come from the player records, and averages for the session are worked out last from the total.
 */
import { rounded } from '../../platform/statistics';
import { averageMuscleLoad } from '../biometrics/session-loads.server';
import { summedPackets } from '../packets/packet-figures.server';
import { players, teams } from '../people/records.server';
import { type PlayerDoc, withNumberEnd } from '../people/roster';
import { type DrillStamp, drillStamp, repeatedNames } from '../sessions/drills';
import type { TeamSessionDoc } from '../sessions/sessions';
import type {
  SessionSummaryByPlayerRecord,
  SessionSummaryByTagByPlayerRecord,
  SessionSummaryByTagRecord,
  SessionSummaryRecord,
  SessionTotalsRecord,
} from './summaries';
import { only, shown, summaryFigures } from './summary-figures.server';

/** All that a session's packets say, from one way through them. */
export interface SessionFigures {
  sessionData: SessionSummaryRecord;
  /**
   * One row for each player found in the packets. For a running session the length of this list
   * becomes the `playerCount` that session-lists shows.
   */
  byPlayer: SessionSummaryByPlayerRecord[];
  /** Each run of a drill by itself, as in the next one. */
  byTag: OfDrill<SessionSummaryByTagRecord>[];
  /**
   * `internalLoad` stands beside `figures`, not in it, so a reader that passes on only `figures`,
   * as withPlayers does, leaves it out.
   */
  byTagByPlayer: (OfDrill<SessionSummaryByTagByPlayerRecord> & { internalLoad: number })[];
}

/** Figures with the drill that they are of. */
export interface OfDrill<Figures> {
  /**
   * Tells which run the figures belong to. withPlayers turns it into a place in the session's
   * `tags`.
   */
  stamp: DrillStamp;
  figures: Figures;
}

/** `null` for a session without packets. */
export async function figuresOfSession(session: TeamSessionDoc): Promise<SessionFigures | null> {
  const { _id: teamSessionId, teamId, actualTotalDurationSecs, tags } = session;
  const team = await teams.get(teamId);
  const measured = await summedPackets({
    of: { teamSessionId },
    by: { tagName: '"tagName"', tagId: '"tagId"', tagSequence: '"tagSequence"', playerId: '"playerId"' },
    figures: summaryFigures(team),
  });
  const repeated = new Set<unknown>(repeatedNames(tags));
  // Only names in `repeated` keep their id and sequence. For any other name both become null, so
  // packets of one drill that carry different ids share one key and end up in one row.
  const summed = measured.under((key) =>
    repeated.has(key.tagName) ? { ...key, tagId: key.tagId ?? '' } : { ...key, tagId: null, tagSequence: null },
  );
  // Without a key to group by, all packets fall into one total. No packets means no total, and
  // callers must handle the null.
  const [total] = summed.by();
  if (!total) return null;

  // 5400 seconds make 90 minutes. Without a duration this is NaN, so a player's `loadPerMinute` is
  // NaN too, not a figure that looks real.
  const minutes = (actualTotalDurationSecs ?? Number.NaN) / 60;
  const perPlayer = summed.by('playerId');
  const playerIds = perPlayer.map(({ key }) => String(key.playerId));
  // Also those who have changed to another team since.
  const trained = await players.find(
    { _id: { $in: playerIds } },
    { fields: { firstName: 1, lastName: 1, cellPhone: 1 } },
  );
  const known = new Map(trained.map((player) => [player._id, player]));
  const byPlayer = perPlayer.map(({ key, figures }): SessionSummaryByPlayerRecord => {
    const playerId = String(key.playerId);
    // The sum is kept at a hundred times the load shown: 45000 gives 450. Over 90 minutes that is
    // 5 per minute, and with 3,000,000 ms of active time, which is 50 minutes, 9 per active
    // minute.
    const load = figures.traditionalPlayerLoad / 100;
    return {
      _id: { playerId },
      ...only(shown.byPlayer, figures),
      traditionalPlayerLoad: load,
      ...namesOf(known.get(playerId)),
      playerId,
      loadPerMinute: load / minutes,
      loadPerActiveMinute: load / (figures.totalActiveTime / 60_000),
      internalLoad: figures.internalLoad,
    };
  });

  const avgInteralLoad = averageMuscleLoad(
    byPlayer.map(({ _id, internalLoad }) => ({ ..._id, muscleLoad: internalLoad })),
  ).avgMuscleLoad;
  // The divisor is the number of transmitters in the total, not the length of `byPlayer`.
  const sessionData = summaryOf(total.figures, total.figures.transmitterIds.length);
  return {
    sessionData: {
      ...sessionData,
      loadPerMinute: rounded(sessionData.avgLoad / minutes, 2),
      avgInteralLoad,
      avgInteralLoadPerMinute: rounded(avgInteralLoad / minutes, 2),
    },
    byPlayer,
    byTag: summed.by('tagName', 'tagId', 'tagSequence').map(({ key, figures }) => {
      const stamp = drillStamp(key);
      const { tagName } = stamp;
      // A group without a drill name still gets its row, but with an internal load of 0. The rows
      // by drill and player keep theirs.
      return {
        stamp,
        figures: {
          _id: { tagName },
          ...only(shown.byTag, figures),
          traditionalPlayerLoad: figures.traditionalPlayerLoad / 100,
          internalLoad: tagName === null ? 0 : figures.internalLoad,
        },
      };
    }),
    byTagByPlayer: summed.all().map(({ key, figures }) => {
      const [stamp, playerId] = [drillStamp(key), String(key.playerId)];
      // The load and speed set below must follow the spread, so that they win over fields of the
      // same name from `figures`.
      return {
        stamp,
        internalLoad: figures.internalLoad,
        figures: {
          _id: { tagName: stamp.tagName, playerId },
          ...only(shown.byTagByPlayer, figures),
          traditionalPlayerLoad: figures.traditionalPlayerLoad / 100,
          averageSpeed: figures.overallSpeed,
          ...namesOf(known.get(playerId)),
        },
      };
    }),
  };
}

/** They are printed too. */
function namesOf(player: PlayerDoc | undefined) {
  // A player whose record is gone keeps the row: spreading undefined adds no names and takes
  // nothing away.
  if (!player) return undefined;
  const { firstName = '', lastName = '' } = withNumberEnd(player);
  return { playerLastName: lastName, playerFirstName: firstName };
}

/** Divided among the transmitters. */
function summaryOf(totals: SessionTotalsRecord, numPlayers: number): SessionSummaryRecord {
  // With 2 transmitters, a load sum of 90000 gives an `avgLoad` of 90000 / 2 / 100 = 450.
  // `averageSpeed` is passed on undivided.
  return {
    avgLoad: rounded(totals.traditionalPlayerLoad / numPlayers / 100, 2),
    totalLoad: totals.traditionalPlayerLoad,
    avgDistance: totals.totalDistance / numPlayers,
    avgHighSpeedDistance: totals.highSpeedDistance / numPlayers,
    numPlayers,
    avgNumJumps: rounded(totals.countJumps / numPlayers),
    avgExplosiveMovements: rounded(totals.explosiveMovements / numPlayers),
    totalActiveTime: totals.totalActiveTime,
    totalTime: totals.totalTime,
    avgActiveTime: rounded(totals.totalActiveTime / numPlayers, 2),
    totalDistance: totals.totalDistance,
    avgSpeed: totals.averageSpeed,
    totalJumps: totals.countJumps,
    totalExplosiveMovements: totals.explosiveMovements,
    totalActiveLoad: totals.totalActiveLoad / 100,
    avgActiveLoad: rounded(totals.totalActiveLoad / numPlayers / 100, 2),
  };
}
