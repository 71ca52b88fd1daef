import { beforeAll, expect, test } from 'vitest';
import { addDemo, type DemoCoach } from '../src/app/demo/demo.server';
import { wellnessWeeklyReports } from '../src/model/reports/records.server';
import { pathOf, ROUTES } from '../src/model/routes';
import { endOfDay } from '../src/platform/time/zones';
import { interceptAnswers, useBrowsers } from './browser';

const program = useBrowsers();
const reportDate = '2026-03-11';
const timezone = 'America/New_York';
let demo: DemoCoach;

beforeAll(async () => {
  demo = await addDemo({ season: false });
  await wellnessWeeklyReports.insert({
    teamId: demo.teamId,
    reportDate: endOfDay(reportDate, timezone),
    timezone,
    analysisGraphsArr: [],
    reportZscores: [],
    teamBreakdown: { allCount: 15, redCount: 2, yellowCount: 3, greenCount: 10 },
    currentWeekParticipation: 0.29,
    changeParticipationFromLastWeek: Number.NaN,
    teamStatus: [{ _id: null, teamAVG: 0.7 }],
    teamStatusColor: '#15BF81',
    positionalAnalysisGroups: [],
  });
});

const weekly = () =>
  pathOf(ROUTES.GENERATED_TEAM_WEEKLY_REPORTS, {
    userId: demo.coachId,
    teamId: demo.teamId,
    teamName: 'U18 #1 A/B',
    reportDate,
  });

test('the link of a report leads through the login back to it, whatever the team is called', async () => {
  const page = await program.open({ path: weekly() });
  await page.getByLabel('Email').fill(demo.email);
  await page.getByLabel('Password').fill(demo.password);
  await page.getByLabel('Password').press('Enter');
  await page.getByRole('heading', { name: 'Weekly Wellness Report' }).waitFor();
  expect(await page.getByRole('heading', { name: 'U18 #1 A/B' }).count()).toBe(1);
  const text = await page.locator('#pdf-content-area').innerText();
  expect(text).toContain('• 29% (– from last week)');
});

test('a report that could not be loaded says so, to the printer too, and comes with another try', async () => {
  let isDown = true;
  const page = await program.open({
    path: weekly(),
    userId: demo.coachId,
    onOpen: (opened) => interceptAnswers(opened, ['getTeamWeeklyData'], ({ send, fail }) => (isDown ? fail() : send())),
  });
  await page.locator('#pdf-content-area[data-failed]').waitFor();
  isDown = false;
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.locator('#pdf-content-area[data-whole]').waitFor();
});

test.each([
  ['GENERATED_TEAM_DAILY_WELLNESS_REPORTS', 'There is no report for this day.'],
  ['GENERATED_TEAM_BIOMETRIC_REPORTS', 'No Biometrics Reports Data Found'],
  // Its address, which fits that of a session too, opens the report of a week.
  ['GENERATED_TEAM_BIOMETRIC_WEEKLY_REPORTS', 'No Report Found'],
] as const)('a report page that has nothing to show says so, and the printer gives up: %s', async (route, text) => {
  const { coachId: userId, teamId } = demo;
  const of = { userId, teamId, teamName: 'Harbor City', reportDate, reportType: 'Calyxa' };
  const page = await program.open({ path: pathOf(ROUTES[route], of), userId });
  await page.locator('#pdf-content-area[data-failed]').getByText(text).waitFor();
});

test('the expected score that a coach sets in a forecast isn’t replaced by an average that comes later', async () => {
  const answers: (() => void)[] = [];
  const page = await program.open({
    path: ROUTES.COACH_SETTINGS_FORECAST,
    userId: demo.coachId,
    onOpen: (opened) => interceptAnswers(opened, ['startingPoint'], ({ send }) => answers.push(send)),
  });
  await page.getByRole('button', { name: 'Sleep, Day 1: more' }).click();
  await expect.poll(() => answers.length).toBe(3);
  for (const send of answers) send();
  // The team has answered nothing yet.
  await expect.poll(() => page.getByRole('slider', { name: 'Sleep, Day 2' }).inputValue()).toBe('1');
  expect(await page.getByRole('slider', { name: 'Sleep, Day 1' }).inputValue()).toBe('4.05');
  await page.getByRole('button', { name: 'Sleep, Day 2: more' }).click();
  await page.getByText('0.05', { exact: true }).waitFor();
});
