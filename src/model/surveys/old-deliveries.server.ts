import { log } from '../../platform/log.server';
import { once } from '../../platform/store/once.server';
import { daysAgo, hoursAfter } from '../../platform/time/spans';
import { addDays, dayOf, instantOf } from '../../platform/time/zones';
import { hoursOfSurvey, nameOfDelivery } from './delivery-run.server';
import { surveyInstances, surveys } from './records.server';
import { surveyZone } from './survey-zones.server';
import type { SurveyDoc } from './surveys';

/**
 * Earlier versions didn't note with which daily delivery a survey came. Those of the last day get it, so that their players are
 * still reminded, and nobody gets a second survey from a delivery that the end of the process cut off.
 */
export const noteDeliveries = (): Promise<void> =>
  once('surveys know their daily delivery', async () => {
    for (const survey of await surveys.find({ enableAutoSend: true })) {
      const zone = await surveyZone(survey);
      for (const due of lastTimes(survey, zone)) {
        const created = { $gte: due, $lt: hoursAfter(due, hoursOfSurvey), $gt: daysAgo(1) };
        await surveyInstances.updateMany(
          { surveyId: survey._id, created, delivery: null },
          { $set: { delivery: nameOfDelivery(due, zone) } },
        );
      }
    }
  });

/** When it was due yesterday and is today. What is stored in place of a time has never delivered anything. */
function lastTimes({ _id, localSurveyDeliveryTime: time }: SurveyDoc, zone: string): Date[] {
  if (!time) return [];
  const today = dayOf(new Date(), zone);
  try {
    return [addDays(today, -1), today].map((day) => instantOf(day, time, zone));
  } catch (error) {
    log.error(`The survey ${_id} has no delivery`, error);
    return [];
  }
}
