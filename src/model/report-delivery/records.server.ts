/*
 * Declares the collection of report send times, indexed on `coachId` and `teamId`.
 */
import { collection } from '../../platform/store/collection.server';
import type { ReportSendTimesDoc } from './send-times';

export const reportSendTimes = collection<ReportSendTimesDoc>('reportsendtimes', { index: ['coachId', 'teamId'] });
