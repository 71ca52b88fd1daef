/*
 * Checks where `endForgottenSessions` ends a session that has run for more than a day, and how
 * this guessed end gives way to later taps, late packets and a coach's word. The first test stores
 * its sessions directly. The others start theirs through `TeamSession`, and begin when a run has
 * already guessed an end at 40 minutes. Times count back from the present, as the run picks
 * sessions by their age.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { useStore } from '../../../test/store';
import { mergedRunsEnded } from '../../platform/jobs/merged-runs.server';
import { query } from '../../platform/store/database.server';
import { hoursAgo, minutesAfter } from '../../platform/time/spans';
import { insertPackets } from '../packets/packet-table.server';
import { endForgottenSessions } from './forgotten-sessions.server';
import { teamSessions } from './records.server';
import type { TeamSessionDoc } from './sessions';
import { tagTeamSession } from './tagging.server';
import { TeamSession } from './team-session.server';

useStore();
useClubs();

// The two older sessions began between one and ten days ago, so the run looks at them; the one of
// 23 hours is too young. The first three packets lie less than three hours apart, but the fourth
// comes 8.5 hours after the third, so the data end 28.5 hours ago.
test('a session that nobody has stopped for a day ends where its data end, and one without data or from today runs on', async () => {
  const begin = (_id: string, hours: number) => {
    const startedAt = hoursAgo(hours);
    const tags = [{ _id: 'run', name: 'Run', startedAt }];
    return teamSessions.insert({ _id, teamId: 'lions', date: startedAt, startedAt, tags, isActive: true });
  };
  await begin('forgotten', 30);
  await begin('empty', 100);
  const last = hoursAgo(28.5);
  // In the evening there was another training.
  const times = [hoursAgo(29.9), hoursAgo(29), last, hoursAgo(20)];
  await insertPackets(
    times.map((reportTime, nth) => ({
      clientId: `${nth}`,
      playerId: 'leo',
      transmitterId: 'tap-leo',
      reportTime,
      storedAt: reportTime,
    })),
  );
  // The end has to be found among packets that belong to the session already: the query takes
  // those as well as packets without a stamp.
  await tagTeamSession({ teamId: 'lions', teamSessionId: 'forgotten' });
  await begin('today', 23);

  await endForgottenSessions();
  // `endOfData` adds a second to the last packet, which puts that packet before the end.
  const completedAt = new Date(last.getTime() + 1000);
  expect(await teamSessions.get('forgotten')).toMatchObject({ completedAt, tags: [{ completedAt }] });
  for (const id of ['empty', 'today']) expect(await teamSessions.get(id)).not.toHaveProperty('completedAt');
  await mergedRunsEnded();
});

describe('a match that nobody has stopped for a day, as the phone had no network', () => {
  // Old enough for the run, while the latest minute used below, 29 hours on, is still past, so
  // `atLatestNow` doesn't cut it.
  const start = hoursAgo(30);
  const at = (minutes: number) => minutesAfter(start, minutes);
  const halves = ['first', 'second'].map((name, sequence) => ({ _id: name, name, sequence }));
  // Measured during the match but stored only now, like packets from a phone that sends late.
  const measure = (player: string, ...minutes: number[]) =>
    insertPackets(
      minutes.map((minute) => ({
        clientId: `${player} ${start.getTime()} ${minute}`,
        playerId: player,
        transmitterId: `tap-${player}`,
        reportTime: at(minute),
        storedAt: new Date(),
      })),
    );
  // `stored`, `begin` and `end` read this when they are called, so they follow the session that
  // `beforeEach` puts here.
  let of = { teamId: 'lions', teamSessionId: '' };
  const stored = async () => (await teamSessions.get(of.teamSessionId)) as TeamSessionDoc;
  const begin = (_id: string, minute: number) =>
    TeamSession.startTeamSessionTag({ ...of, tag: { _id, startedAt: at(minute) } });
  const end = (_id: string, minute: number, isOver = false) =>
    TeamSession.stopTeamSessionTag({
      ...of,
      tag: { _id, completedAt: at(minute) },
      completedTeamSessionAt: isOver ? at(minute) : null,
    });

  beforeEach(async () => {
    // `start` is the same for all these tests, so packets left by one would lie within the match
    // of the next.
    await query('delete from playerbiometrics');
    await teamSessions.remove({});
    of = { ...of, teamSessionId: await TeamSession.addTeamSession({ teamId: 'lions', date: start, tags: halves }) };
    await begin('first', 0);
    await measure('leo', 1, 20, 40);
    await endForgottenSessions();
    expect(await stored()).toMatchObject({ completedAt: minutesAfter(at(40), 1 / 60) });
  });
  afterEach(mergedRunsEnded);

  test('has its second half and its own end when the taps arrive', async () => {
    await end('first', 45);
    await begin('second', 60);
    await end('second', 105, true);
    await measure('leo', 70, 104, 110);
    // The packet at 110 minutes doesn't move the tapped end at 105. The total adds up the drills,
    // 45 and 45 minutes, without the break.
    const match = {
      completedAt: at(105),
      actualTotalDurationSecs: 90 * 60,
      tags: [
        { startedAt: at(0), completedAt: at(45) },
        { startedAt: at(60), completedAt: at(105), actualDurationSecs: 45 * 60 },
      ],
    };
    expect(await stored()).toMatchObject(match);
    // Somebody has ended it now.
    await begin('first', 120);
    // The end is no longer a guess, so neither stop changes it and the run passes the session
    // over.
    await end('second', 130, true);
    await TeamSession.stopTeamSessionById({ ...of, endDate: at(140) });
    await endForgottenSessions();
    expect(await stored()).toMatchObject(match);
  });

  test('ends where its data do, also those that come later, when nobody has tapped its end', async () => {
    await begin('second', 300);
    // The tap alone moves the guess, to a second after itself, before another run has looked at
    // the data.
    expect(await stored()).toMatchObject({ completedAt: minutesAfter(at(300), 1 / 60) });
    // The training after the match belongs to nobody's session.
    await measure('lea', 301, 345, 600);
    // The packets at 301 and 345 minutes come within three hours of the guess. The next one is 255
    // minutes later, more than the 180 that make a pause, so the end moves to 345.
    await endForgottenSessions();
    const completedAt = minutesAfter(at(345), 1 / 60);
    const match = { completedAt, tags: [{ completedAt: at(300) }, { startedAt: at(300), completedAt }] };
    expect(await stored()).toMatchObject(match);
    // No packet lies in the three hours after the new end, so a second run leaves it alone.
    await endForgottenSessions();
    expect(await stored()).toMatchObject(match);
  });

  test('ends where a coach has written it, or tapped "Stop" on the same day', async () => {
    // This is an hour ago, more than a day after the start, and the guess outlasts it. The stop at
    // 50 minutes replaces the guess and ends the drill that ran; the second half never began.
    await TeamSession.stopTeamSessionById({ ...of, endDate: at(29 * 60) });
    expect(await stored()).toMatchObject({ completedAt: minutesAfter(at(40), 1 / 60) });
    await TeamSession.stopTeamSessionById({ ...of, endDate: at(50) });
    expect(await stored()).toMatchObject({ completedAt: at(50), tags: [{ completedAt: at(50) }, {}] });
  });

  test('stays as a coach has corrected it', async () => {
    // The second half may still begin at 60, before the corrected end, and ends with it at 90. Had
    // the start at 100 counted, it would have ended that drill later; the packet at 95 moves
    // nothing either.
    await TeamSession.updateTeamSessionById(of, { partialUpdate: true, completedAt: at(90) });
    await end('first', 45);
    await begin('second', 60);
    await begin('first', 100);
    await measure('leo', 95);
    await endForgottenSessions();
    const { completedAt, tags } = await stored();
    expect([completedAt, tags?.[1]?.completedAt]).toEqual([at(90), at(90)]);
  });
});
