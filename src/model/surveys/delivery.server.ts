import { newId } from '../../platform/ids';
import { inTurn } from '../../platform/in-turn';
import type { Settle } from '../../platform/jobs/queue.server';
import { forHours, type Schedule, schedule } from '../../platform/jobs/schedules.server';
import { log } from '../../platform/log.server';
import { settings } from '../../platform/settings.server';
import { toText } from '../../platform/values';
import { whenCoachMoves } from '../people/zones.server';
import {
  hoursOfSurvey,
  ownerOf,
  remindPlayers,
  sendCoachUpdate,
  sendPlayerSurveyInstance,
  surveyPlaces,
} from './delivery-run.server';
import { instantToday } from './delivery-times';
import { surveys } from './records.server';
import { surveyZone } from './survey-zones.server';
import type { SurveyDoc } from './surveys';

type FieldsNamed<S extends string> = Extract<keyof SurveyDoc, S>;

/** One of the times of a day at which something happens to a survey. */
interface Delivery {
  time: FieldsNamed<`localSurvey${string}Time`>;
  /** Where the survey keeps a name for as long as there is a job. */
  job: FieldsNamed<`${string}DeliveryJob`>;
  schedule: Schedule;
}

function delivered(
  { time, job }: Omit<Delivery, 'schedule'>,
  run: (surveyId: string, due: Date, settle: Settle) => Promise<void>,
  done?: (surveyId: string) => string,
): Delivery {
  const when = async (surveyId: string) => {
    const survey = await surveys.get(surveyId);
    const at = survey?.enableAutoSend && survey[time];
    return at ? { at, timezone: await surveyZone(survey) } : undefined;
  };
  const work = async (surveyId: string, due: Date, settle: Settle) => {
    await run(surveyId, due, settle);
    if (done) log.info(done(surveyId));
  };
  const owner = ({ recordId }: { recordId: string }) => ownerOf(recordId);
  const helps = forHours(hoursOfSurvey);
  return {
    time,
    job,
    schedule: schedule(job, { when, run: work, helps, owner, inTurn: (surveyId) => surveyId, ...surveyPlaces }),
  };
}

const delivery = delivered(
  { time: 'localSurveyDeliveryTime', job: 'initialDeliveryJob' },
  sendPlayerSurveyInstance,
  (surveyId) => `sent survey ${surveyId} to players`,
);
const reminder = delivered(
  { time: 'localSurveyReminderTime', job: 'reminderDeliveryJob' },
  remindPlayers,
  (surveyId) => `sent first reminder for survey ${surveyId} to players`,
);
const secondReminder = delivered(
  { time: 'localSurveySecondReminderTime', job: 'secondReminderDeliveryJob' },
  remindPlayers,
  (surveyId) => `sent second reminder for survey ${surveyId} to players`,
);
const coachUpdate = delivered(
  { time: 'localSurveyCoachUpdateTime', job: 'coachUpdateDeliveryJob' },
  // Its mail tells the log once it is out.
  sendCoachUpdate,
);
/** In the order in which a survey's jobs are made. */
export const deliveries = [delivery, reminder, secondReminder, coachUpdate];

/** When surveys go out: every day at the times that the coach has set, as the clocks of the survey's zone show them. */
export const SurveyDelivery = {
  /** The instant at which the zone's clocks show the time today, and what UTC's clocks show then. */
  getUTCBasedOnOffset(time: string, zone: string | null | undefined): { date: Date; time: string; utc: Date } {
    const utc = instantToday(time, zone);
    return { date: utc, time: utc.toISOString().slice(11, 16), utc };
  },

  createInitialDeliveryJob: (surveyId: string) => createJob(surveyId, delivery),
  createReminderDeliveryJob: (surveyId: string) => createJob(surveyId, reminder),
  createSecondReminderDeliveryJob: (surveyId: string) => createJob(surveyId, secondReminder),
  createCoachUpdateDeliveryJob: (surveyId: string) => createJob(surveyId, coachUpdate),

  async createJobsForSurvey(surveyId: string): Promise<void> {
    if (!(await surveys.get(surveyId))?.enableAutoSend) return;
    for (const one of deliveries) await createJob(surveyId, one);
  },

  async clearSurveyDelivery(surveyId: string): Promise<void> {
    await surveys.updateOne({ _id: surveyId }, { $set: Object.fromEntries(deliveries.map(({ job }) => [job, null])) });
    for (const { schedule } of deliveries) await schedule.end(surveyId);
  },

  /** Takes in the surveys of earlier versions too. A copy of the database must not send anything to anybody. */
  async initializeScheduledSends(): Promise<void> {
    if (!settings().deliversByItself) {
      for (const { schedule } of deliveries) await schedule.end();
      return;
    }
    log.info('starting up scheduled jobs');
    for (const { _id } of await surveys.find({ enableAutoSend: true }, { fields: { _id: 1 } })) {
      await followSurvey(_id).catch((error) => log.error(`The survey ${_id} can't be delivered`, error));
    }
  },
};

export const { initializeScheduledSends } = SurveyDelivery;

/** Brings the jobs in line with the survey's settings: every write of a survey calls this afterwards. */
export const resetJobsAfterUpdate = (surveyId: string): Promise<void> =>
  inTurn(`jobs of ${surveyId}`, async () => {
    const survey = await surveys.get(surveyId);
    const names = deliveries.map(({ time, job }) => [job, survey?.enableAutoSend && survey[time] ? newId() : null]);
    await surveys.updateOne({ _id: surveyId }, { $set: Object.fromEntries(names) });
    await followSurvey(surveyId);
  });

whenCoachMoves(async (coach) => {
  for (const { _id } of await surveys.find({ coach, enableAutoSend: true })) await followSurvey(_id);
});

async function followSurvey(surveyId: string): Promise<void> {
  for (const { schedule } of deliveries) await schedule.follow(surveyId);
}

async function createJob(surveyId: string, { time, job, schedule }: Delivery): Promise<void> {
  const survey = await surveys.get(surveyId);
  if (!survey?.[time]) {
    if (survey && job === coachUpdate.job) log.info(`no coach update time for survey ${toText({ surveyId })}`);
    return;
  }
  const next = await schedule.next(surveyId);
  if (next) {
    const which = job === delivery.job ? 'job' : 'reminder job';
    return log.info(`i have a ${which} and its going to run ${next.toISOString()}`);
  }
  await surveys.updateOne({ _id: surveyId }, { $set: { [job]: newId() } });
  await schedule.follow(surveyId);
}
