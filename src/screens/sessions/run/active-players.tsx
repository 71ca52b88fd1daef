/*
 * Draws the active players as a sorted row of pills and makes the label that each goes by. Which
 * player is chosen is the caller's state: a tap only hands the player over, and isChosen is asked
 * again on the next draw. The labels are made apart from the row, so that a chart's title can read
 * the same as the pill.
 */
import { shortNames } from '../../../model/people/roster';
import type { ActivePlayer } from '../../../model/results/session-totals.server';
import { Pill } from '../../../ui/kit/choices';

const text = new Intl.Collator();

/** By their numbers; who has none comes last. */
const inOrder = (players: readonly ActivePlayer[]) => {
  const number = ({ playerNumber }: ActivePlayer) => Number(playerNumber || Number.POSITIVE_INFINITY);
  const order = (one: ActivePlayer, other: ActivePlayer) => {
    const [a, b] = [number(one), number(other)];
    // Equal numbers are caught before the subtraction, as Infinity - Infinity would be NaN for two
    // players without one; those go by last name. Numbers 7 and 17 give -10, so 7 comes first.
    return a === b ? text.compare(one.lastName ?? '', other.lastName ?? '') : a - b;
  };
  return players.toSorted(order);
};

/** What each of them is called, such as "#17 Miller". */
export function labelsOf(players: readonly ActivePlayer[]): (player: ActivePlayer) => string {
  const nameOf = shortNames(players);
  // A player without a number is called by name alone: the filter drops the empty part, so no
  // space is left in front.
  return (player) => [player.playerNumber && `#${player.playerNumber}`, nameOf(player)].filter(Boolean).join(' ');
}

interface PlayersInputs {
  players: readonly ActivePlayer[];
  isChosen: (player: ActivePlayer) => boolean;
  choose: (player: ActivePlayer) => void;
  className?: string;
}

/** Whose transmitters send data. A tap shows that player. */
export function ActivePlayers({ players, isChosen, choose, className = '' }: PlayersInputs) {
  const labelOf = labelsOf(players);
  return (
    <section className={`session__active ${className}`.trim()}>
      <h2>Active Players</h2>
      {players.length > 0 ? (
        <div className="session__players">
          {inOrder(players).map((player) => (
            <Pill key={player._id} chosen={isChosen(player)} onTouchTap={() => choose(player)}>
              {labelOf(player)}
            </Pill>
          ))}
        </div>
      ) : (
        <p>Players appear here as soon as their devices send data.</p>
      )}
    </section>
  );
}
