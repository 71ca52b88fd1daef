/*
 * Fills a store with 40 teams of 25 players, serves the survey methods on a local websocket and
 * lets the players submit their answers there. The first player runs alone, to count the queries
 * of one submission. The other 999 are timed with 20 at once while another client keeps calling,
 * and then once more with bare writes as the raw value. Server, clients and store share this one
 * process, so the measured times hold the work of both ends.
 */
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import pg from 'pg';
import { players, teams, users } from '../src/model/people/records.server';
import { createInitialSurveys } from '../src/model/surveys/initial-surveys.server';
import { QuestionTypes } from '../src/model/surveys/question-types.server';
import { responses, surveyInstances, surveys } from '../src/model/surveys/records.server';
import { surveyMethods } from '../src/model/surveys/survey.server';
import { serveClients } from '../src/platform/ddp/endpoint.server';
import { newId } from '../src/platform/ids';
import { query } from '../src/platform/store/database.server';
import { closeStore, openStore } from '../src/platform/store/store.server';
import { dayLength } from '../src/platform/time/spans';
import { toText } from '../src/platform/values';
import makeEmptyDatabase, { emptyDatabase } from '../test/empty-database';
import { WireClient } from '../test/wire';
import { callMeanwhile } from './meanwhile';
import type { Measurement } from './measurement';

const size = { teams: 40, playersInTeam: 25, days: 21 };
/** Phones that send at the same moment. */
const atOnce = 20;
/**
 * One moment for all records: the open surveys carry it, and the history counts its days back from
 * it.
 */
const created = new Date();

/** A survey that waits for one player's answers. */
interface Waiting {
  playerId: string;
  surveyId: string;
  instanceId: string;
  questionIds: string[];
}

/**
 * A thousand players answer a survey of six questions, each from a phone of its own and with three weeks of answers
 * behind it, while a coach's calls go on. It runs in a store of its own.
 */
export async function measureSurveys(): Promise<Measurement[]> {
  await makeEmptyDatabase();
  const dataDir = await mkdtemp(join(tmpdir(), 'bench-'));
  await openStore({ dataDir, dumpFile: emptyDatabase });
  const server = createServer();
  const clients = serveClients(server, { methods: [surveyMethods], publications: [] });
  // Port 0 lets the system pick a free one. The number is known only once the server listens, so
  // the address is read after that event.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const url = `ws://127.0.0.1:${(server.address() as AddressInfo).port}/websocket`;
  try {
    // The await matters: without it the finally block would close the store while the measurement
    // still runs.
    return await measure(url);
  } finally {
    // Goes from the outside in: first the clients, then the server, then the store that their
    // calls use, and last its folder.
    await clients.close();
    server.close();
    await closeStore();
    await rm(dataDir, { recursive: true });
  }
}

async function measure(url: string): Promise<Measurement[]> {
  const waiting = await storeSeason();
  await query('analyze');
  const [first, ...others] = waiting;
  if (!first) return [];
  // The counter sees every query of the process, so this has to run before the other players and
  // the background calls start.
  const queries = await queriesDuring(() => answer(url, first));
  const stopOthers = callMeanwhile(url, 'getSurveyInstanceById', first.instanceId);
  const ours = await timeOf(others, (next) => answer(url, next));
  // Ends the background calls before the raw writes start, so that these run undisturbed.
  const slowest = await stopOthers();
  const raw = await timeOf(others, writeOnly);
  return [
    { what: '1,000 players submit six answers', ours, raw, unit: 's', aim: 60 },
    { what: 'slowest call of another client meanwhile', ours: slowest, unit: 'ms', aim: 200 },
    { what: 'queries for six answers and their submission', ours: queries, unit: '', aim: 40 },
  ];
}

async function storeSeason(): Promise<Waiting[]> {
  await QuestionTypes.loadFixture();
  const waiting: Waiting[] = [];
  const metrics = { distance: 'miles', speed: 'mph' };
  for (let team = 1; team <= size.teams; team++) {
    const coachId = await users.insert({ created });
    const teamId = await teams.insert({ teamName: `Team ${team}`, coachId, playerIds: null, metrics, created });
    const { wellnessSurveyId: surveyId } = await createInitialSurveys({ coachId, teamId, localTimeZone: 'UTC' });
    const questionIds = (await surveys.get(surveyId))?.questions ?? [];
    const player = { coach: coachId, teams: [teamId], created };
    // The same object 25 times, without an _id. The players are told apart by the ids that come
    // back.
    const roster = await players.insertMany(Array.from({ length: size.playersInTeam }, () => player));
    await storeHistory(surveyId, roster, questionIds);
    const open = await surveyInstances.insertMany(
      roster.map((playerId) => ({ surveyId, playerId, complete: false, created })),
    );
    // Pairs the instances with the players by position, which relies on insertMany returning its
    // ids in the order of the documents.
    waiting.push(
      ...open.map((instanceId, index) => ({ playerId: roster[index] ?? '', surveyId, instanceId, questionIds })),
    );
  }
  return waiting;
}

