/*
 * Ties each stored collection to its document type and names the fields by which it is indexed,
 * alone or together.
 */
import { collection } from '../../platform/store/collection.server';
import type { QuestionDoc, QuestionTypeDoc, ResponseDoc, SurveyDoc, SurveyInstanceDoc } from './surveys';

export const surveys = collection<SurveyDoc>('surveys', { index: ['coach', 'teamId'], lists: ['questions'] });
export const questions = collection<QuestionDoc>('questions');
export const questionTypes = collection<QuestionTypeDoc>('questionTypes');
export const surveyInstances = collection<SurveyInstanceDoc>('surveyinstance', {
  index: ['playerId', 'surveyId', 'created', 'completedOn'],
  together: [
    ['surveyId', 'created'],
    ['playerId', 'created'],
  ],
});
/**
 * The client's records use the same spelling, `respones`. Changed on one side only, the two would
 * no longer mean the same collection.
 */
export const responses = collection<ResponseDoc>('respones', {
  index: ['surveyInstanceId', 'playerId', 'questionId', 'instanceCreated', 'surveyId', 'created'],
  together: [
    ['surveyId', 'created'],
    ['surveyId', 'questionId'],
  ],
});
