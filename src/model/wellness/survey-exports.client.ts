import { remote } from '../../platform/server.client';
import type { surveyExportMethods } from './survey-exports.server';

/** The team's answers as tables for spreadsheets. */
export const SurveyExports = remote<typeof surveyExportMethods>();
