/*
 * Builds a team's training history and its next sessions from a small catalogue of drills.
 * sessionOn plans a day; for past days overSince adds the times at which everything happened, and
 * the result is inserted, filled with packets and summed up by rebuildFigures. Coming days stop at
 * the plan and go through TeamSession.addTeamSession. The catalogue has to be stored first, since
 * each planned drill refers to the id of its tag.
 */
import { rebuildFigures } from '../../model/results/session-cache.server';
import { closeDrill } from '../../model/sessions/drills';
import { teamSessions } from '../../model/sessions/records.server';
import { buildTeamSessionDoc } from '../../model/sessions/session-builder.server';
import { type SessionTagRecord, TeamSessionType } from '../../model/sessions/sessions';
import { TeamSession } from '../../model/sessions/team-session.server';
import { TeamSessionTag } from '../../model/sessions/team-session-tag.server';
import { newId } from '../../platform/ids';
import { rounded } from '../../platform/statistics';
import { addDays, type Day, dayOf, instantOf } from '../../platform/time/zones';
import { hardness } from './answers';
import type { DemoTeam } from './roster';
import { addSessionPackets, type DemoWearer } from './sensors';

/** A drill of the catalogue: its minutes, and the load that each of them brings. */
interface CatalogueDrill {
  minutes: number;
  load: number;
  type: string | null;
}

const { PRACTICE, GAME } = TeamSessionType;

const catalogue: Readonly<Record<string, CatalogueDrill>> = {
  'Warm-up': { minutes: 15, load: 0.9, type: null },
  Shooting: { minutes: 15, load: 1.0, type: PRACTICE },
  'Transition 3 on 2': { minutes: 15, load: 2.2, type: PRACTICE },
  'Full court 5 on 5': { minutes: 25, load: 2.5, type: PRACTICE },
  'First half': { minutes: 40, load: 2.7, type: GAME },
  'Second half': { minutes: 40, load: 2.7, type: GAME },
};

/**
 * These names are keys of the catalogue, and their order is the order in which the drills are
 * held.
 */
const practice = ['Warm-up', 'Shooting', 'Transition 3 on 2', 'Full court 5 on 5'];
const game = ['Warm-up', 'First half', 'Second half'];

/** On which days the team trains, by how hard the players find them. */
const hardnessOf = (day: Day): number => hardness[new Date(day).getUTCDay()] ?? 0;
/**
 * Only a day of hardness exactly 1 is a game; every other training day is a practice.
 */
const isGame = (day: Day): boolean => hardnessOf(day) === 1;

/**
 * Eight weeks of sessions with what the transmitters sent in them, and the next two. The last one has a packet for every
 * second.
 */
export async function addTeamSessions(team: DemoTeam, wearers: readonly DemoWearer[], days = 56): Promise<void> {
  const drillIds = await addCatalogue(team.teamId);
  const today = dayOf(new Date(), team.timezone);
  // Covers `days` days back up to six days ahead: 63 dates for the default of 56. Days of hardness
  // 0 are falsy, so the filter drops them.
  const training = Array.from({ length: days + 7 }, (_, index) => addDays(today, index - days)).filter(hardnessOf);
  // Today is in neither list, as this takes the days before it and the planned sessions take those
  // after it.
  const past = training.filter((day) => day < today);
  let figures: Promise<void> = Promise.resolve();
  for (const day of past) {
    // The id is set here because the packets and the figures both refer to it.
    const session = { ...(await buildTeamSessionDoc(overSince(sessionOn(day, team, drillIds)))), _id: newId() };
    await teamSessions.insert(session);
    await addSessionPackets(wearers, session, day === past.at(-1) ? 'every second' : 'few packets');
    // Waiting here keeps one rebuild running at a time. A session's own packets are already stored
    // when its rebuild starts.
    await figures;
    // Made while the team trains again.
    figures = rebuildFigures({ teamId: team.teamId, teamSessionId: session._id, retag: false });
  }
  // The loop leaves the last rebuild running, so it must be awaited before going on.
  await figures;
  for (const day of training.filter((next) => next > today).slice(0, 2)) {
    await TeamSession.addTeamSession(sessionOn(day, team, drillIds));
  }
}

async function addCatalogue(teamId: string): Promise<Map<string, string>> {
  const ids = new Map<string, string>();
  for (const [name, { minutes, load, type }] of Object.entries(catalogue)) {
    const drill = { name, defaultDuration: minutes, defaultLoadPerMinute: load };
    // The map grows by one after each tag is added, so its size numbers the tags 0 to 5 in
    // catalogue order.
    const place = { sequence: ids.size, sessionType: type, isActive: true };
    ids.set(name, await TeamSessionTag.addTag({ teamId, ...drill, ...place }));
  }
  return ids;
}

/** As a coach plans it. */
function sessionOn(day: Day, { teamId, coachId, timezone }: DemoTeam, drillIds: ReadonlyMap<string, string>) {
  // Here `sequence` is the place within this session: 'First half' is 1 in a game, though its tag
  // in the catalogue has 4.
  const tags = (isGame(day) ? game : practice).map((name, sequence): SessionTagRecord => {
    // A name that the catalogue lacks would become a drill of no minutes and no load.
    const { minutes = 0, load = 0 } = catalogue[name] ?? {};
    // Easier days lower the load but not the minutes. At hardness 0.5 a load of 2.2 is multiplied
    // by 0.8, giving 1.76 before rounding; at 1 it stays whole.
    const planned = { duration: minutes, defaultLoadPerMinute: rounded(load * (0.6 + 0.4 * hardnessOf(day)), 1) };
    return { _id: newId(), name, sequence, ...planned, teamSessionTagId: drillIds.get(name) ?? '' };
  });
  const sumOf = (figure: (tag: SessionTagRecord) => number) => tags.reduce((sum, tag) => sum + figure(tag), 0);
  return {
    teamId,
    createdBy: coachId,
    date: instantOf(day, isGame(day) ? '19:00' : '16:00', timezone),
    type: isGame(day) ? GAME : PRACTICE,
    notes: isGame(day) ? 'League game' : 'Practice',
    tags,
    plannedDuration: sumOf(({ duration }) => duration ?? 0),
    plannedLoad: sumOf(({ duration, defaultLoadPerMinute }) => (duration ?? 0) * (defaultLoadPerMinute ?? 0)),
  };
}

type Planned = ReturnType<typeof sessionOn>;

/** The same once it is over: drill after drill, with two minutes in between. */
function overSince(session: Planned) {
  // The moment at which the next drill starts, in milliseconds.
  let at = session.date.getTime();
  const tags = session.tags.map((drill) => {
    const startedAt = new Date(at);
    const completedAt = new Date(at + (drill.duration ?? 0) * 60_000);
    at = completedAt.getTime() + 120_000;
    return closeDrill({ ...drill, startedAt }, completedAt);
  });
  // Takes back the pause that the loop added after the last drill. A practice of 70 minutes in
  // four drills thus lasts 76 minutes, or 4560 seconds.
  const [startedAt, completedAt] = [session.date, new Date(at - 120_000)];
  const actualTotalDurationSecs = (completedAt.getTime() - startedAt.getTime()) / 1000;
  const window = { taggingStartedAt: startedAt, taggingCompletedAt: completedAt };
  return { ...session, tags, startedAt, completedAt, ...window, actualTotalDurationSecs };
}
