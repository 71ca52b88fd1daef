import { questionTypes } from './records.client';

/** The scales on which players answer. */
export const QuestionTypes = {
  getQuestionTypes: () => questionTypes().find(),
};
