import type { ReactNode } from 'react';
import { Player } from '../../model/roster/player.client';
import { Failure } from '../../platform/failure';
import { useQuestion } from '../../ui/question';

interface Added {
  /** Nothing for one whom this coach doesn't see. */
  playerId: string | undefined;
  /** Whether it is the one who was on the team before. */
  wasKnown: boolean;
}

/** Answers `undefined` to a refused call, and `null` where the coach has thought better of it. */
type Add = (player: Parameters<typeof Player.addPlayer>[0]) => Promise<Added | null | undefined>;

/**
 * Adds a player to the team. Another coach may have done so meanwhile: two records of one player get each survey twice, so the
 * coach is asked first. The dialog belongs into the screen.
 */
export function useAddPlayer(): [add: Add, dialog: ReactNode] {
  const [ask, dialog] = useQuestion();
  const send = async (player: Parameters<Add>[0]) => {
    const playerId = await Player.addPlayer(player);
    return playerId === undefined ? undefined : { playerId, wasKnown: false };
  };
  const add: Add = async (player) => {
    try {
      return await send({ ...player, unlessKnown: true });
    } catch (error) {
      if (!(error instanceof Failure) || error.error !== 'known-player') throw error;
      const { reason: text = '', details: playerId } = error;
      const answer = await ask({
        title: 'Is it the same player?',
        text,
        choices: ['Same Player', 'Add Another'],
        undone: 'The player was not added.',
      });
      if (answer === 'Add Another') return send(player);
      return answer ? { playerId, wasKnown: true } : null;
    }
  };
  return [add, dialog];
}
