import type { FindOptions, Selector } from '../../platform/store/documents';
import { saidTime } from '../../platform/time/said-time';
import { accessFor, isAssistant } from '../people/access';
import type { UserDoc } from '../people/roster';
import type { ResponseDoc, SurveyDoc, SurveyInstanceDoc } from './surveys';

/** What server and client both know of surveys: whose they are, and which of a player's are open, done or missed. */

export const oldestFirst = { sort: { created: 1 } } as const;
export const newestFirst = { sort: { created: -1 } } as const;

/** How the outbox calls a submitted survey that the server doesn't have yet. */
export const submission = 'survey-submission';

/** Whose surveys a coach works with on a team: its own, or, for an assistant with access, the head coach's. */
export function surveyOwner(coachId: string, coach: UserDoc | undefined, teamId?: string): string | undefined {
  if (!isAssistant(coach)) return coachId;
  const access = accessFor(coach, teamId);
  return access?.playerAccess ? access.adminCoachId : undefined;
}

type Instances = [Selector<SurveyInstanceDoc>, FindOptions<SurveyInstanceDoc>];

/** The same time of day, by this side's clock. */
function yesterday(): Date {
  const time = new Date();
  time.setDate(time.getDate() - 1);
  return time;
}

export const openInstances = (playerId: string): Instances => [
  { playerId, complete: false, created: { $gt: yesterday() } },
  newestFirst,
];

export const completeOrExpiredInstances = (playerId: string): Instances => [
  { playerId, $or: [{ complete: true }, { created: { $lte: yesterday() } }] },
  newestFirst,
];

export const completeInstances = (playerId: string): Instances => [{ playerId, complete: true }, newestFirst];

/** What a coach reads of the texts that a limit has held back, if there are any. */
export function unsentTextsOf({ unsentTexts }: Pick<SurveyDoc, 'unsentTexts'>, zone?: string): string | undefined {
  if (!unsentTexts) return undefined;
  const { count, at } = unsentTexts;
  const [who, their] = count === 1 ? ['1 player', 'this phone has'] : [`${count} players`, 'these phones have'];
  const when = saidTime(at, 'ddd MMM Do @ h:mm a', zone);
  return `${who} got no text on ${when}: ${their} never signed in here, and only a few texts go to such phones. Players who sign in once get all of them.`;
}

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

/** Whether it is a bad answer, of which the coach is warned. */
export const isLow = ({ answer }: Pick<ResponseDoc, 'answer'>): boolean => answer <= highestLow;
export const highestLow = 2;
