import { isClockTime, type ReportSendTime, weeklyKinds } from '../../../model/report-delivery/send-times';
import { saidTime } from '../../../platform/time/said-time';
import { todayAt } from '../../../ui/kit/clock-time';
import { weekdays } from '../../../ui/kit/weekdays';

/** Such as "Every Monday at 6:00 pm". */
export function whenItComes({
  typeOfReport,
  dayOfWeek = 1,
  localTimeOfDay,
}: Pick<ReportSendTime, 'typeOfReport' | 'dayOfWeek' | 'localTimeOfDay'>): string {
  const day = weeklyKinds.includes(typeOfReport) ? weekdays[dayOfWeek] : 'day';
  const time = isClockTime(localTimeOfDay) ? `at ${saidTime(todayAt(localTimeOfDay), 'h:mm a')}` : '(no time)';
  return `Every ${day} ${time}`;
}
