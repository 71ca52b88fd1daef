/*
 * Follows an assessment from samples to table and file name, then through the server methods that
 * save, list, rename, delete and mail it. The first two tests call pure functions; the others
 * connect as users with different rights, and one also calls `saveAssessment` directly, where the
 * room can be set. The samples, table and name declared between the tests are shared, so changing
 * them shifts expected values further down.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useSettingsOf } from '../../../test/settings';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { cleanName, dataPrefix, fileNameOf, isTable, nameIn, samplesIn, tableOf } from './assessment';
import { assessmentMethods, saveAssessment } from './assessments.server';

const served = useEndpoint({ methods: [assessmentMethods, becoming], publications: [] });
const { dataDir } = useSettingsOf({});
useStore();
useClubs();

const zone = 'America/New_York';
/**
 * The six strengths add up to 832, the total expected below, and no two channels have the same
 * value, so swapped columns would show. The negative rate checks that a minus sign passes
 * `isTable` and is read back.
 */
const sampleAt = (ts: number) => ({
  ts,
  ...{ quad_left: 812, quad_right: 2, ham_left: 3, ham_right: 4, glute_left: 5, glute_right: 6 },
  ...{ quad_frequency_left: 71, quad_frequency_right: 72, hamstring_frequency_left: 73 },
  ...{ hamstring_frequency_right: 74, glute_frequency_left: 75, glute_frequency_right: -76 },
});
/** Around noon, and around a midnight after which the clocks change. */
const times = ['2026-03-07T17:00:00.007Z', '2026-03-08T05:00:00.000Z', '2026-03-08T07:30:00.999Z'].map(Date.parse);
/**
 * In New York these are 12:00 PM at five hours behind UTC, 12:00 AM of the next day, and 03:30 AM
 * at four hours behind, as clocks there jump from 2 to 3 that night.
 */
const table = tableOf(times.map(sampleAt), zone);

test('the file of an assessment has times on the coach’s clock, and is read back as it was', () => {
  const [header, noon, midnight, afterChange] = table.split('\n');
  expect(header?.split(',')).toHaveLength(14);
  expect(noon).toBe('2026-03-07 12:00:00.007 PM,812,2,3,4,5,6,832,71,72,73,74,75,-76,');
  expect(midnight).toMatch(/^2026-03-08 12:00:00.000 AM,/);
  expect(afterChange).toMatch(/^2026-03-08 03:30:00.999 AM,/);
  // The prefix stands on the header's line, which `samplesIn` drops whole, so it doesn't disturb
  // the samples.
  expect(samplesIn(dataPrefix + table, zone)).toEqual(times.map((ts) => ({ ...sampleAt(ts), date: ts, total: 832 })));
  expect(isTable(table)).toBe(true);
  // The first two lack the header, the third has no rows, the fourth ends in a line that is no
  // row, and the last has a formula where a number belongs.
  for (const other of ['', 'Hello', header ?? '', `${table}\nBuy now`, table.replace('812', '=1+1')]) {
    expect(isTable(other), other).toBe(false);
  }
});

test.each(['squat', 'a.b/c\\d', '../../x\n', 'Kniebeuge 5'])(
  'an assessment named %j has the same name in its file and in the list',
  (customName) => {
    // Left as it is, the dot in `tap.1` would add a part to the file's name and push `assessment`
    // out of its place. In the same way `a.b/c\d` becomes `a-b-c-d`.
    const name = { date: 1_700_000_000_000, playerId: 'leo', transmitterId: 'tap.1', customName };
    expect(nameIn(fileNameOf(name))).toEqual({ ...name, transmitterId: 'tap-1', customName: cleanName(customName) });
    expect(fileNameOf(name)).not.toMatch(/[/\\\n]/);
  },
);

const recorded = { date: 1000, playerId: 'leo', transmitterId: 'tap-leo', customName: 'no-name' };
const saving = { fileContents: dataPrefix + table, teamId: 'lions', fileObj: recorded };

test('only coaches who see the player read, rename and delete its assessments', async () => {
  const [ann, some, none, bob] = await Promise.all(
    ['ann', 'some', 'none', 'bob'].map((id) => clientOf(served.url(), id)),
  );
  const { result: assessmentId } = (await ann?.call('saveAsessmentsToServer', saving)) ?? {};
  // The link broke before the answer came.
  expect((await some?.call('saveAsessmentsToServer', saving))?.result).toBe(assessmentId);
  const listed = async (client = ann, more = {}) =>
    (await client?.call('getAssessmentsForPlayer', { playerId: 'leo', teamId: 'lions', ...more }))?.result;
  const stored = { _id: assessmentId, playerId: 'leo', transmitterId: 'tap-leo', savedAt: 1000, fileName: 'no-name' };
  expect(await listed()).toEqual([{ ...stored, fileContents: dataPrefix + table }]);
  expect(await listed(some, { withoutContents: true })).toEqual([{ ...stored, fileContents: '' }]);

  const of = { teamId: 'lions', playerId: 'leo', transmitterId: 'tap-leo', assessmentId };
  for (const stranger of [none, bob]) {
    expect(await listed(stranger)).toBeUndefined();
    // The second try names another team and player than the assessment's. Even for someone who may
    // see `rex`, rename and delete look for id and player together, so leo's recording isn't
    // found.
    for (const own of [{}, { teamId: 'dogs', playerId: 'rex' }]) {
      await stranger?.call('renameAssessment', { ...of, ...own, newFileName: 'theirs' });
      await stranger?.call('deleteAssessment', { ...of, ...own });
    }
    // Player, transmitter and date together tell recordings apart, so this would add a second one.
    // The list of exactly one below shows that it didn't.
    await stranger?.call('saveAsessmentsToServer', { ...saving, fileObj: { ...recorded, date: 2000 } });
  }
  expect(await listed()).toMatchObject([{ fileName: 'no-name' }]);

  expect((await some?.call('renameAssessment', { ...of, newFileName: 'a.b' }))?.result).toBe(1);
  expect(await listed()).toMatchObject([{ fileName: 'a-b' }]);
  expect((await ann?.call('deleteAssessment', of))?.result).toBe(1);
  expect(await listed()).toEqual([]);
});

