import type { ActivePlayer } from '../../../model/results/session-totals.server';
import { Pill } from '../../../ui/kit/choices';

const text = new Intl.Collator();

/** By their numbers; who has none comes last. */
const inOrder = (players: readonly ActivePlayer[]) => {
  const number = ({ playerNumber }: ActivePlayer) => Number(playerNumber || Number.POSITIVE_INFINITY);
  const order = (one: ActivePlayer, other: ActivePlayer) => {
    const [a, b] = [number(one), number(other)];
    return a === b ? text.compare(one.lastName ?? '', other.lastName ?? '') : a - b;
  };
  return players.toSorted(order);
};

export const playerLabel = ({ playerNumber, lastName }: Pick<ActivePlayer, 'playerNumber' | 'lastName'>) =>
  playerNumber ? `#${playerNumber} ${lastName}` : lastName;

interface PlayersInputs {
  players: readonly ActivePlayer[];
  isChosen: (player: ActivePlayer) => boolean;
  choose: (player: ActivePlayer) => void;
  className?: string;
}

/** Whose transmitters send data. A tap shows that player. */
export const ActivePlayers = ({ players, isChosen, choose, className = '' }: PlayersInputs) => (
  <section className={`session__active ${className}`.trim()}>
    <h2>Active Players</h2>
    {players.length > 0 ? (
      <div className="session__players">
        {inOrder(players).map((player) => (
          <Pill key={player._id} chosen={isChosen(player)} onTouchTap={() => choose(player)}>
            {playerLabel(player)}
          </Pill>
        ))}
      </div>
    ) : (
      <p>Players come here as soon as their transmitters send data.</p>
    )}
  </section>
);
