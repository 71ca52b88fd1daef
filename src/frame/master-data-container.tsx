/*
 * Draws the coach's frame and, from mounting to unmounting, lends the master controller an object
 * through which it counts the coach's teams, sets state and asks for a new draw. Callbacks given
 * to forceUpdate wait in a ref until the draw has been committed.
 */
import { useEffect, useReducer, useRef } from 'react';
import { Team } from '../model/roster/team.client';
import { account } from '../platform/server.client';
import { runLater } from './later';
import { masterController } from './master-controller';
import { MasterView } from './master-view';

/** The one frame of the coach's screens. While it stands, the master controller can ask things of it. */
export function MasterDataContainer() {
  const [, drawAgain] = useReducer((times: number) => times + 1, 0);
  const waiting = useRef<(() => void)[]>([]);
  useEffect(() => {
    // The splice empties the queue before the first callback runs, so one that asks for another
    // draw queues for that draw.
    for (const drawn of waiting.current.splice(0)) drawn();
  });
  useEffect(() => {
    masterController.dataContainer = {
      get numTeamsForCoach() {
        return Team.getTeamsForCoach({ coachId: account.userId }).length;
      },
      setState: (changes) => masterController.setState(changes),
      forceUpdate: (drawn) => {
        if (drawn) waiting.current.push(drawn);
        drawAgain();
      },
    };
    void runLater('mdc-mounted');
    return () => {
      masterController.dataContainer = undefined;
    };
  }, []);
  return <MasterView />;
}
