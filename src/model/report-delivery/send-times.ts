import type { Doc } from '../../platform/store/documents';

/** The kinds of report that a coach can have mailed. */
export const reportKinds = [
  'daily',
  'weekly',
  'biometric',
  'CSVWeeklyDump',
  'surveyCompliance',
  'biometricWeekly',
] as const;
export type ReportKind = (typeof reportKinds)[number];

/** The switch of each kind, in a record's field of that name. */
export const switchOf = {
  daily: 'enableDailyReportSending',
  weekly: 'enableWeeklyReportSending',
  biometric: 'enableBiometricReportSending',
  CSVWeeklyDump: 'enableCSVWeeklySending',
  surveyCompliance: 'enableSurveyComplianceSending',
  biometricWeekly: 'enableBiometricWeeklyReportSending',
} as const satisfies Readonly<Record<ReportKind, string>>;

/** Whether it is a time of the day, such as "18:00". */
export const isClockTime = (text: string | undefined): text is string => /^([01]\d|2[0-3]):[0-5]\d$/.test(text ?? '');

/** Those that come once a week. */
export const weeklyKinds: readonly ReportKind[] = ['weekly', 'CSVWeeklyDump', 'biometricWeekly'];

type ReportSwitch = (typeof switchOf)[ReportKind];

/** What a coach sets: one record for each coach, team and kind. */
export interface ReportSendTime extends Partial<Record<ReportSwitch, boolean>> {
  coachId: string;
  teamId: string;
  typeOfReport: ReportKind;
  /** Of the weekly kinds, Sunday is 0. */
  dayOfWeek?: number;
  /** The time as the screen's picker gave it, which shows it again. */
  timeOfDay?: Date | null;
  /** "HH:mm" on the coach's clock: the schedule goes by it. "Invalid date" stands for a cleared time. */
  localTimeOfDay?: string;
  typeOfBiometricReport?: number;
}

export interface ReportSendTimesDoc extends Doc, ReportSendTime {
  /** A name for as long as the report is sent by itself. */
  deliveryJob?: string | null;
}

/** Which report a record has sent, if any. Those of earlier versions don't all tell their kind. */
export const kindToSend = (record: ReportSendTime): ReportKind | undefined =>
  [record.typeOfReport, ...reportKinds].find((kind) => kind && record[switchOf[kind]]);
