/*
 * Brings stored sessions in line with how the program now counts them, in two repairs that run one
 * after the other, each through `once` under its own sentence. The first finds sessions with
 * repeated drills and has their figures worked out again. The second compares dates team by team
 * and writes the changed ones straight into the documents.
 */
import { groupBy } from '../../platform/group-by';
import { query } from '../../platform/store/database.server';
import { once } from '../../platform/store/once.server';
import { isSensible } from '../../platform/time/spans';
import { fromText } from '../../platform/values';
import { packetTable } from '../packets/packet-table.server';
import { headCoachZone } from '../people/zones.server';
import type { TeamSessionDoc } from '../sessions/sessions';
import { dateOfSession } from '../sessions/stored-session.server';
import { refreshRecentSessions } from './session-cache.server';

/** What earlier versions have stored of sessions. */
export async function mendOldSessions(): Promise<void> {
  await once('each run of a drill has its own figures', countRunsApart);
  await once('sessions have the day on which they began, and no later date', dateByStart);
}

/** All runs of a drill had the figures of them together. The packets still have the stamps that tell them apart. */
async function countRunsApart(): Promise<void> {
  // Tags named Sprint, Sprint and Pass count 3 against 2 distinct names, so that session is found.
  // Tags that aren't an array become null, which unfolds to no rows instead of raising an error.
  const repeated = await query<{ _id: string }>(
    `select _id from "teamSessions"
     where jsonb_typeof(doc -> 'sessionData') = 'object'
       and (select count(*) > count(distinct drill ->> 'name')
            from jsonb_array_elements(case jsonb_typeof(doc -> 'tags') when 'array' then doc -> 'tags' end) as drill)
       and exists (select from ${packetTable} where "teamSessionId" = _id)`,
  );
  for (const { _id } of repeated) await refreshRecentSessions({ teamSessionId: _id });
}

async function dateByStart(): Promise<void> {
  const begun = await query<{ _id: string; times: string }>(
    `select _id, jsonb_build_object('teamId', "teamId", 'date', date, 'startedAt', "startedAt")::text as times
     from "teamSessions" where jsonb_typeof("startedAt") = 'object' and jsonb_typeof(date) = 'object'`,
  );
  // Nothing that is stored may stop the start.
  const sessions = begun
    .map(({ _id, times }) => ({ _id, ...(fromText(times) as Times) }))
    .filter(({ teamId, date, startedAt }) => teamId && isSensible(date) && isSensible(startedAt));
  // The day on which a session began depends on the zone of the team's head coach, which is looked
  // up once for each team.
  for (const [teamId, ofTeam] of groupBy(sessions, (session) => session.teamId)) {
    const zone = await headCoachZone(teamId);
    // Dates are compared as objects, not by their time, so this relies on `dateOfSession` handing
    // back the very `date` it was given where that one stands.
    const others = ofTeam.filter((session) => dateOfSession(session, zone) !== session.date);
    // All at once: the program can't be reached before.
    await query(
      `update "teamSessions" set doc = jsonb_set(doc, '{date}', doc -> 'startedAt') where _id = any($1::text[])`,
      [others.map(({ _id }) => _id)],
    );
  }
}

/**
 * `startedAt` is required here because the query leaves out sessions that haven't begun.
 */
type Times = Pick<TeamSessionDoc, 'teamId' | 'date'> & { startedAt: Date };
