import { documents } from '../../platform/server.client';
import type { QuestionDoc, QuestionTypeDoc, ResponseDoc, SurveyDoc, SurveyInstanceDoc } from './surveys';

/** What the server has sent of surveys and answers. A coach writes surveys and questions here, too. */

export const surveys = () => documents<SurveyDoc>('surveys');
export const questions = () => documents<QuestionDoc>('questions');
export const questionTypes = () => documents<QuestionTypeDoc>('questionTypes');
export const surveyInstances = () => documents<SurveyInstanceDoc>('surveyinstance');
export const responses = () => documents<ResponseDoc>('respones');
