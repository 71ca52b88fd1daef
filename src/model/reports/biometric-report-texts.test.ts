/*
 * Pins down the address, the mail and the colours of the biometric reports without a store. The
 * address and the mail share one moment that falls on different dates in UTC and in New York, so a
 * day taken from the wrong clock shows. The colours are tried on both sides of each limit.
 */
import { expect, test } from 'vitest';
import { biometricReportPath, getReportText } from './biometric-report';
import { biometricColor, weeklyColor, wellnessColor } from './status-colors';

/** Still the seventh in New York. */
const reportDate = new Date('2026-03-08T02:00:00Z');
const timezone = 'America/New_York';
/**
 * The space, `#` and `?` in the name would break or cut short an address that took it as it is.
 */
const page = { reportDate, timezone, coachId: 'ann', teamId: 'lions', teamName: 'U 19 #1?' };

test('the address of a biometric report has the coach’s day and the team’s name, encoded', () => {
  const generated = '/main/coach/settings/reports/biometric/generated';
  // This gives `U%2019%20%231%3F`.
  const name = encodeURIComponent(page.teamName);
  expect(biometricReportPath(page)).toBe(`${generated}/Calyxa/2026-03-07/ann/lions/${name}`);
  const weekly = { ...page, reportType: 'Halvex', isWeekly: true, teamSessionId: 'x' } as const;
  expect(biometricReportPath(weekly)).toBe(`${generated}/weekly/Halvex/2026-03-07/ann/lions/${name}/x`);
  expect(() => biometricReportPath({ ...page, teamId: '' })).toThrow('getReportUrl teamId is a required parameter');
});

test('the mail of a biometric report names the coach’s day, and no name puts HTML into its link', () => {
  const mail = { lastName: 'Smith', teamName: 'Lions', reportDate, timezone };
  const indent = ' '.repeat(10);
  expect(getReportText(mail)).toEqual({
    subject: 'Lions - Calyxa Report for 2026-03-07',
    text: `\n${indent}Coach Smith,\n\n${indent}Attached is a copy of your Calyxa report for Lions.\n\n${indent}Regards,\n${indent}The Brovik Team`,
  });
  // The subject is plain text and keeps the name as it is, while the body is HTML and has to
  // escape both the name and the address.
  const { subject, text } = getReportText({
    ...mail,
    teamName: 'A & <b>',
    isWeekly: true,
    includeLink: true,
    reportUrl: 'https://x.org/?a=1&b=2',
  });
  expect(subject).toBe('A & <b> - Weekly Calyxa Report for 2026-03-07');
  expect(text).toContain('\n            Below is a link to your weekly Calyxa report for A &amp; &lt;b&gt;:\n');
  expect(text).toContain('<a href="https://x.org/?a=1&amp;b=2">https://x.org/?a=1&amp;b=2</a>');
});

// The limits belong to the better colour: 0.59 is red and 0.6 yellow. `null` counts as the worst,
// but `undefined` is grey except in the weekly figures.
test.each([
  [
    'a biometric figure',
    biometricColor,
    { red: [null, 0.59, 1.51], yellow: [0.6, 0.79, 1.31, 1.5], green: [0.8, 1, 1.3], grey: [undefined] },
  ],
  [
    'a wellness figure',
    wellnessColor,
    { red: [null, 0.39], yellow: [0.4, 0.59], green: [0.6, 2], grey: [undefined, Number.NaN] },
  ],
  [
    'a weekly figure',
    weeklyColor,
    { red: [null, undefined, 0.39], yellow: [0.4, 0.59], green: [0.6, Number.NaN], grey: [] },
  ],
])('%s is red, yellow, green or grey by its value', (_, colorOf, values) => {
  const colors = { red: '#F34833', yellow: '#FFC539', green: '#15BF81', grey: 'lightgrey' };
  for (const name of ['red', 'yellow', 'green', 'grey'] as const) {
    // The value stands beside its colour so that a failure tells which value it was.
    for (const value of values[name]) expect([value, colorOf(value)]).toEqual([value, colors[name]]);
  }
});
