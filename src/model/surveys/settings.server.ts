import { clockTime, date, flag, optional, shortText, text } from '../../platform/ddp/arguments.server';
import type { SurveyDoc } from './surveys';

/** The settings that a coach gives a survey, as they come from clients. */

const instant = optional(date);
const localTime = optional(clockTime);

/** When a survey goes out. */
export const deliverySettings = {
  surveyDeliveryTime: instant,
  surveyReminderTime: instant,
  surveySecondReminderTime: instant,
  enableAutoSend: optional(flag),
  localTimeZone: optional(shortText),
  localSurveyDeliveryTime: localTime,
  localSurveyReminderTime: localTime,
  localSurveySecondReminderTime: localTime,
};

export const allSettings = {
  ...deliverySettings,
  smsGreeting: optional(text),
  surveyCoachUpdateTime: instant,
  localSurveyCoachUpdateTime: localTime,
  enableSMS: optional(flag),
};

/** Each of these settings as given, or emptied. */
export const allOf = (
  fields: Partial<Record<keyof SurveyDoc, unknown>>,
  given: Partial<SurveyDoc>,
): Partial<SurveyDoc> =>
  Object.fromEntries(Object.keys(fields).map((field) => [field, given[field as keyof SurveyDoc] ?? null]));
