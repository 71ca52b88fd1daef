import { z } from 'zod';
import { clockTime, date, flag, id } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { newId } from '../../platform/ids';
import { inTurn } from '../../platform/in-turn';
import { whenClockIsPutBack } from '../../platform/jobs/clock.server';
import { forHours, schedule } from '../../platform/jobs/schedules.server';
import { log } from '../../platform/log.server';
import { settings } from '../../platform/settings.server';
import { transaction } from '../../platform/store/database.server';
import { countStored } from '../../platform/store/room.server';
import { hoursAfter, minutesAfter } from '../../platform/time/spans';
import { utcClockOf } from '../../platform/time/utc-clock';
import { toText } from '../../platform/values';
import { notifyPlayer } from '../messages/notices.server';
import { maySeeTeam } from '../people/access';
import { coachOfTeam, isCaller, signedIn } from '../people/access.server';
import { teams, users } from '../people/records.server';
import { coachNameOf, type PlayerDoc } from '../people/roster';
import { zoneOfCoach } from '../people/zones';
import { whenCoachMoves } from '../people/zones.server';
import { Team } from '../roster/team.server';
import { hoursToComplete, type ReactionTimeTestDoc } from './reaction';
import { ReactionTime } from './reaction-time.server';
import { reactionTimes, reactionTimeTests } from './records.server';

type Schedule = Omit<ReactionTimeTestDoc, '_id' | 'deliveryJob'>;

interface OfCoach {
  teamId: string;
  coachId: string;
}

interface OtherTests {
  /** The coach's. */
  name: string;
  next: Date;
  isDaily: boolean;
}

/** When a team's players get reaction-time tests. Each coach has one schedule for a team. */
export const ReactionTimeTests = {
  async add({ teamId, coachId, ...times }: Schedule): Promise<string> {
    const { id: scheduleId } = await reactionTimeTests.upsert(
      { teamId, coachId },
      { $set: times, $setOnInsert: { deliveryJob: newId() } },
    );
    await ReactionTimeTests.scheduleReactionTimeJob(scheduleId);
    return scheduleId;
  },

  /** Tells how many schedules it has found, 0 or 1. */
  async update(scheduleId: string, changes: Partial<Schedule>): Promise<number> {
    const found = await reactionTimeTests.updateOne({ _id: scheduleId }, { $set: changes });
    await ReactionTimeTests.scheduleReactionTimeJob(scheduleId);
    return found;
  },

  async remove({ id: scheduleId }: { id: string }): Promise<void> {
    const schedule = await reactionTimeTests.get(scheduleId);
    if (!schedule) throw new Failure(404, 'There is no such schedule');
    await reactionTimeTests.remove({ _id: scheduleId });
    await testSchedule.end(scheduleId);
  },

  getReactionTimeTestForTeam: ({ teamId, coachId }: OfCoach) => reactionTimeTests.findOne({ teamId, coachId }),

  /** Which other coaches have tests sent to the team, and when the next ones come. */
  async getOtherReactionTimeTests({ teamId }: Pick<OfCoach, 'teamId'>): Promise<OtherTests[]> {
    const on = await reactionTimeTests.find({ teamId, enableReactionTimeTesting: true });
    const others = on.filter(({ coachId }) => coachId !== callerId());
    const known = await Promise.all(
      others.map(async ({ _id, coachId, dayOfWeek }) => {
        const [coach, next] = await Promise.all([coachWith({ teamId, coachId }), testSchedule.next(_id)]);
        return coach && next ? [{ name: coachNameOf(coach), next, isDaily: dayOfWeek === everyDay }] : [];
      }),
    );
    return known.flat();
  },

  /** The schedule's time of this week as UTC's clocks show it. Its `dayOfWeek` counts from 1, a Sunday. */
  async getUTCBasedOnOffset({ dayOfWeek, ...schedule }: Pick<Schedule, 'localTimeOfDay' | 'dayOfWeek' | 'coachId'>) {
    const clock = await clockOf(schedule);
    return clock && utcClockOf({ ...clock, weekday: dayOfWeek });
  },

  /** Brings the recurring job in line with the stored schedule. */
  scheduleReactionTimeJob: (scheduleId: string): Promise<void> => testSchedule.follow(scheduleId),

  /** Takes in the schedules of earlier versions too. A copy of the database must not send anything to anybody. */
  async initializeScheduledTests(): Promise<void> {
    if (!settings().deliversByItself) return testSchedule.end();
    for (const { _id } of await reactionTimeTests.find({ enableReactionTimeTesting: true })) {
      await ReactionTimeTests.scheduleReactionTimeJob(_id).catch((error) =>
        log.error(`The reaction-time tests ${_id} can't be scheduled`, error),
      );
    }
  },
};

export const { initializeScheduledTests } = ReactionTimeTests;

const everyDay = 7;

export const testSchedule = schedule('reactionTimeTests', {
  when: async (scheduleId) => {
    const stored = await reactionTimeTests.get(scheduleId);
    if (!stored) return undefined;
    if (!stored.enableReactionTimeTesting) return notScheduled('coach disabled reaction time tests');
    const clock = await clockOf(stored);
    if (!clock) return notScheduled('Not enough time informatino to schedule job');
    return { ...clock, weekday: stored.dayOfWeek === everyDay ? undefined : stored.dayOfWeek };
  },
  run: issueTests,
  helps: forHours(2),
});

/** The log is where operators find out why a team gets no tests. */
function notScheduled(reason: string): undefined {
  log.info(reason);
}

whenCoachMoves(async (coachId) => {
  for (const { _id } of await reactionTimeTests.find({ coachId })) await testSchedule.follow(_id);
});

