import type { Selector } from '../../platform/store/documents';
import { teams, users } from '../people/records.server';
import { questions, surveys } from './records.server';
import { oldestFirst, surveyOwner } from './survey';
import type { QuestionDoc, SurveyDoc } from './surveys';

interface CoachAndTeam {
  /** Without it, the team's head coach. */
  coachId?: string | null | undefined;
  teamId?: string | null | undefined;
}

/**
 * The surveys of a coach's team, oldest first; an assistant has those of its head coach. Without a team, the surveys
 * that belong to none.
 */
export async function surveysOf(of: CoachAndTeam): Promise<SurveyDoc[]> {
  const selector = await whichSurveys(of);
  return selector ? surveys.find(selector, oldestFirst) : [];
}

/** The same as a question, or `undefined` for an assistant without access to the team. */
export async function whichSurveys({ coachId, teamId }: CoachAndTeam): Promise<Selector<SurveyDoc> | undefined> {
  const coach = coachId
    ? surveyOwner(coachId, await users.get(coachId), teamId ?? undefined)
    : await headCoachOfTeam(coachId, teamId);
  return coach ? { coach, teamId: teamId ?? null } : undefined;
}

async function headCoachOfTeam(coachId: unknown, teamId: string | null | undefined): Promise<string> {
  const team = teamId ? await teams.get(teamId) : undefined;
  if (team) return team.coachId;
  const sentence = teamId ? 'There is no teamDoc or teamId.' : 'There is no userId.';
  const called = `Called from survey.getSureysForUser. params: userId:${coachId}, teamId: ${teamId}`;
  throw new Error(['', sentence, called, ''].join(`\n${' '.repeat(12)}`));
}

/** The questions that the surveys ask, each once, in stored order. */
export const questionsOf = (asking: readonly SurveyDoc[]): Promise<QuestionDoc[]> =>
  questions.find({ _id: { $in: [...new Set(asking.flatMap((survey) => survey.questions))] } });
