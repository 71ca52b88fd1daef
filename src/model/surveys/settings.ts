import type { UserDoc } from '../people/roster';
import { surveyOwner } from './survey';
import type { SurveyDoc } from './surveys';

/** The settings of a survey by position, which is how the older operations take them. */

const shared = [
  'surveyDeliveryTime',
  'surveyReminderTime',
  'surveySecondReminderTime',
  'enableAutoSend',
  'smsGreeting',
  'surveyCoachUpdateTime',
  'localTimeZone',
] as const;

const basics = ['title', ...shared] as const;

const all = [
  'title',
  'questions',
  ...shared,
  'localSurveyDeliveryTime',
  'localSurveyReminderTime',
  'localSurveySecondReminderTime',
  'localSurveyCoachUpdateTime',
  'enableSMS',
  'teamId',
] as const;

type ValuesOf<F extends readonly (keyof SurveyDoc)[]> = { -readonly [I in keyof F]: SurveyDoc[F[I]] };
export type SurveyBasics = ValuesOf<typeof basics>;
export type NewSurvey = ValuesOf<typeof all>;

const named = (fields: readonly string[], values: readonly unknown[]) =>
  Object.fromEntries(fields.map((field, index) => [field, values[index]]));

export const surveyBasics = (values: SurveyBasics): Partial<SurveyDoc> => named(basics, values);

/** What an assistant makes belongs to the head coach; without access to the team it makes nothing. */
export function newSurvey(user: UserDoc, values: NewSurvey): Omit<SurveyDoc, '_id'> | undefined {
  const [title, questions] = values;
  const settings: Partial<SurveyDoc> = named(all, values);
  const coach = surveyOwner(user._id, user, settings.teamId);
  return coach ? { ...settings, title, questions, coach, created: new Date(), createdBy: user._id } : undefined;
}
