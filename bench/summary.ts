/*
 * Times the summary of the coach's home screen for two teams that differ only in how many days of
 * answers lie behind them. The long one is set beside plain queries for the same team, and beside
 * the short one, which shows how much the time grows with the history. Both teams share one coach
 * and one temporary store, so the coach has to be stored before the teams are.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { addAnswers } from '../src/app/demo/answers';
import { players, teams, users } from '../src/model/people/records.server';
import { createInitialSurveys } from '../src/model/surveys/initial-surveys.server';
import { QuestionTypes } from '../src/model/surveys/question-types.server';
import { surveys } from '../src/model/surveys/records.server';
import { TeamScores } from '../src/model/wellness/team-scores.server';
import { query } from '../src/platform/store/database.server';
import { closeStore, openStore } from '../src/platform/store/store.server';
import { dayLength } from '../src/platform/time/spans';
import makeEmptyDatabase, { emptyDatabase } from '../test/empty-database';
import type { Measurement } from './measurement';

const size = { players: 30, shortSeason: 30, longSeason: 200 };

/** The coach's home screen for a team with a season of answers, beside the plain reads that it can't do without. */
export async function measureSummary(): Promise<Measurement[]> {
  await makeEmptyDatabase();
  const dataDir = await mkdtemp(join(tmpdir(), 'bench-'));
  await openStore({ dataDir, dumpFile: emptyDatabase });
  try {
    await QuestionTypes.loadFixture();
    await users.insert({ _id: 'coach', created: new Date(), profile: { timezone: 'America/New_York' } });
    await addTeam('short', size.shortSeason);
    await addTeam('long', size.longSeason);
    // The tables have just been filled in bulk. Fresh statistics let the planner choose its plans
    // by the real number of rows and not by old estimates.
    await query('analyze');
    const short = await fastest(() => TeamScores.getSummaryOfHome({ teamId: 'short', coachId: 'coach' }));
    const ours = await fastest(() => TeamScores.getSummaryOfHome({ teamId: 'long', coachId: 'coach' }));
    const raw = await fastest(() => plainReads('long'));
    // The second row has the short team's time as its raw value, not that of plain reads. If the
    // short summary takes 20 ms, the long one may take 30.
    return [
      { what: 'team summary, 30 players, a season of answers', ours, raw, unit: 'ms', aim: 3 * raw },
      { what: 'the same beside one of a new season', ours, raw: short, unit: 'ms', aim: 1.5 * short },
    ];
  } finally {
    await closeStore();
    await rm(dataDir, { recursive: true });
  }
}

async function addTeam(teamId: string, days: number): Promise<void> {
  const created = new Date();
  const metrics = { distance: 'miles', speed: 'mph' };
  await teams.insert({ _id: teamId, teamName: teamId, coachId: 'coach', playerIds: null, metrics, created });
  await createInitialSurveys({ teamId, coachId: 'coach', localTimeZone: 'America/New_York' });
  // Changes the surveys that the line before has stored, so the two can't swap places.
  await surveys.updateMany({ teamId }, { $set: { enableAutoSend: true } });
  // The team's name in front keeps the ids of the two rosters apart: short0 to short29, and long0
  // to long29.
  const roster = Array.from({ length: size.players }, (_, index) => ({
    _id: `${teamId}${index}`,
    coach: 'coach',
    teams: [teamId],
    created,
  }));
  await players.insertMany(roster);
  await addAnswers(
    teamId,
    roster.map(({ _id }) => _id),
    days,
  );
}

/** Each record and sum that the screen shows, one query for each. */
async function plainReads(teamId: string): Promise<void> {
  // The parameters are cast to jsonb, so a string needs its JSON quotes: the bare word long would
  // be refused as invalid JSON.
  const [team, coach] = [JSON.stringify(teamId), JSON.stringify('coach')];
  // A date is compared as an object with the one key $date. With equal keys jsonb goes on to
  // compare the numbers, so a later time is the greater value.
  const since = (days: number) => JSON.stringify({ $date: Date.now() - days * dayLength });
  await query('select doc from users where _id = $1', ['coach']);
  await query('select doc from teams where _id = $1', [teamId]);
  // For jsonb, an array contains a string that is one of its elements, so this finds players who
  // are in other teams as well.
  await query('select doc from players where teams @> $1::jsonb', [team]);
  const found = await query<{ _id: string }>(
    'select _id, doc from surveys where coach = $1::jsonb and "teamId" = $2::jsonb',
    [coach, team],
  );
  const ids = found.map(({ _id }) => JSON.stringify(_id));
  await query('select doc from questions');
  // One query for the averages of the last seven days and one for the last day, both by player.
  for (const days of [7, 1]) {
    await query(
      `select "playerId", avg((doc ->> 'score')::float8) from surveyinstance
       where "surveyId" = any($1::jsonb[]) and created > $2::jsonb group by 1`,
      [ids, since(days)],
    );
  }
  await query(
    `select doc from surveyinstance where "surveyId" = any($1::jsonb[]) and created > $2::jsonb and doc ? 'playerComments'`,
    [ids, since(7)],
  );
  await query('select doc from sessions where "teamId" = $1::jsonb', [team]);
}

/** In milliseconds; the best of several runs, which is the least disturbed one. */
async function fastest(work: () => Promise<unknown>): Promise<number> {
  const times: number[] = [];
  // The minimum also drops the first runs, which may have to fill caches.
  for (let run = 0; run < 15; run++) {
    const start = performance.now();
    await work();
    times.push(performance.now() - start);
  }
  return Math.min(...times);
}
