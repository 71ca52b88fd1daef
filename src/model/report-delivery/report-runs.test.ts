import { expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { useStore } from '../../../test/store';
import { readSettings, useSettings } from '../../platform/settings.server';
import { insertPackets } from '../packets/packet-table.server';
import { users } from '../people/records.server';
import { ReportsBiometricData } from '../reports/biometric-report.server';
import { knownOf, reportOf } from './report-runs.server';

useSettings(readSettings({}));
useStore();
useClubs();

test('a coach whose own clock nobody knows gets the day that the team had', async () => {
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': 'Australia/Sydney' } });
  const reportTime = new Date('2026-06-10T20:00Z');
  const load = { traditionalPlayerLoad: 500 };
  await insertPackets([{ clientId: 'early training', playerId: 'leo', reportTime, storedAt: reportTime, load }]);

  const known = await knownOf({ teamId: 'lions', coachId: 'all', due: new Date('2026-06-11T21:00Z') });
  const report = known && (await reportOf.biometric(known));
  expect(report?.subject).toContain('2026-06-11');
  const [reportDate = ''] = /2026-\d\d-\d\d/.exec(report?.page?.path ?? '') ?? [];
  const printed = { teamId: 'lions', userId: 'all', reportDate };
  expect(await ReportsBiometricData.getTeamBiometricReportData(printed)).toMatchObject({ traditionalPlayerLoad: 5 });
});
