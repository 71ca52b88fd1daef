/*
 * Puts the mailing time of a report into a sentence for the coach.
 */
import { isClockTime, type ReportSendTime, weeklyKinds } from '../../../model/report-delivery/send-times';
import { saidTime } from '../../../platform/time/said-time';
import { todayAt } from '../../../ui/kit/clock-time';
import { weekdays } from '../../../ui/kit/weekdays';

/** Such as "Every Monday at 6:00 pm to ann@club.example". Without a time nothing comes. */
export function whenItComes(
  {
    typeOfReport,
    dayOfWeek = 1,
    localTimeOfDay,
  }: Pick<ReportSendTime, 'typeOfReport' | 'dayOfWeek' | 'localTimeOfDay'>,
  address?: string,
): string {
  // This comes first, so that a missing time never reaches `todayAt`.
  if (!isClockTime(localTimeOfDay)) return 'No time chosen';
  const day = weeklyKinds.includes(typeOfReport) ? weekdays[dayOfWeek] : 'day';
  // Today only lends the clock time a date to be formatted with; the words don't show it.
  const time = saidTime(todayAt(localTimeOfDay), 'h:mm a');
  return `Every ${day} at ${time}${address ? ` to ${address}` : ''}`;
}
