import { inTurn } from '../../platform/in-turn';
import { maySeeTeam } from '../people/access';
import { callingUser, phoneOrCoach, signedIn } from '../people/access.server';
import { teams } from '../people/records.server';
import { questions, surveyInstances, surveys } from './records.server';
import type { SurveyDoc } from './surveys';

/** Who may change surveys and questions: the coaches of the survey's team. */

export async function coachOfSurvey({ surveyId }: { surveyId: string }): Promise<boolean> {
  const survey = await surveys.get(surveyId);
  return survey !== undefined && (await openToCaller([survey])).length > 0;
}

/**
 * Whether the caller may read and answer the instance: whoever has its link, but no assistant who isn't to see the player.
 * Judged in turn, answers stay ahead of the submission that follows them.
 */
export const answererOrCoach = (instanceId: string): boolean | Promise<boolean> =>
  !signedIn() ||
  inTurn(`access to ${instanceId}`, async () => {
    const instance = await surveyInstances.get(instanceId);
    return !instance || phoneOrCoach(instance);
  });

/** Those of the surveys whose team the caller coaches. One without a team is its owner's. */
export async function openToCaller(found: readonly SurveyDoc[]): Promise<SurveyDoc[]> {
  const user = await callingUser();
  if (!user) return [];
  const known = await teams.find({ _id: { $in: found.flatMap(({ teamId }) => teamId ?? []) } });
  const open = new Set(known.filter((team) => maySeeTeam(user, team)).map(({ _id }) => _id));
  return found.filter(({ coach, teamId }) => (teamId ? open.has(teamId) : coach === user._id));
}

/**
 * Those of the questions that the caller may change: they belong to a survey of its teams, or to none and the caller made
 * them. A survey that is being written is no proof: `but` leaves it out.
 */
export async function ownQuestions(questionIds: readonly string[], but = ''): Promise<string[]> {
  const user = await callingUser();
  if (!user) return [];
  const wanted = { $in: questionIds };
  const [listing, made] = await Promise.all([
    surveys.find({ questions: wanted, _id: { $ne: but } }),
    questions.find({ _id: wanted, createdBy: user._id }, { fields: { _id: 1 } }),
  ]);
  const listed = idsOf(listing);
  const open = idsOf(await openToCaller(listing));
  const own = new Set(made.map(({ _id }) => _id));
  return questionIds.filter((id) => open.has(id) || (own.has(id) && !listed.has(id)));
}

const idsOf = (found: readonly SurveyDoc[]): Set<string> => new Set(found.flatMap((survey) => survey.questions));

export const mayChangeQuestion = async (questionId: string): Promise<boolean> =>
  (await ownQuestions([questionId])).length > 0;

/** Whether a survey of the caller's may ask these questions: its own ones, and ids that no question has yet. */
export async function mayList(questionIds: readonly string[], but?: string): Promise<boolean> {
  const own = new Set(await ownQuestions(questionIds, but));
  const foreign = questionIds.filter((id) => !own.has(id));
  return foreign.length === 0 || (await questions.count({ _id: { $in: foreign } })) === 0;
}