/** The time of the day and the zone whose clocks show it, or nothing, which the log explains. */
async function clockOf({ coachId, localTimeOfDay }: Pick<Schedule, 'localTimeOfDay' | 'coachId'>) {
  const coach = await users.get(coachId);
  if (!coach?.profile) {
    log.info(`getUTCBasedOnOffset Error: no coach doc found ${toText({ coachId, localTimeOfDay })}`);
    return undefined;
  }
  if (!localTimeOfDay) {
    log.info('No local time of day provided, cannot schedule job.');
    return null;
  }
  return { at: localTimeOfDay, timezone: zoneOfCoach(coach) ?? 'UTC' };
}

/** The coach, unless the team is no longer one of the coach's. */
async function coachWith({ teamId, coachId }: OfCoach) {
  const [coach, team] = await Promise.all([users.get(coachId), teams.get(teamId)]);
  return coach && team && maySeeTeam(coach, team) ? coach : undefined;
}

/** Gives every player whom the coach sees on the team a test. */
async function issueTests(scheduleId: string, due: Date): Promise<void> {
  if (!settings().deliversByItself) {
    return log.info('[scheduleReactionTimeJob] prevent sending on a non-production box');
  }
  const schedule = await reactionTimeTests.get(scheduleId);
  if (!schedule?.enableReactionTimeTesting) {
    return log.info('schedule reaction time job ran, but we disabled by user. Preventing run.');
  }
  const { teamId, coachId } = schedule;
  if (!(await coachWith(schedule))) {
    return log.info(`The coach ${coachId} no longer has the team ${teamId}, so it gets no reaction time tests`);
  }
  const tested = await Team.getPlayersInTeam({ teamId, coachId });
  countStored({ records: tested.length, owner: `user ${coachId}` });
  for (const player of tested) {
    await inTurn(`reaction-time test of ${player._id}`, () => issueTest(player, coachId, due));
  }
  log.info(`sent reaction time notification to team: ${teamId}`);
}

/**
 * Also tells the player, if the phone takes notices. Who has got a test since this one was due doesn't get another: several
 * coaches may have chosen the same time, and a run that the end of the process cut off goes on.
 */
async function issueTest(player: PlayerDoc, coachId: string, due: Date): Promise<void> {
  if ((await reactionTimes.count({ playerId: player._id, created: { $gte: due } })) > 0) return;
  const completeByDate = hoursAfter(Date.now(), hoursToComplete);
  await transaction(async () => {
    const reactionTimeId = await ReactionTime.add({ playerId: player._id, coachId, completeByDate });
    const payload = { reactionTimeId, action: 'loadReactionTime' };
    const texts = player.push?.service === 'APN' ? onApple : onAndroid;
    await notifyPlayer(player, { title, badge: 1, payload, ...texts }, { until: completeByDate });
  });
}

/** What a clock that was weeks ahead has given out is of now, or nobody would get another one until then. */
whenClockIsPutBack(() => {
  const now = new Date();
  const ofNow = { created: now, completeByDate: hoursAfter(now, hoursToComplete) };
  return reactionTimes.updateMany({ created: { $gt: minutesAfter(now, 1) } }, { $set: ofNow });
});

const title = 'New Reaction Time Test Available';
const onAndroid = { text: 'Click here to start reaction time test' };
const onApple = { text: `${title}\n${onAndroid.text}`, sound: 'default' };

const fields = z.object({
  teamId: id,
  coachId: id,
  enableReactionTimeTesting: flag,
  dayOfWeek: z.number().int().min(0).max(everyDay),
  timeOfDay: date.nullish(),
  localTimeOfDay: clockTime.nullish(),
});

/** A coach's own schedule, for a team that it acts for. */
const mayKeep = async ({ teamId, coachId }: Partial<OfCoach>): Promise<boolean> =>
  isCaller(coachId) && (teamId === undefined || coachOfTeam({ teamId }));

/** Whose it is, and the head coach of the team. What isn't there can't be refused: the operation says so. */
async function mayChange(scheduleId: string): Promise<boolean> {
  const schedule = await reactionTimeTests.get(scheduleId);
  if (!schedule) return signedIn();
  const isOwn = isCaller(schedule.coachId) || isCaller((await teams.get(schedule.teamId))?.coachId ?? 'nobody');
  return isOwn && coachOfTeam(schedule);
}

const switched = (enableReactionTimeTesting: boolean) =>
  ({
    args: [id],
    may: mayChange,
    run: (scheduleId: string) => ReactionTimeTests.update(scheduleId, { enableReactionTimeTesting }),
    unblock: true,
    again: 'unless answered',
  }) as const;

export const reactionTimeTestMethods = methods({
  addCoachReactionTimeTest: {
    args: [fields],
    may: mayKeep,
    run: ReactionTimeTests.add,
    unblock: true,
    again: 'unless answered',
  },
  updateCoachReactionTimeTest: {
    args: [id, fields.partial()],
    may: async (scheduleId, changes) => (await mayChange(scheduleId)) && mayKeep(changes),
    run: ReactionTimeTests.update,
    unblock: true,
    again: 'unless answered',
  },
  enableCoachReactionTimeTest: switched(true),
  disableCoachReactionTimeTest: switched(false),
  removeCoachReactionTimeTest: {
    args: { id },
    may: ({ id: scheduleId }) => mayChange(scheduleId),
    run: ReactionTimeTests.remove,
    unblock: true,
  },
  getOtherReactionTimeTests: {
    args: { teamId: id },
    may: coachOfTeam,
    run: ReactionTimeTests.getOtherReactionTimeTests,
    unblock: true,
    again: true,
  },
  getReactionTimeTestForTeam: {
    args: { teamId: id, coachId: id },
    may: mayKeep,
    run: ReactionTimeTests.getReactionTimeTestForTeam,
    unblock: true,
    again: true,
  },
});
