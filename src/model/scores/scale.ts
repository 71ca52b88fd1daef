import { rounded } from '../../platform/statistics';
import type { QuestionDoc, SurveyDoc } from '../surveys/surveys';

/**
 * How the scores of several surveys count together. The two that a team starts with share a scale. Any other has weights of
 * its coach's choice: its answers count as the share of its own highest score, and so move nothing before they are given.
 */
export interface Scale {
  /** The highest average scores. */
  maximum: Scores;
  /** The surveys that score. */
  surveys: ScaledSurvey[];
}

export type Scores = Record<'total' | 'body' | 'mind', number>;

interface ScaledSurvey {
  surveyId: string;
  /** What its scores are taken by, in all, in body and in mind. `null` where it asks for nothing. */
  times: (number | null)[];
  /** What they reach at most then. `null` where they count as they are. */
  most: (number | null)[];
}

/** For a team whose surveys give none. */
const usualMaximum: Scores = { total: 5, body: 2.75, mind: 2.25 };

export function scaleOf(surveys: readonly SurveyDoc[], questions: readonly QuestionDoc[]): Scale {
  const weighing = weighingSurveys(surveys, questions);
  const highest = highestScores(
    weighing.filter(({ surveyType }) => surveyType),
    questions,
  );
  const maximum = {
    total: highest.total || usualMaximum.total,
    body: highest.body || usualMaximum.body,
    mind: highest.mind || usualMaximum.mind,
  };
  return {
    maximum,
    surveys: weighing.map((survey) => ({ surveyId: survey._id, ...scaled(survey, questions, maximum) })),
  };
}

function scaled(survey: SurveyDoc, questions: readonly QuestionDoc[], maximum: Scores) {
  if (survey.surveyType) return { times: [1, 1, 1], most: [null, null, null] };
  const own = highestScores([survey], questions);
  const parts = (['total', 'body', 'mind'] as const).map((part) => ({ own: own[part], maximum: maximum[part] }));
  return {
    times: parts.map((part) => (part.own ? part.maximum / part.own : null)),
    most: parts.map((part) => part.maximum),
  };
}

/** The highest average scores that the surveys allow. A question that two of them ask counts once. */
export function highestScores(surveys: readonly SurveyDoc[], questions: readonly QuestionDoc[]): Scores {
  const asked = questions.filter(({ _id }) => surveys.some((survey) => survey.questions.includes(_id)));
  const highest = (of: readonly QuestionDoc[]) =>
    rounded(
      of.reduce((total, { weight }) => total + (5 * (Number(weight) || 0)) / surveys.length, 0),
      9,
    );
  return { total: highest(asked), body: highest(ofGroup(asked, 'body')), mind: highest(ofGroup(asked, 'mind')) };
}

export const ofGroup = (questions: readonly QuestionDoc[], group: string): QuestionDoc[] =>
  questions.filter(({ questionGroup }) => questionGroup === group);

/** One that weighs no question, such as a new one without any yet, gives 0 whatever is answered. */
function weighingSurveys(surveys: readonly SurveyDoc[], questions: readonly QuestionDoc[]): readonly SurveyDoc[] {
  const weighed = new Set(questions.filter(({ weight }) => Number(weight) > 0).map(({ _id }) => _id));
  const weighing = surveys.filter((survey) => survey.questions.some((id) => weighed.has(id)));
  return weighing.length > 0 ? weighing : surveys;
}

/** The share of the highest average. Surveys that weigh body and mind differently could bring it over that. */
export const shareOf = (average: number, maximum: number): number => Math.min(1, average / maximum);
