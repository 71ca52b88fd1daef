import { playerMethods } from '../src/model/roster/player.server';
import { teamMethods } from '../src/model/roster/team.server';
import { storeClubs } from '../test/clubs';
import { becoming, clientOf } from '../test/people';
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
    const alone = callMeanwhile(url, 'getPlayerById', { playerId: 'leo' });
    await new Promise((resolve) => setTimeout(resolve, 2000));
    const raw = await alone();
    const beside = callMeanwhile(url, 'getPlayerById', { playerId: 'leo' });
    const asked = { teamId: 'dogs', fields: { lastName: 1 } };
    await Promise.all(
      bobs.map((link) => Promise.all(Array.from({ length: callsOfLink }, () => link.call('getPlayersInTeam', asked)))),
    );
    return [{ what: 'slowest call beside an account that floods', ours: await beside(), raw, unit: 'ms', aim: 200 }];
  });
