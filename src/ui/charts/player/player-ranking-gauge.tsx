import { useEffect, useRef } from 'react';
import type { PlayerDoc } from '../../../model/roster/roster';
import { PlayerScores } from '../../../model/wellness/player-scores.client';
import { Gauge } from '../../kit/figures';
import { useLoaded } from '../../kit/loaded';
import './player-charts.css';

/** Where a player stands in the team's wellness ranking. */
export function PlayerRankingGauge({ playerDoc }: { playerDoc: Pick<PlayerDoc, '_id' | 'teams'> }) {
  const playerId = playerDoc._id;
  const teamId = playerDoc.teams?.[0];
  const { answer, reload } = useLoaded(teamId && `${teamId} ${playerId}`, async () =>
    teamId ? PlayerScores.rankPlayers({ teamId, playerId }) : undefined,
  );
  // Another version of the same player may have another place.
  const asked = useRef(playerDoc);
  useEffect(() => {
    if (asked.current._id === playerId && asked.current !== playerDoc) reload();
    asked.current = playerDoc;
  }, [playerDoc, playerId, reload]);

  const { playerRanking = 0, numPlayers = 0 } = answer ?? {};
  return (
    <div className="ranking-gauge">
      <Gauge
        value={rankShare(playerRanking, numPlayers)}
        label="Ranking"
        zones={[{ from: 0, to: 1, color: 'var(--accent)' }]}
      />
      <p>{answer && !playerRanking ? 'No ranking yet' : `${playerRanking} of ${numPlayers}`}</p>
    </div>
  );
}

/** The first of a team stands at 1. Whoever has no place stands at 0. */
export const rankShare = (place: number, players: number): number =>
  place > 0 && players > 0 ? Math.round(100 * (1 - (place - 1) / players)) / 100 : 0;
