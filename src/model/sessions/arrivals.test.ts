/*
 * Sends packets through the app's upload one after another and reads each back from the store, to
 * see which session and drill its stamp names. The steps build on each other: every call to
 * `TeamSession` changes what runs, and the next packet must show that the stamps follow at once.
 * Times are seconds from a common start, so a packet's report time can differ from the order in
 * which it is sent.
 */
import { expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { useStore } from '../../../test/store';
import { mergedRunsEnded } from '../../platform/jobs/merged-runs.server';
import { query } from '../../platform/store/database.server';
import { packetsWhere } from '../packets/packet-table.server';
import { stampArrivals, storePacketsArrayFromApp } from '../packets/upload.server';
import { players } from '../people/records.server';
import { runningStamps } from './arrivals.server';
import { tagTeamSession } from './tagging.server';
import { TeamSession } from './team-session.server';

useStore();
useClubs();
stampArrivals(runningStamps);

test('a packet that arrives while a session runs is stored with its stamp, and not written a second time', async () => {
  // A minute back, so that even second 31 is already past, while the session begun at -3600 still
  // lies within the day that `readRunning` looks back.
  const start = Date.now() - 60_000;
  const at = (second: number) => new Date(start + second * 1000);
  const send = async (clientId: string, second: number, transmitterId = 'tap-leo') => {
    await storePacketsArrayFromApp({ newPackets: [{ clientId, transmitterId, reportTime: at(second) }] });
    const [stored] = await packetsWhere('"clientId" = $1', [clientId]);
    return stored?.tag && [stored.teamId, stored.tag.teamSessionId, stored.tag.tagName];
  };
  expect(await send('planned', 1)).toBeUndefined();

  const tags = ['Sprints', 'Game'].map((name, sequence) => ({ _id: name, name, sequence, notes: 'Hard' }));
  const teamSessionId = await TeamSession.addTeamSession({ teamId: 'lions', date: at(0), type: 'practice', tags });
  const of = { teamId: 'lions', teamSessionId };
  await TeamSession.startTeamSessioinById({ ...of, startDate: at(2) });
  expect(await send('before', 1)).toBeUndefined();
  expect(await send('between', 3)).toEqual(['lions', teamSessionId, undefined]);
  await TeamSession.startTeamSessionTag({ ...of, tag: { _id: 'Sprints', startedAt: at(5) } });
  // Sent after the sprint began at second 5, but its report time decides.
  expect(await send('late', 4)).toEqual(['lions', teamSessionId, undefined]);
  expect(await send('sprint', 6)).toEqual(['lions', teamSessionId, 'Sprints']);
  await TeamSession.startTeamSessionTag({ ...of, tag: { _id: 'Game', startedAt: at(8) } });
  // Second 8 ends the sprints and begins the game. A stretch includes its start but not its end,
  // so the game gets the packet.
  expect(await send('game', 8)).toEqual(['lions', teamSessionId, 'Game']);
  expect(await send('other team', 8, 'tap-rex')).toBeUndefined();
  await TeamSession.excludeTransmitterFromSession({ ...of, transmitterId: 'tap-lea', shouldExcludeTransmitter: true });
  expect(await send('excluded', 9, 'tap-lea')).toBeUndefined();

  // PostgreSQL gives a row another `ctid` whenever it is updated, so equal places mean that the
  // tagging wrote none again.
  const places = () => query('select "clientId", ctid from playerbiometrics order by 1');
  const before = await places();
  await tagTeamSession(of);
  expect(await places()).toEqual(before);
  await TeamSession.stopTeamSessionById({ ...of, endDate: at(10) });
  expect(await send('after', 11)).toBeUndefined();

  // A session that nobody has stopped takes nothing from the next one.
  const run = (second: number, teamId = 'lions') =>
    TeamSession.addTeamSession({ teamId, date: at(second), startedAt: at(second), tags: [] });
  const forgotten = await run(-3600);
  const next = await run(20);
  // Both sessions cover second 21. The one that started last is looked at first and wins.
  expect(await send('of the next', 21)).toEqual(['lions', next, undefined]);
  expect(await send('before the next', 19)).toEqual(['lions', forgotten, undefined]);
  // Neither does that of another team to which the player belongs.
  await players.updateOne({ _id: 'leo' }, { $set: { teams: ['lions', 'kites'] } });
  const ofKites = await run(15, 'kites');
  // At 19.5 the session from second 20 hasn't begun, so the one from 15 comes before the forgotten
  // one. At 22 the order turns round.
  expect(await send('of the next team', 19.5)).toEqual(['kites', ofKites, undefined]);
  expect(await send('of the next again', 22)).toEqual(['lions', next, undefined]);
  // Nor one for which others were chosen.
  const ofOthers = { teamId: 'lions', date: at(30), startedAt: at(30), selectedPlayerIds: ['lea'] };
  const chosen = await TeamSession.addTeamSession(ofOthers);
  expect(await send('chosen', 31, 'tap-lea')).toEqual(['lions', chosen, undefined]);
  // The session from second 30 is passed over for this player, and the search goes on to the one
  // from 20.
  expect(await send('not chosen', 31)).toEqual(['lions', next, undefined]);
  await mergedRunsEnded();
});
