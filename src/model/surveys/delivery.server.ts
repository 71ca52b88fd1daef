import { newId } from '../../platform/ids';
import { inTurn } from '../../platform/jobs/in-turn.server';
import { nextRun, startRecurring, stopRecurring } from '../../platform/jobs/recurring.server';
import { log } from '../../platform/log.server';
import { settings } from '../../platform/settings.server';
import { watch } from '../../platform/store/changes.server';
import type { Doc } from '../../platform/store/documents';
import { toText } from '../../platform/values';
import { sendCoachUpdate, sendPlayerSurveyInstance } from './delivery-run.server';
import { instantToday } from './delivery-times';
import { surveys } from './records.server';
import { surveyZone } from './survey-zones.server';
import type { SurveyDoc } from './surveys';

type FieldsNamed<S extends string> = Extract<keyof SurveyDoc, S>;

/** One of the times of a day at which something happens to a survey. */
interface Delivery {
  time: FieldsNamed<`localSurvey${string}Time`>;
  /** Where the survey keeps the name of the job. */
  job: FieldsNamed<`${string}DeliveryJob`>;
  run: (surveyId: string) => Promise<void>;
  done: (surveyId: string) => string;
}

const delivery: Delivery = {
  time: 'localSurveyDeliveryTime',
  job: 'initialDeliveryJob',
  run: sendPlayerSurveyInstance,
  done: (surveyId) => `sent survey ${surveyId} to players`,
};
const reminder: Delivery = {
  time: 'localSurveyReminderTime',
  job: 'reminderDeliveryJob',
  run: sendPlayerSurveyInstance,
  done: (surveyId) => `sent first reminder for survey ${surveyId} to players`,
};
const secondReminder: Delivery = {
  time: 'localSurveySecondReminderTime',
  job: 'secondReminderDeliveryJob',
  run: sendPlayerSurveyInstance,
  done: (surveyId) => `sent second reminder for survey ${surveyId} to players`,
};
const coachUpdate: Delivery = {
  time: 'localSurveyCoachUpdateTime',
  job: 'coachUpdateDeliveryJob',
  run: sendCoachUpdate,
  done: (surveyId) => `sent coach report for survey ${surveyId}`,
};
const deliveries = [delivery, reminder, secondReminder, coachUpdate];

/**
 * When surveys go out: every day at the times that the coach has set, as the clocks of the survey's zone show them. The
 * jobs last as long as the process, and each as long as its survey names it.
 */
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
  },

  /** Recurring jobs end with the process: the start of the server calls this. */
  async initializeScheduledSends(): Promise<void> {
    if (!settings().sendExternalEmail) {
      return log.info('[initializeScheduledSends] prevent sending on a non-production box');
    }
    log.info('starting up scheduled jobs');
    for (const { _id } of await surveys.find({ enableAutoSend: true }, { fields: { _id: 1 } })) {
      await SurveyDelivery.createJobsForSurvey(_id).catch((error) =>
        log.error(`The survey ${_id} can't be delivered`, error),
      );
    }
  },
};

export const { initializeScheduledSends } = SurveyDelivery;

/** Brings the jobs in line with the survey's settings: every write of a survey calls this afterwards. */
export const resetJobsAfterUpdate = (surveyId: string): Promise<void> =>
  inTurn(`jobs of ${surveyId}`, async () => {
    await SurveyDelivery.clearSurveyDelivery(surveyId);
    await SurveyDelivery.createJobsForSurvey(surveyId);
  });

async function createJob(surveyId: string, { time, job, run, done }: Delivery): Promise<void> {
  const survey = await surveys.get(surveyId);
  const at = survey?.[time];
  if (!survey || !at) {
    if (survey && job === coachUpdate.job) log.info(`no coach update time for survey ${toText({ surveyId })}`);
    return;
  }
  const next = nextRun(scheduled(surveyId, survey[job]));
  if (next) {
    const which = job === delivery.job ? 'job' : 'reminder job';
    return log.info(`i have a ${which} and its going to run ${next.toISOString()}`);
  }
  const name = newId();
  const timezone = await surveyZone(survey);
  if ((await surveys.updateOne({ _id: surveyId }, { $set: { [job]: name } })) === 0) return;
  startRecurring(scheduled(surveyId, name), { at, timezone }, async () => {
    await run(surveyId);
    log.info(done(surveyId));
  });
}

/** The scheduler's name of a job. The survey is part of it, as no survey may end the jobs of another by naming them. */
export const scheduled = (surveyId: string, name: string | null | undefined): string => `${name} of survey ${surveyId}`;

/** A job ends when its survey names another one, or none, or is removed. */
watch({
  collection: surveys.name,
  changed: ({ id, before, after }) => {
    for (const { job } of deliveries) {
      const name = nameIn(before, job);
      if (name && name !== nameIn(after, job)) stopRecurring(scheduled(id, name));
    }
  },
});

const nameIn = (survey: Doc | undefined, job: Delivery['job']): string | null | undefined =>
  (survey as SurveyDoc | undefined)?.[job];
