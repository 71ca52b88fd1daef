import { tmpdir } from 'node:os';
import { expect, test } from 'vitest';
import { oversights, readSettings } from './settings.server';

test.each([
  ['DATABASE_URL', 'mysql://monitor@localhost/monitor', 'starts with postgres:// or postgresql://'],
  ['DATABASE_URL', 'postgres://monitor:pass#word@localhost/monitor', '%23 for #'],
  ['DATABASE_URL', 'postgres://monitor:100%@localhost/monitor', '%25 for %'],
  ['MAIL_URL', 'mail.example.org:587', 'starts with smtp:// or smtps://'],
  ['MAIL_FROM', 'monitor.example.org', 'must be an email address'],
  ['MAIL_FROM', 'Our club <monitor>', 'must be an email address'],
  ['DEV_EMAIL', 'ann@club.example, bob@club.example', 'must be one email address'],
  ['SUPPORT_EMAIL', 'support', 'must be one email address'],
  ['APP_STORE_URL', 'apps.example.org/monitor', 'starts with http:// or https://'],
  ['PLAY_STORE_URL', 'market://monitor', 'starts with http:// or https://'],
  ['TRUST_PROXY', 'yes', 'must be true or false'],
  ['PORT', '3000x', 'must be a port number'],
  ['CHROMIUM_PATH', '/no/such/browser', 'must be the path of a browser'],
  ['CHROMIUM_PATH', tmpdir(), 'must be the path of a browser'],
])('the wrong setting %s=%s is named, with what is right', (name, value, reason) => {
  expect(() => readSettings({ [name]: value })).toThrow(`The setting ${name} `);
  expect(() => readSettings({ [name]: value })).toThrow(reason);
});

test('the sender of mails may have a name', () => {
  const mailFrom = 'Our club <monitor@example.org>';
  expect(readSettings({ MAIL_FROM: mailFrom })).toMatchObject({ mailFrom });
});

test('settings that are empty, as a file of them may have some, count as left out', () => {
  const names = ['PORT', 'HOST', 'DATA_DIR', 'DATABASE_URL', 'MAIL_URL', 'TRUST_PROXY'];
  const { pdfSignature: _, ...empty } = readSettings(Object.fromEntries(names.map((name) => [name, ''])));
  expect(readSettings({})).toMatchObject(empty);
});

test('a server that people rely on says which settings it lacks to reach them', () => {
  const lacks = (set: NodeJS.ProcessEnv) => oversights(readSettings(set)).map((line) => line.split(' ')[0]);
  expect(lacks({})).toEqual([]);
  expect(lacks({ DATABASE_URL: 'postgres://monitor@localhost/monitor' })).toEqual(['SEND_EXTERNAL_EMAIL']);
  expect(lacks({ SEND_EXTERNAL_EMAIL: 'true' })).toEqual(['MAIL_URL', 'TEXT_URL', 'ROOT_URL']);
  const whole = { MAIL_URL: 'smtp://mail', TEXT_URL: 'https://texts', ROOT_URL: 'https://monitor.example.org' };
  expect(lacks({ SEND_EXTERNAL_EMAIL: 'true', ...whole })).toEqual([]);
});
