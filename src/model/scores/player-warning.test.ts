/*
 * Plays out one race against the store: a low answer is submitted just after another operation has
 * read the recent answers. Whichever of the two finishes first, the player must end up with the
 * warning.
 */
import { expect, test, vi } from 'vitest';
import { storeAnswered } from '../../../test/answers';
import { useClubs } from '../../../test/clubs';
import { useStore } from '../../../test/store';
import { query } from '../../platform/store/database.server';
import { hoursAgo } from '../../platform/time/spans';
import { players } from '../people/records.server';
import { createInitialSurveys } from '../surveys/initial-surveys.server';
import { Instances } from '../surveys/instances.server';
import { responses, surveys } from '../surveys/records.server';
import { Submission } from '../surveys/submission.server';
import type { SurveyDoc } from '../surveys/surveys';

useStore();
useClubs();

test('a low answer that comes in while the next survey goes out is a warning', async () => {
  const { wellnessSurveyId } = await createInitialSurveys({ teamId: 'lions', coachId: 'ann' });
  const survey = (await surveys.get(wellnessSurveyId)) as SurveyDoc;
  // Two hours old is well within the 20 hours that a warning lasts, and while incomplete it is not
  // among the surveys that `clearWarningForPlayer` looks up.
  const given = { survey, playerId: 'leo', created: hoursAgo(2), answers: { Soreness: 1 }, complete: false };
  const instanceId = await storeAnswered(given);

  // It is submitted once the low answers of the last hours have been read, and before anything follows from them.
  let submitted: Promise<unknown> | undefined;
  const find = responses.find.bind(responses);
  vi.spyOn(responses, 'find').mockImplementationOnce(async (...asked) => {
    const found = await find(...asked);
    // Postgres assigns this id once a transaction writes or locks rows. Waiting here for a
    // submission that needs a row held by this same transaction would never end.
    const [row] = await query<{ holds: boolean }>('select pg_current_xact_id_if_assigned() is not null as holds');
    // Where somebody holds the player's record, it comes afterwards.
    if (!row?.holds) submitted = Submission.submitSurveyForUser(instanceId);
    await submitted;
    return found;
  });
  await Instances.createSurveyInstanceForUser(wellnessSurveyId, 'leo');
  // Submits only if the read above did not, so the survey is never submitted twice.
  await (submitted ?? Submission.submitSurveyForUser(instanceId));
  expect(await players.get('leo')).toMatchObject({ coachWarning: 'TODAY: Soreness' });
});
