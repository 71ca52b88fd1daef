import { numberedRecords, parseCsv } from '../../platform/csv';
import { callerId } from '../../platform/ddp/caller.server';
import { Failure } from '../../platform/failure';
import { newId } from '../../platform/ids';
import { transaction } from '../../platform/store/database.server';
import { isSensible } from '../../platform/time/spans';
import { ZoneTimes } from '../people/time-utils';
import { headCoachZone } from '../people/zones.server';
import { copyChoice } from './chosen-players.server';
import { lifeCycle } from './life-cycle.server';
import { teamSessions } from './records.server';
import { sessionChanged, sessionCopied } from './session-events.server';
import { type SessionTagRecord, startOf, type TeamSessionDoc, TeamSessionType } from './sessions';
import { changeSession, dateOfSession } from './stored-session.server';

/** Sessions that come from elsewhere: from another time, or from a file. */

interface Shift {
  teamSessionId: string;
  /** Milliseconds; below 0 the session moves back. */
  deltaTime: number;
  /** When it began on the caller's screen. Wherever somebody else has put it since, it is moved from there. */
  shownStart?: Date | undefined;
  /** Whether the session itself goes there, or a copy. */
  move?: boolean | undefined;
  /** Whether a copy has the drills. */
  includeTags?: boolean | undefined;
}

const timesOfSession = ['date', 'createdAt', 'startedAt', 'completedAt', 'taggingStartedAt', 'taggingCompletedAt'];
const timesOfDrill = ['startedAt', 'completedAt'];

function shifted(session: TeamSessionDoc, by: Pick<Shift, 'deltaTime' | 'shownStart'>): TeamSessionDoc {
  const start = startOf(session);
  const deltaTime = by.deltaTime + Number(by.shownStart ?? start) - Number(start);
  if (!isSensible(new Date(Number(start) + deltaTime))) throw new Failure(400, 'No session can be at that time');
  const { tags } = session;
  return {
    ...ZoneTimes.adjustTimesForFieldsOfObject({ deltaTime, fields: timesOfSession, obj: session }),
    ...(tags && {
      tags: tags.map((obj) => ZoneTimes.adjustTimesForFieldsOfObject({ deltaTime, fields: timesOfDrill, obj })),
    }),
  };
}

/** Returns the new session, or how many were moved; `null` for one that doesn't exist. */
export async function changeTeamSessionDate({
  teamSessionId,
  move = false,
  ...shift
}: Shift): Promise<TeamSessionDoc | number | null> {
  const teamSessionDoc = await teamSessions.get(teamSessionId);
  if (!teamSessionDoc) return null;
  const changed = move
    ? await changeTeamSessionDateMove({ teamSessionDoc, ...shift })
    : await changeTeamSessionDateCopy({ teamSessionDoc, ...shift });
  await sessionChanged.tell({ teamId: teamSessionDoc.teamId, teamSessionId, settled: true });
  return changed;
}

type ShiftOf = Omit<Shift, 'teamSessionId' | 'move'> & { teamSessionDoc: TeamSessionDoc };

/** The copy has the figures of the session until its own are made. */
export const changeTeamSessionDateCopy = ({
  teamSessionDoc,
  includeTags = false,
  ...by
}: ShiftOf): Promise<TeamSessionDoc> =>
  transaction(async () => {
    const { taggingStartedAt, taggingCompletedAt, tags = [], ...moved } = shifted(teamSessionDoc, by);
    const window = { ...(taggingStartedAt && { taggingStartedAt }), ...(taggingCompletedAt && { taggingCompletedAt }) };
    const copy = { ...moved, _id: newId(), tags: [], ...(includeTags && tags.length > 0 && { tags, ...window }) };
    copy.date = dateOfSession(copy, await headCoachZone(copy.teamId));
    await teamSessions.insert(copy);
    await copyChoice(teamSessionDoc._id, copy._id);
    await sessionCopied.tell({ from: teamSessionDoc._id, to: copy._id });
    return copy;
  });

export async function changeTeamSessionDateMove({ teamSessionDoc, ...by }: ShiftOf): Promise<number> {
  const { teamId, _id: teamSessionId } = teamSessionDoc;
  const moved = await changeSession({ teamId, teamSessionId }, (session) => {
    const { _id, ...fields } = shifted(session, by);
    return fields;
  });
  return moved ? 1 : 0;
}

/** Makes a session of a table of periods, each of which becomes a drill. Other systems write one row for each player. */
export async function addSessionsFromCSV({ contents, teamId }: { contents: string; teamId: string }): Promise<string> {
  const periods = numberedRecords(parseCsv(contents)).map(periodIn);
  const times = periods.flatMap(({ startedAt, completedAt }) => [startedAt.getTime(), completedAt.getTime()]);
  if (periods.length === 0) throw new Failure('no-periods', 'The file has no periods');
  const [startedAt, completedAt] = [new Date(Math.min(...times)), new Date(Math.max(...times))];

  const first = new Map<string, SessionTagRecord>();
  for (const period of periods) {
    const key = `${period.startedAt.getTime()} ${period.name}`;
    const seconds = Math.round((period.completedAt.getTime() - period.startedAt.getTime()) / 1000);
    const planned = { duration: 10, defaultLoadPerMinute: 3 };
    if (!first.has(key)) first.set(key, { _id: newId(), ...period, ...planned, actualDurationSecs: seconds });
  }
  return lifeCycle.addTeamSession({
    teamId,
    type: TeamSessionType.PRACTICE,
    date: startedAt,
    startedAt,
    completedAt,
    taggingStartedAt: startedAt,
    taggingCompletedAt: completedAt,
    actualTotalDurationSecs: (completedAt.getTime() - startedAt.getTime()) / 1000,
    plannedDuration: null,
    plannedLoad: null,
    tags: [...first.values()],
    createdBy: callerId() ?? undefined,
  });
}

function periodIn({ row, record }: ReturnType<typeof numberedRecords>[number]) {
  const [startedAt, completedAt] = [timeIn(record['Unix Start Time']), timeIn(record['Unix End Time'])];
  const isPeriod = startedAt <= completedAt && isSensible(startedAt) && isSensible(completedAt);
  if (isPeriod) return { name: record['Period Name'] ?? '', startedAt, completedAt };
  throw new Failure(
    'unreadable-table',
    `Row ${row} has no time under "Unix Start Time", or no later one under "Unix End Time"`,
  );
}

/** A missing time becomes an invalid date, which is neither before nor after another. */
const timeIn = (seconds: string | undefined): Date => new Date(seconds?.trim() ? Number(seconds) * 1000 : Number.NaN);
