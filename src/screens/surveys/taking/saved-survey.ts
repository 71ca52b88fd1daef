import { LocalStorageUtils } from '../../../frame/local-storage';
import type { QuestionDoc, QuestionTypeDoc, SurveyDoc, SurveyInstanceDoc } from '../../../model/surveys/surveys';

/** A question as it is shown: with its scale, and what the player has chosen. */
export interface SurveyCard extends QuestionDoc {
  answers: QuestionTypeDoc['answers'];
  selectedAnswerValue?: number;
  required?: boolean;
}

/** All of one player's work on a survey: what is kept on the device, and resumed there. */
export interface SurveySaveStateRecord {
  questions: readonly SurveyCard[];
  survey: SurveyDoc;
  surveyInstance: SurveyInstanceDoc;
  complete: boolean;
  startedOn: Date | string;
  /** The chosen activities, by their place in the list. */
  todaysActivitiesSelection: Readonly<Record<string, string>>;
  comments: string;
  expandComments: boolean;
}

/** One for the whole device: the survey that was touched last. */
const key = LocalStorageUtils.encode(LocalStorageUtils.toBase64('player-survey-container-save-state'));

export function savedSurvey(surveyInstanceId: string): SurveySaveStateRecord | undefined {
  try {
    const kept = LocalStorageUtils.decode(LocalStorageUtils.getItem(key)) as SurveySaveStateRecord | '';
    const isOurs = kept && kept.surveyInstance?._id === surveyInstanceId && kept.questions?.length > 0;
    return isOurs ? { ...kept, questions: shuffled(kept.questions) } : undefined;
  } catch {
    LocalStorageUtils.removeItem(key);
    return undefined;
  }
}

export const keepSurvey = (state: SurveySaveStateRecord): void =>
  LocalStorageUtils.setItem(key, LocalStorageUtils.encode(state));

export const forgetSurvey = (): void => LocalStorageUtils.removeItem(key);

/** Each order is as likely as any other, so that the last question isn't always the tired one. */
export function shuffled<T>(list: readonly T[]): T[] {
  const mixed = [...list];
  for (let last = mixed.length - 1; last > 0; last--) {
    const other = Math.floor(Math.random() * (last + 1));
    [mixed[last], mixed[other]] = [mixed[other] as T, mixed[last] as T];
  }
  return mixed;
}