async function storeHistory(surveyId: string, roster: string[], questionIds: string[]): Promise<void> {
  // The ids are made here and not by the insert, because the answers below have to name their
  // instance. One team gets 25 * 21 = 525 instances, dated from one day to 21 days before the
  // shared moment, with scores of 3, 3.5 and 4 in turn.
  const past = roster.flatMap((playerId) =>
    Array.from({ length: size.days }, (_, index) => ({
      _id: newId(),
      surveyId,
      playerId,
      complete: true,
      created: new Date(created.getTime() - (index + 1) * dayLength),
      score: 3 + (index % 3) / 2,
      groupScores: { body: 1.8, mind: 1.2 + (index % 3) / 2 },
    })),
  );
  await surveyInstances.insertMany(past);
  // One answer for each question of each past instance: with six questions that makes 3150 for a
  // team.
  await responses.insertMany(
    past.flatMap(({ _id: surveyInstanceId, playerId, created: instanceCreated }) =>
      questionIds.map((questionId, index) => ({
        surveyId,
        questionId,
        answer: 3 + (index % 3),
        surveyInstanceId,
        playerId,
        instanceCreated,
        created: instanceCreated,
      })),
    ),
  );
}

/** One player's phone, which doesn't wait between its calls. */
async function answer(url: string, { surveyId, instanceId, questionIds }: Waiting): Promise<void> {
  const phone = await WireClient.connect(url);
  // The calls go out without waiting for one another, and the submission follows them on the same
  // connection.
  const calls = questionIds.map((questionId) =>
    phone.call('submitAnswerForUser', { surveyId, questionId, answer: 4, _inst: instanceId }),
  );
  calls.push(phone.call('submitSurveyForUserEx', { surveyInstanceId: instanceId, startedOn: new Date() }));
  const submitted = (await Promise.all(calls)).at(-1);
  // All answers are 4, so their score has to be 4 too. Another score, or a reply without a result,
  // stops the benchmark, as its time would say nothing.
  if ((submitted?.result as { score: number } | undefined)?.score !== 4) throw new Error('A survey got a wrong score');
  phone.socket.close();
}

/** The writes that a submission can't do without, and nothing else. */
async function writeOnly({ playerId, surveyId, instanceId, questionIds }: Waiting): Promise<void> {
  // One write after the other: six questions make six inserts, and the two updates below bring it
  // to eight queries.
  for (const questionId of questionIds) {
    const _id = newId();
    const doc = { _id, surveyId, questionId, answer: 4, surveyInstanceId: instanceId, playerId, created };
    await query('insert into "respones" (_id, doc) values ($1, $2)', [
      _id,
      toText({ ...doc, instanceCreated: created }),
    ]);
  }
  for (const [table, id] of [['surveyinstance', instanceId] as const, ['players', playerId] as const]) {
    // The operator || merges the key into the stored document and leaves its other fields as they
    // are, but the row is written anew.
    await query(`update "${table}" set doc = doc || '{"measured": true}' where _id = $1`, [id]);
  }
}

/** Seconds for all of the items, of which some are always under way. */
async function timeOf(items: readonly Waiting[], work: (item: Waiting) => Promise<void>): Promise<number> {
  // A copy, because the workers empty the list and the caller uses the same items for a second
  // measurement.
  const left = [...items];
  const start = performance.now();
  // Twenty workers share the list. Nothing is awaited between taking an item and starting on it,
  // so no two get the same one. Each stops when the list is empty, and the first error rejects the
  // whole.
  await Promise.all(
    Array.from({ length: atOnce }, async () => {
      for (let next = left.pop(); next; next = left.pop()) await work(next);
    }),
  );
  return (performance.now() - start) / 1000;
}

async function queriesDuring(work: () => Promise<void>): Promise<number> {
  const { query: original } = pg.Client.prototype;
  let count = 0;
  // Replaced on the prototype, the method counts for all clients that exist and for those still to
  // come, also the ones inside a pool.
  pg.Client.prototype.query = function counted(this: pg.Client, ...args: unknown[]) {
    count++;
    // Hands on the client and all arguments unchanged, so each form of the call works as before.
    return Reflect.apply(original, this, args);
  } as typeof original;
  await work();
  pg.Client.prototype.query = original;
  return count;
}
