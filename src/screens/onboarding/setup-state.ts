/*
 * Describes all that the set-up wizard keeps while it runs, gives its starting values and turns
 * them into records of reports and survey times. Times of day are held as Date objects, and
 * clockTime makes the local text from them, so each derived record carries both forms. The form
 * for a player is a flat part of the same state, which emptyPlayer can reset or be compared with
 * through isSamePlayer.
 */
import type { ReportSendTime } from '../../model/report-delivery/send-times';
import { clockTime, todayAt } from '../../ui/kit/clock-time';
import { newPasscode } from '../../ui/passcode-field';

/**
 * A new state starts at 'loading'. A set-up that is taken up again goes on at 'team-setup' or
 * 'setup-complete'.
 */
export type StepKey =
  | 'loading'
  | 'create-team'
  | 'team-setup'
  | 'add-new-player'
  | 'survey-setup'
  | 'set-survey-times'
  | 'set-report-settings'
  | 'setup-complete';

/** A player that was added in this run. */
export interface SetupPlayerRecord {
  firstName: string;
  lastName: string;
  cellPhone: string;
  playerNumber: string;
  surveysEnabled: boolean;
  announcementsEnabled: boolean;
  coachId: string;
  teamId: string;
}

/** All that the wizard knows. It lives as long as the screen. */
export interface SetupStateRecord {
  nextStep: StepKey;
  firstName: string;
  teamName: string;
  enablePlayersSelfAdd: boolean;
  passcode: string;
  /**
   * Left out by startState, as are the two survey ids, so code that reads them must handle
   * undefined.
   */
  teamId?: string;
  wellnessSurveyId?: string | undefined;
  rpeSurveyId?: string | undefined;
  players: readonly SetupPlayerRecord[];
  playerFirstName: string;
  playerLastName: string;
  playerPhone: string;
  playerNumber: string;
  playerSendSurveys: boolean;
  playerEnableAnnouncements: boolean;
  wellnessSurveyDeliveryTime: Date;
  rpeSurveyDeliveryTime: Date;
  /**
   * Null stands for a report time that was cleared, which is separate from the switch that turns
   * the report off.
   */
  dailyReportTimeOfDay: Date | null;
  weeklyReportTimeOfDay: Date | null;
  biometricReportTimeOfDay: Date | null;
  dayOfWeek: number;
  enableDailyReportSending: boolean;
  enableWeeklyReportSending: boolean;
  enableBiometricReportSending: boolean;
  typeOfBiometricReport: number;
}

/**
 * The keys equal those in SetupStateRecord, so the object can be spread over a state to blank the
 * player form.
 */
export const emptyPlayer = {
  playerFirstName: '',
  playerLastName: '',
  playerPhone: '',
  playerNumber: '',
  playerSendSurveys: true,
  playerEnableAnnouncements: true,
};

/**
 * Object.keys is typed as string[], hence the cast. A field added to emptyPlayer is compared
 * without further change.
 */
const playerFields = Object.keys(emptyPlayer) as (keyof typeof emptyPlayer)[];

/** Whether the form of a player holds the same in both. */
export const isSamePlayer = (one: typeof emptyPlayer, other: typeof emptyPlayer): boolean =>
  playerFields.every((field) => one[field] === other[field]);

/**
 * A function and not a constant, because each call needs a new passcode and dates that belong to
 * the current day.
 */
export const startState = (): SetupStateRecord => ({
  nextStep: 'loading',
  firstName: '',
  teamName: '',
  enablePlayersSelfAdd: false,
  passcode: newPasscode(),
  players: [],
  ...emptyPlayer,
  wellnessSurveyDeliveryTime: todayAt('09:00'),
  rpeSurveyDeliveryTime: todayAt('20:00'),
  dailyReportTimeOfDay: todayAt('20:00'),
  weeklyReportTimeOfDay: todayAt('19:00'),
  biometricReportTimeOfDay: todayAt('18:00'),
  dayOfWeek: 1,
  enableDailyReportSending: false,
  enableWeeklyReportSending: false,
  enableBiometricReportSending: false,
  typeOfBiometricReport: 0,
});

/** The three reports of the wizard as they are kept: a report that is off is kept too, switched off. */
export function reportsOf(state: SetupStateRecord, coachId: string, teamId: string): ReportSendTime[] {
  // With a null time both forms are still filled: timeOfDay stays null and the text reads 'Invalid
  // date'.
  const times = (timeOfDay: Date | null) => ({
    teamId,
    coachId,
    timeOfDay,
    localTimeOfDay: timeOfDay ? clockTime(timeOfDay) : 'Invalid date',
  });
  return [
    {
      ...times(state.biometricReportTimeOfDay),
      typeOfReport: 'biometric',
      typeOfBiometricReport: state.typeOfBiometricReport,
      enableBiometricReportSending: state.enableBiometricReportSending,
    },
    {
      ...times(state.dailyReportTimeOfDay),
      typeOfReport: 'daily',
      enableDailyReportSending: state.enableDailyReportSending,
    },
    {
      ...times(state.weeklyReportTimeOfDay),
      typeOfReport: 'weekly',
      dayOfWeek: state.dayOfWeek,
      enableWeeklyReportSending: state.enableWeeklyReportSending,
    },
  ];
}

/** When a survey goes out, with reminders half an hour and an hour later. The clock times wrap past midnight. */
export function surveyTimes(delivery: Date) {
  // A delivery at 23:15 gives reminders at 23:45 and at 00:15 of the next day. The cast is needed
  // because map returns a plain array without a known length.
  const [surveyDeliveryTime, surveyReminderTime, surveySecondReminderTime] = [0, 30, 60].map(
    (minutes) => new Date(delivery.getTime() + minutes * 60_000),
  ) as [Date, Date, Date];
  return {
    surveyDeliveryTime,
    surveyReminderTime,
    surveySecondReminderTime,
    localSurveyDeliveryTime: clockTime(surveyDeliveryTime),
    localSurveyReminderTime: clockTime(surveyReminderTime),
    localSurveySecondReminderTime: clockTime(surveySecondReminderTime),
  };
}
