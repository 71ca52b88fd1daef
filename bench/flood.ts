/*
 * Times the slowest call of an uninvolved client twice: for two seconds on a quiet server, then
 * for ten while one account keeps asking over many links. The first figure becomes `raw`, the
 * second `ours`.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { playerMethods } from '../src/model/roster/player.server';
import { teamMethods } from '../src/model/roster/team.server';
import { storeClubs } from '../test/clubs';
import { becoming, clientOf } from '../test/people';
import type { WireClient } from '../test/wire';
import { callMeanwhile } from './meanwhile';
import type { Measurement } from './measurement';
import { onServedStore } from './served-store';

const links = 100;
const callsOfLink = 20;

/** One account opens a hundred links, and asks on each of them without a pause. */
export const measureFlood = (): Promise<Measurement[]> =>
  onServedStore([playerMethods, teamMethods, becoming], async (url) => {
    await storeClubs();
    const bobs = await Promise.all(Array.from({ length: links }, () => clientOf(url, 'bob')));
    const slowestIn = async (seconds: number) => {
      const slowest = callMeanwhile(url, 'getPlayerById', { playerId: 'leo' });
      await pause(1000 * seconds);
      return slowest();
    };
    // This has to come before the flood, since the loops of `askOn` have no end of their own.
    const raw = await slowestIn(2);
    // Each link carries 20 loops, so 100 × 20 = 2000 calls are under way at once. A loop ends only
    // when a call fails, and the empty catch keeps that from becoming an unhandled rejection.
    for (const bob of bobs) for (let nth = 0; nth < callsOfLink; nth++) void askOn(bob).catch(() => {});
    const ours = await slowestIn(10);
    for (const { socket } of bobs) socket.terminate();
    return [{ what: 'slowest call beside an account that floods', ours, raw, unit: 'ms', aim: 200 }];
  });

async function askOn(link: WireClient): Promise<never> {
  for (;;) await link.call('getPlayersInTeam', { teamId: 'dogs', fields: { lastName: 1 } });
}
