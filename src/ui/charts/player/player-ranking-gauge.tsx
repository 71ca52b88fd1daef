import { useEffect, useRef } from 'react';
import type { PlayerDoc } from '../../../model/people/roster';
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

  return answer ? (
    <RankingGauge place={answer.playerRanking} players={answer.numPlayers} />
  ) : (
    <RankingGauge place={0} />
  );
}

/** A player without a place isn't ranked yet. */
export const RankingGauge = ({ place, players = 0 }: { place: number | undefined; players?: number }) => (
  <div className="ranking-gauge">
    <Gauge value={rankShare(place, players)} label="Ranking" zones={[{ from: 0, to: 1, color: 'var(--accent)' }]} />
    <p>{place === undefined ? 'No ranking yet' : `${place} of ${players}`}</p>
  </div>
);

/** The first of a team stands at 1, the last one just above 0, and who has no place nowhere. */
const rankShare = (place: number | undefined, players: number): number | undefined =>
  place && players ? Math.round(100 * (1 - (place - 1) / players)) / 100 : undefined;
