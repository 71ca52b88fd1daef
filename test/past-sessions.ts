/*
 * Fills the database with finished sessions for tests that need a history. From a few loads it
 * works out the rows for the players, stores them, and then inserts the session under the same id,
 * one session after the other.
 */
import { storePlayerRows } from '../src/model/results/player-rows.server';
import type {
  SessionSummaryByPlayerRecord,
  SessionSummaryByTagRecord,
  SessionSummaryRecord,
} from '../src/model/results/summaries';
import { teamSessions } from '../src/model/sessions/records.server';

export interface PastSession {
  /** On the team's clock, with the offset of that day. */
  at: string;
  type?: string;
  notes?: string;
  /**
   * By player id, which also serves as first and last name.
   */
  loads: Record<string, number>;
  /**
   * Goes into the load per minute and the session's duration; 60 if left out.
   */
  minutes?: number;
  /**
   * Load by the drill's name. Their order here becomes their sequence.
   */
  drills?: Record<string, number>;
}

/** Stores sessions that are over by their ids, with the figures that would be kept of them, but without packets. */
export async function storePastSessions(teamId: string, sessions: Record<string, PastSession>): Promise<void> {
  for (const [_id, { at, type = 'practice', notes, loads, minutes = 60, drills = {} }] of Object.entries(sessions)) {
    const date = new Date(at);
    // A load of 300 in 60 minutes gives a distance of 30 and 5 per minute.
    const byPlayer = Object.entries(loads).map(([playerId, load]) => ({
      _id: { playerId },
      playerId,
      playerFirstName: playerId,
      playerLastName: playerId,
      traditionalPlayerLoad: load,
      totalDistance: load / 10,
      loadPerMinute: load / minutes,
    }));
    await storePlayerRows(_id, { byPlayer: byPlayer as SessionSummaryByPlayerRecord[], byTagByPlayer: [] });
    await teamSessions.insert({
      _id,
      teamId,
      date,
      type,
      notes: notes ?? null,
      startedAt: date,
      completedAt: new Date(date.getTime() + 3_600_000),
      actualTotalDurationSecs: minutes * 60,
      sessionData: { numPlayers: byPlayer.length } as SessionSummaryRecord,
      tags: Object.entries(drills).map(([name, traditionalPlayerLoad], sequence) => ({
        _id: `${_id} ${sequence}`,
        name,
        sequence,
        actualDurationSecs: 600,
        sessionData: { traditionalPlayerLoad } as SessionSummaryByTagRecord,
      })),
    });
  }
}
