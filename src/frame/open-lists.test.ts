import { beforeAll, expect, test } from 'vitest';
import { useBrowsers } from '../../test/browser';
import { storeClubs } from '../../test/clubs';
import { teamSessions, teamSessionTags } from '../model/sessions/records.server';
import { surveyInstances, surveys } from '../model/surveys/records.server';

const program = useBrowsers();
beforeAll(storeClubs);

test('lists that are open show what other coaches and players change meanwhile', async () => {
  await surveys.insert({
    _id: 'daily',
    title: 'Daily',
    teamId: 'lions',
    coach: 'ann',
    questions: [],
    created: new Date(),
  });
  const open = (path: string, userId = 'ann') => program.open({ path, userId });
  const [home, calendar, list, tags, missed] = await Promise.all([
    open('/main/team-summary'),
    open('/main/coach/teamsession/calendar', 'all'),
    open('/main/coach/teamsession/list'),
    open('/main/coach/tags/list'),
    open('/main/team-surveys-missed'),
  ]);
  await home.getByText('No future team sessions scheduled').waitFor();
  await list.getByText('No Team Sessions Found').waitFor();
  await tags.getByText('No tags yet.').waitFor();
  await missed.getByText('All Players').click();
  await missed.getByText('Nobody has a survey to answer.').waitFor();
  await calendar.locator('.schedule').waitFor();

  // The calendar shows the week of this moment.
  const startedAt = new Date();
  const session = { teamId: 'lions', type: 'practice', notes: 'Set pieces', date: startedAt, startedAt, tags: [] };
  const teamSessionId = await teamSessions.insert(session);
  await home.getByRole('button', { name: 'Stop' }).waitFor();
  await teamSessions.updateOne({ _id: teamSessionId }, { $set: { completedAt: new Date() } });
  await home.getByText('No future team sessions scheduled').waitFor();
  await list.getByText('Set pieces').waitFor();
  await calendar.locator('.schedule__event').waitFor();

  await teamSessionTags.insert({ teamId: 'lions', name: 'Rondo', sessionType: null, isActive: true });
  await tags.getByText('Rondo').waitFor();

  const instance = await surveyInstances.insert({
    surveyId: 'daily',
    playerId: 'leo',
    complete: false,
    created: new Date(),
  });
  await missed.getByText('Young').first().waitFor();
  await surveyInstances.updateOne({ _id: instance }, { $set: { complete: true } });
  await missed.getByText('Nobody has a survey to answer.').waitFor();
  expect(await list.getByText('Set pieces').count()).toBe(1);
});
