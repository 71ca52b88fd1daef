import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { useClubs } from '../../test/clubs';
import { useSettingsOf } from '../../test/settings';
import { useStore } from '../../test/store';
import { Org } from '../model/coaches/org.server';
import { teams, users } from '../model/people/records.server';
import { teamSessions } from '../model/sessions/records.server';
import { Accounts } from '../platform/accounts/accounts.server';
import { settings } from '../platform/settings.server';
import { operate } from './operator.server';

useStore();
useClubs();
useSettingsOf({});

test('an operator makes administrators, and sets organisations and thresholds', async () => {
  const account = (email: string) => Accounts.create({ username: email, email });
  const bob = await account('bob@club.example');
  await teams.updateOne({ _id: 'dogs' }, { $set: { coachId: bob } });
  await users.updateOne({ _id: await account('all@club.example') }, { $set: { role: 'other_coach' } });

  await operate(['administrator', 'bob@club.example']);
  await operate(['organisation', 'Bob@club.example', 'Zoo']);
  await operate(['thresholds', 'bob@club.example', 'Dogs', '4.5', '40']);
  await operate(['kiosk', 'bob@club.example', 'locked']);
  expect(await users.get(bob)).toMatchObject({
    isKioskModeProtected: true,
    role: 'brovik-admin',
    profile: { orgId: 'zoo' },
  });
  expect((await teams.get('dogs'))?.thresholds).toEqual({ activeTimePlayerLoad: 4.5, teamMaxJumpHeight: 40 });

  await operate(['new-organisation', 'Moon Lions']);
  await operate(['organisation', 'bob@club.example', 'Moon Lions']);
  expect((await Org.getMyOrg(bob))?.[0]?.name).toBe('Moon Lions');
  await expect(operate(['new-organisation', 'Zoo'])).rejects.toThrow('already');
  expect(await operate(['id', 'bob@club.example'])).toContain(bob);

  await expect(operate(['administrator', 'all@club.example'])).rejects.toThrow('assistant');
  await expect(operate(['administrator', 'eve@club.example'])).rejects.toThrow('Nobody has the address');
  await expect(operate(['organisation', 'bob@club.example', 'Moon'])).rejects.toThrow('only: Moon Lions, Zoo');
  await expect(operate(['thresholds', 'bob@club.example', 'Lions', '4', '40'])).rejects.toThrow('no team "Lions"');
  await expect(operate(['thresholds', 'bob@club.example', 'Dogs', '4', 'high'])).rejects.toThrow('numbers above 0');
  await expect(operate(['kiosk', 'bob@club.example', 'shut'])).rejects.toThrow('locked or open');
  await expect(operate(['constructor'])).rejects.toThrow('npm run operate -- thresholds');
});

test('an operator gets all sessions of a team as a table', async () => {
  await Accounts.create({ username: 'cat@club.example', email: 'cat@club.example' }).then((coachId) =>
    teams.updateOne({ _id: 'kites' }, { $set: { coachId } }),
  );
  const date = new Date('2026-03-10T16:00:00Z');
  await teamSessions.insert({ _id: 'training', teamId: 'kites', date, type: 'practice', actualTotalDurationSecs: 60 });
  await operate(['export', 'cat@club.example', 'Kites', 'summary']);
  const file = await readFile(join(settings().exportDir, 'kites-all-sessions-summary-info.csv'), 'utf8');
  expect(file.split('\n')[1]).toBe('"training","03/10/26","practice",60,0,0,0');
  await expect(operate(['export', 'cat@club.example', 'Kites', 'all'])).rejects.toThrow('summary, players');
});
