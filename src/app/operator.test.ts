/*
 * Runs the operator's commands as lists of words and looks at the records, errors and files that
 * come of them. Accounts are created first and given teams of the prepared clubs, because commands
 * find a coach by address and a team through its coach. Within a test the steps build on each
 * other, so their order matters.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { useClubs } from '../../test/clubs';
import { useSettingsOf } from '../../test/settings';
import { useStore } from '../../test/store';
import { Org } from '../model/coaches/org.server';
import { players, teams, users } from '../model/people/records.server';
import { teamSessions } from '../model/sessions/records.server';
import { Accounts } from '../platform/accounts/accounts.server';
import { settings } from '../platform/settings.server';
import { operate } from './operator.server';

useStore();
useClubs();
useSettingsOf({});

test('an operator makes administrators, and sets organizations and thresholds', async () => {
  // Returns the id of the new account, by which the records are looked up later.
  const account = (email: string) => Accounts.create({ username: email, email });
  const bob = await account('bob@club.example');
  await teams.updateOne({ _id: 'dogs' }, { $set: { coachId: bob } });
  // This account is an assistant, for the refusal further down.
  await users.updateOne({ _id: await account('all@club.example') }, { $set: { role: 'other_coach' } });

  await operate(['administrator', 'bob@club.example']);
  // The capital letter is on purpose: the address has to be found in spite of it.
  await operate(['organisation', 'Bob@club.example', 'Zoo']);
  await operate(['thresholds', 'bob@club.example', 'Dogs', '4.5', '40']);
  await operate(['kiosk', 'bob@club.example', 'locked']);
  expect(await users.get(bob)).toMatchObject({
    isKioskModeProtected: true,
    role: 'brovik-admin',
    profile: { orgId: 'zoo' },
  });
  // The limits came as words and must be stored as numbers.
  expect((await teams.get('dogs'))?.thresholds).toEqual({ activeTimePlayerLoad: 4.5, teamMaxJumpHeight: 40 });

  await operate(['new-organisation', 'Moon Lions']);
  await operate(['organisation', 'bob@club.example', 'Moon Lions']);
  // Bob was in Zoo until now, so this also shows that a second organization takes the place of the
  // first.
  expect((await Org.getMyOrg(bob))?.[0]?.name).toBe('Moon Lions');
  await expect(operate(['new-organisation', 'Zoo'])).rejects.toThrow('already');
  expect(await operate(['id', 'bob@club.example'])).toContain(bob);

  await expect(operate(['administrator', 'all@club.example'])).rejects.toThrow('assistant');
  await expect(operate(['administrator', 'eve@club.example'])).rejects.toThrow('Nobody has the address');
  // 'Moon' is just a part of 'Moon Lions', and a part is not enough. The message lists the
  // organizations by name, though Zoo was there first.
  await expect(operate(['organisation', 'bob@club.example', 'Moon'])).rejects.toThrow('only: Moon Lions, Zoo');
  // There is a team called Lions, but it isn't Bob's, and a command reaches only teams of the
  // coach it names.
  await expect(operate(['thresholds', 'bob@club.example', 'Lions', '4', '40'])).rejects.toThrow('no team "Lions"');
  await expect(operate(['thresholds', 'bob@club.example', 'Dogs', '4', 'high'])).rejects.toThrow('numbers above 0');
  await expect(operate(['kiosk', 'bob@club.example', 'shut'])).rejects.toThrow('locked or open');
  await operate(['coach', 'bob@club.example']);
  // The field has to be gone altogether, and the same command is then refused, as there is no
  // administrator left to change.
  expect(await users.get(bob)).not.toHaveProperty('role');
  await expect(operate(['coach', 'bob@club.example'])).rejects.toThrow('no administrator');
  // Every object inherits `constructor`, and it must not pass for a command. The answer lists the
  // usages instead.
  await expect(operate(['constructor'])).rejects.toThrow('npm run operate -- thresholds');
});

test('an operator sets by command what no screen can, with the ids that a command shows', async () => {
  const cat = await Accounts.create({ username: 'cat@zoo.example', email: 'cat@zoo.example' });
  await users.updateOne({ _id: cat }, { $set: { 'profile.orgId': 'zoo' } });
  await teams.updateOne({ _id: 'lions' }, { $set: { coachId: cat } });
  // The end of the pattern makes sure that no other team follows: the list holds only what Cat
  // coaches.
  expect(await operate(['id', 'cat@zoo.example'])).toMatch(/Organization Zoo: zoo\nTeam Lions: lions$/);

  await operate(['set', 'leo', 'heart-strap', 'HRM 123']);
  await operate(['set', 'leo', 'cadence-curve', '-1500,14.2,-0.02']);
  await operate(['set', 'zoo', 'links-only', 'true']);
  await operate(['set', 'lions', 'team-order', '2']);
  const curve = { coefficients: { one: -1500, two: 14.2, three: -0.02 } };
  expect(await players.get('leo')).toMatchObject({ externalDevices: { hr: 'HRM 123' }, biometrics: curve });
  // Asked through the coach, not the organization: the setting on 'zoo' reaches Cat by way of the
  // organization in her profile.
  expect(await Org.enforceReportLinksOnly(cat)).toBe(true);
  expect((await teams.get('lions'))?.teamOrder).toBe(2);
  await operate(['set', 'lions', 'team-order', 'none']);
  expect(await teams.get('lions')).not.toHaveProperty('teamOrder');

  // Three ways to go wrong: a number too few, a field that records do have but the operator isn't
  // offered, and a word that is neither true nor false.
  const wrong = [
    ['leo', 'cadence-curve', '1,2'],
    ['leo', 'coach', 'bob'],
    ['zoo', 'links-only', 'yes'],
  ];
  for (const words of wrong) await expect(operate(['set', ...words])).rejects.toThrow('These can be set');
  // Field and value are fine here, but 'leo' is a player and the order belongs to teams, so no
  // record is found.
  await expect(operate(['set', 'leo', 'team-order', '2'])).rejects.toThrow('Nothing with the id leo');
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
  // An unknown kind of file is answered with the list of those there are.
  await expect(operate(['export', 'cat@club.example', 'Kites', 'all'])).rejects.toThrow('summary, players');
});
