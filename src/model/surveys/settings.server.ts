import { z } from 'zod';
import { date, flag, optional, text } from '../../platform/ddp/arguments.server';

/** The settings that a coach gives a survey, as they come from clients. */

const instant = optional(date);
const clockTime = optional(z.string().regex(/^([01]\d|2[0-3]):[0-5]\d$/));

/** When a survey goes out. */
export const deliverySettings = {
  surveyDeliveryTime: instant,
  surveyReminderTime: instant,
  surveySecondReminderTime: instant,
  enableAutoSend: optional(flag),
  localTimeZone: optional(text),
  localSurveyDeliveryTime: clockTime,
  localSurveyReminderTime: clockTime,
  localSurveySecondReminderTime: clockTime,
};

export const allSettings = {
  ...deliverySettings,
  smsGreeting: optional(text),
  surveyCoachUpdateTime: instant,
  localSurveyCoachUpdateTime: clockTime,
  enableSMS: optional(flag),
};
