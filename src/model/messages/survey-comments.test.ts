/*
 * Stores comments around the edges of what may be returned and asks for them as different coaches.
 * The same question brings ann and all the same two comments, while bob gets no result. This
 * covers the first day's start, the order, empty comments, other teams and the right to ask.
 */
import { expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { players } from '../people/records.server';
import { surveyInstances } from '../surveys/records.server';
import { surveyCommentsMethods } from './survey-comments.server';

const served = useEndpoint({ methods: [becoming, surveyCommentsMethods], publications: [] });
useStore();
useClubs();

test("a team's coaches read its players' comments from the start of the first day, the newest first", async () => {
  await players.updateOne({ _id: 'leo' }, { $set: { firstName: 'Leo' } });
  // Without a comment the field is left out altogether, so that an empty text and a missing one
  // are both tried.
  const comment = (playerId: string, time: string, playerComments?: string) => ({
    surveyId: 's',
    playerId,
    complete: true,
    created: new Date(time),
    completedOn: new Date(time),
    ...(playerComments !== undefined && { playerComments }),
  });
  // The first is one second too early, the next exactly on the boundary, which belongs to the
  // span.
  await surveyInstances.insertMany([
    comment('leo', '2026-03-04T23:59:59Z', 'too early'),
    comment('leo', '2026-03-05T00:00:00Z', 'first'),
    comment('lea', '2026-03-06T08:00:00Z', 'second'),
    comment('lea', '2026-03-06T09:00:00Z', ''),
    comment('lea', '2026-03-06T09:00:00Z'),
    comment('kit', '2026-03-06T09:00:00Z', 'of another team'),
  ]);
  const asked = { teamId: 'lions', startDate: new Date('2026-03-06T10:00:00Z'), daysBackwards: 1 };
  const first = {
    playerId: 'leo',
    comment: 'first',
    commentDate: new Date('2026-03-05T00:00:00Z'),
    playerName: 'Leo Young',
  };
  for (const coach of ['ann', 'all']) {
    const client = await clientOf(served.url(), coach);
    expect(await client.call('getRecentTeamComments', asked)).toMatchObject({
      result: [{ comment: 'second', playerName: 'Abbot' }, first],
    });
    // Naming another coach must be refused outright: even `null` would be a result.
    expect(await client.call('getRecentTeamComments', { ...asked, coachId: 'bob' })).not.toHaveProperty('result');
  }
  const bob = await clientOf(served.url(), 'bob');
  expect(await bob.call('getRecentTeamComments', asked)).not.toHaveProperty('result');
});
