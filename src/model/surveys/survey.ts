import type { FindOptions, Selector } from '../../platform/store/documents';
import { accessFor, isAssistant } from '../roster/access';
import type { UserDoc } from '../roster/roster';
import { ZoneTimes } from '../roster/time-utils';
import type { ResponseDoc, SurveyDoc, SurveyInstanceDoc } from './surveys';

/** What server and client both know of surveys: whose they are, and which of a player's are open, done or missed. */

export const oldestFirst = { sort: { created: 1 } } as const;
export const newestFirst = { sort: { created: -1 } } as const;

/** Whose surveys a coach works with on a team: its own, or, for an assistant with access, the head coach's. */
export function surveyOwner(coachId: string, coach: UserDoc | undefined, teamId?: string): string | undefined {
  if (!isAssistant(coach)) return coachId;
  const access = accessFor(coach, teamId);
  return access?.playerAccess ? access.adminCoachId : undefined;
}

type Instances = [Selector<SurveyInstanceDoc>, FindOptions<SurveyInstanceDoc>];

const yesterday = () => ZoneTimes.addDays(new Date(), -1);

export const openInstances = (playerId: string): Instances => [
  { playerId, complete: false, created: { $gt: yesterday() } },
  newestFirst,
];

export const completeOrExpiredInstances = (playerId: string): Instances => [
  { playerId, $or: [{ complete: true }, { created: { $lte: yesterday() } }] },
  newestFirst,
];

export const completeInstances = (playerId: string): Instances => [{ playerId, complete: true }, newestFirst];

/** The page on which a player answers the survey. */
export const surveyPath = (surveyId: string, instanceId: string): string =>
  `/player/take-survey/${surveyId}/${instanceId}`;

/** The items in the order of the ids; an id without one is left out. */
export function inOrder<T extends { _id: string }>(ids: readonly string[], items: readonly T[]): T[] {
  const byId = new Map(items.map((item) => [item._id, item]));
  return ids.flatMap((id) => byId.get(id) ?? []);
}

export const byQuestion = (answers: readonly ResponseDoc[]): Record<string, ResponseDoc> =>
  Object.fromEntries(answers.map((answer) => [answer.questionId, answer]));

/** The mean of the scores in per cent, without those that are 0, or `false` when nothing is left. */
export function meanScore(
  instances: readonly Pick<SurveyInstanceDoc, 'score'>[],
  among = instances.filter(({ score }) => score).length,
): number | false {
  const sum = instances.reduce((total, { score }) => total + 100 * (score || 0), 0);
  return sum !== 0 && Math.round(sum / among);
}

/** The older operations take a survey's settings by position. */
const basics = [
  'title',
  'surveyDeliveryTime',
  'surveyReminderTime',
  'surveySecondReminderTime',
  'enableAutoSend',
  'smsGreeting',
  'surveyCoachUpdateTime',
  'localTimeZone',
] as const;

const all = [
  'title',
  'questions',
  'surveyDeliveryTime',
  'surveyReminderTime',
  'surveySecondReminderTime',
  'enableAutoSend',
  'smsGreeting',
  'surveyCoachUpdateTime',
  'localTimeZone',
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
