import { remote } from '../../platform/server.client';
import type { surveySendMethods } from './survey-sends.server';

/** A coach's one-off sends of a survey. */
export const { getManuallyScheduledJobs, scheduleManualSurveySend, deleteManuallyScheduledSurvey } =
  remote<typeof surveySendMethods>();
