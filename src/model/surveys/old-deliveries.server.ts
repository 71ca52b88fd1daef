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
      await noteDelivery(survey).catch((error) => log.error(`The survey ${survey._id} has no delivery`, error));
    }
  });

async function noteDelivery(survey: SurveyDoc): Promise<void> {
  const { _id: surveyId, localSurveyDeliveryTime: time } = survey;
  if (!time) return;
  const zone = await surveyZone(survey);
  const today = dayOf(new Date(), zone);
  for (const due of [addDays(today, -1), today].map((day) => instantOf(day, time, zone))) {
    const created = { $gte: due, $lt: hoursAfter(due, hoursOfSurvey), $gt: daysAgo(1) };
    await surveyInstances.updateMany(
      { surveyId, created, delivery: null },
      { $set: { delivery: nameOfDelivery(due, zone) } },
    );
  }
}
