import { textOfDay } from '../../platform/time/calendar';
import type { Day } from '../../platform/time/zones';
import type { ReportTextRecord } from '../reports/biometric-report';

/** What the mails say that bring wellness reports and tables of answers: the subject's title, and what is attached. */
const letters = {
  daily: ['Daily Wellness Team Report', 'daily wellness report'],
  weekly: ['Weekly Team Report', 'weekly report'],
  CSVWeeklyDump: ['Weekly CSV Data Dump', 'CSV Weekly Data Dump'],
  surveyCompliance: ['Survey Compliance Report', 'Survey Compliance Report'],
} as const;

export interface Letter {
  teamName: string;
  lastName: string;
  /** The day that the report is about, or the first and the last one. */
  days: readonly Day[];
  /** Spaces before a line, and in an empty one. */
  indent?: readonly [line: number, blank: number] | undefined;
}

export function letterFor(
  kind: keyof typeof letters,
  { teamName, lastName, days, indent: [line, blank] = [8, 4] }: Letter,
): ReportTextRecord {
  const [title, attached] = letters[kind];
  const dates = days.map((day) => textOfDay(day).slice(0, 5)).join(' - ');
  const lines = [
    `Coach ${lastName},`,
    '',
    `Attached is a copy of your ${attached} for ${teamName}`,
    '',
    'Regards,',
    'The Brovik Team',
  ];
  return {
    subject: `${teamName} - ${title} (${dates})`,
    text: lines.map((text) => `\n${' '.repeat(text ? line : blank)}${text}`).join(''),
  };
}
