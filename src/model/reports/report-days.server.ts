import { z } from 'zod';
import { date } from '../../platform/ddp/arguments.server';
import { Failure } from '../../platform/failure';
import { type Day, dayOf } from '../../platform/time/zones';
import { getTimezoneForCoach } from '../people/zones.server';

/** Which day a report is about. A coach's day is the one that the coach's own calendar shows. */

/** An instant, or a day as the addresses of printed pages have it: "2026-03-09". */
export const dayOrInstant = z.union([date, z.iso.date()]);
export type DayOrInstant = z.infer<typeof dayOrInstant>;

export const dayMeant = (reportDate: DayOrInstant, zone: string): Day =>
  typeof reportDate === 'string' ? reportDate : dayOf(reportDate, zone);

export async function zoneForReport(coachId: string, operation: string): Promise<string> {
  const zone = await getTimezoneForCoach(coachId);
  if (!zone) throw new Failure('no-timezone', `${operation}: No timezone for userId: ${coachId}`);
  return zone;
}
