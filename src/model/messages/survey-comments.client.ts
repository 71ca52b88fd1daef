import { remote } from '../../platform/server.client';
import type { surveyCommentsMethods } from './survey-comments.server';

/** What players wrote to the coach with their surveys. */
export const SurveyComments = remote<typeof surveyCommentsMethods>();
