/*
 * Holds the texts and options by which one settings screen serves every kind of report. The screen
 * reads an entry to decide which days can be picked, which fields appear and what its buttons say.
 * An option that is left out counts as off.
 */
import type { ReportKind } from '../../../model/report-delivery/send-times';
import { type DateRangeRecord, daysAgo } from './report-dates';

/** What the settings of one kind of report say, and what can be chosen there. */
export interface Delivery {
  /**
   * It also picks the sender, the name of the switch in the stored settings, and whether a weekday
   * is asked for.
   */
  typeOfReport: ReportKind;
  /** Which days "send now" is about. Without it there is nothing to choose. */
  dates?: { start: () => DateRangeRecord; isDateRange?: true; isOneWeek?: true };
  sendNow: string;
  guide: string;
  toggle: string;
  /** The sensors' reports can have several forms. */
  hasForm?: true;
  /** The report can also be ordered for one moment. */
  hasOneOffSends?: true;
}

/**
 * A function, so that yesterday is worked out when the screen asks for it and not when the module
 * loads. Without isDateRange the calendar shows one field and sets both days to the same value.
 */
const oneDay = { start: () => ({ startDate: daysAgo(1), endDate: daysAgo(1) }) };

/**
 * The check against Record makes a kind without an entry a compile error. The literal types stay,
 * so code can read deliveries.daily.dates without asking whether it is there.
 */
export const deliveries = {
  daily: {
    typeOfReport: 'daily',
    dates: oneDay,
    sendNow: 'EMAIL DAILY REPORT NOW',
    guide: 'Get the daily report sent to your inbox, just provide a date and time below',
    toggle: 'Automatically Email Daily Reports',
    hasOneOffSends: true,
  },
  weekly: {
    typeOfReport: 'weekly',
    dates: {
      // The two days are 7 apart, the distance that the calendar keeps when either is changed. On
      // March 7 this is February 28 to March 7 in a year without a leap day.
      start: () => ({ startDate: daysAgo(7), endDate: daysAgo(0) }),
      isDateRange: true,
      isOneWeek: true,
    },
    sendNow: 'EMAIL WEEKLY REPORT NOW',
    guide: 'Get the weekly report sent to your inbox, just provide a date and time below',
    toggle: 'Enable Weekly Report Sending',
  },
  CSVWeeklyDump: {
    typeOfReport: 'CSVWeeklyDump',
    dates: { start: () => ({ startDate: daysAgo(7), endDate: daysAgo(1) }), isDateRange: true },
    sendNow: 'EMAIL DATA EXPORT NOW',
    guide: 'Get weekly CSV data sent to your inbox, just provide a date and time below',
    toggle: 'Automatically Email CSV Data Dump',
  },
  surveyCompliance: {
    typeOfReport: 'surveyCompliance',
    sendNow: 'EMAIL COMPLIANCE REPORT NOW',
    guide: 'Get the daily survey compliance report sent to your inbox, just provide a time below',
    toggle: 'Enable Survey Compliance Report Sending',
  },
  biometric: {
    typeOfReport: 'biometric',
    dates: oneDay,
    sendNow: 'EMAIL BIOMETRIC REPORT NOW',
    guide: 'Get the daily biometric report sent to your inbox, just provide a date and time below',
    toggle: 'Enable Biometric Report Sending',
    hasForm: true,
  },
  biometricWeekly: {
    typeOfReport: 'biometricWeekly',
    dates: oneDay,
    sendNow: 'EMAIL BIOMETRIC REPORT NOW',
    guide: 'Get the weekly biometric report sent to your inbox on the day and at the time that you choose below',
    toggle: 'Enable Biometric Report Sending',
    hasForm: true,
  },
} as const satisfies Readonly<Record<ReportKind, Delivery>>;