// 21,600 samples 83 ms apart are just under 30 minutes. At 65 characters a line the table has
// about 1.4 million, so it is stored in three pieces of at most 500,000 and must come back joined
// in order.
test('half an hour fits into one assessment', async () => {
  const ann = await clientOf(served.url(), 'ann');
  const samples = Array.from({ length: 12 * 60 * 30 }, (_, index) => sampleAt(1_700_000_000_000 + 83 * index));
  const fileContents = dataPrefix + tableOf(samples, zone);
  const of = { playerId: 'kit', teamId: 'kites' };
  const fileObj = { ...recorded, playerId: 'kit' };
  const { result: assessmentId } = await ann.call('saveAsessmentsToServer', { ...of, fileContents, fileObj });
  const { result } = await ann.call('getAssessmentsForPlayer', { ...of, assessmentId });
  expect((result as { fileContents: string }[])[0]?.fileContents === fileContents).toBe(true);

  // A season of them doesn't fit into one answer.
  for (let date = 2000; date < 2012; date++) {
    // Each date makes another recording, 13 with the first. Eleven tables come to about 15.5
    // million characters, and the twelfth passes the limit of 16 million. Without contents each
    // counts 0, so all 13 are listed.
    await ann.call('saveAsessmentsToServer', { ...of, fileContents, fileObj: { ...fileObj, date } });
  }
  expect((await ann.call('getAssessmentsForPlayer', of)).error?.error).toBe(413);
  expect((await ann.call('getAssessmentsForPlayer', { ...of, withoutContents: true })).result).toHaveLength(13);
});

test('a recording is refused when the head coach’s players have no room left, and what is stored stays', async () => {
  const save = (playerId: string, date: number, room?: number) =>
    saveAssessment({ fileContents: dataPrefix + table, fileObj: { ...recorded, playerId, date } }, room);
  const first = await save('leo', 1);
  // Leo's table already takes the 100 bytes, and lea counts towards the same head coach. The
  // failure is thrown inside the transaction, which undoes the entry made just before, so lea's
  // list is empty below.
  await expect(save('lea', 2, 100)).rejects.toMatchObject({ error: 'no-room', reason: expect.stringMatching(/room/) });
  // Its answer was lost on the way.
  expect(await save('leo', 1, 100)).toBe(first);
  // Room is counted per head coach, so leo's table doesn't weigh on `rex`.
  expect(await save('rex', 3, 100)).toEqual(expect.any(String));
  const ann = await clientOf(served.url(), 'ann');
  const stored = async (playerId: string) =>
    (await ann.call('getAssessmentsForPlayer', { playerId, teamId: 'lions' })).result;
  expect([await stored('leo'), await stored('lea')]).toMatchObject([[{ _id: first }], []]);
});

test('only files of assessments can be mailed, only by coaches, and thirty at once', async () => {
  const [ann, bob] = await Promise.all([clientOf(served.url(), 'ann'), clientOf(served.url(), 'bob')]);
  const file = { fileContents: table, fileName: fileNameOf(recorded), emailAddress: 'physio@club.example' };
  const mail = (client: typeof ann, more = {}) => client.call('emailAssessmentFile', { ...file, ...more });
  const send = async (client: typeof ann, more = {}) => {
    const { result, error } = await mail(client, more);
    return result ?? error?.error;
  };
  expect(await send(bob)).toBeUndefined();
  // The permission check reads the player from the file's name, so this is refused before `mail`
  // runs and has no code of its own.
  expect(await send(ann, { fileName: 'invoice.pdf' })).toBeUndefined();
  expect(await send(ann, { fileContents: 'Buy now' })).toBe('no-assessment');
  expect(await send(ann, { emailAddress: 'a@b.example, c@d.example' })).toBe('no-address');
  const sent = [];
  // The refusals above came before the count, so all thirty still go. `nameIn` ignores what
  // follows the fifth part and the attachment's name is built anew, so `.exe` is gone in the mail
  // below.
  for (let count = 0; count < 30; count++) sent.push(await send(ann, { fileName: `${file.fileName}.exe` }));
  expect(sent).toEqual(Array(30).fill(true));
  expect((await mail(ann)).error?.reason).toMatch(/^Too many mails\./);
  const outbox = join(dataDir(), 'outbox');
  const mails = await Promise.all((await readdir(outbox)).map((name) => readFile(join(outbox, name), 'utf8')));
  expect(mails).toHaveLength(30);
  expect(JSON.parse(mails[0] ?? '')).toMatchObject({
    to: 'physio@club.example',
    attachments: [{ filename: '1000.leo.tap-leo.assessment.no-name.csv', content: table }],
  });
});
