/*
 * Reads back an unfinished set-up so that the wizard can go on with it. storedSetup picks the
 * team, loads its players, surveys and reports side by side, makes the team current and merges the
 * results into a partial state. Surveys come through a subscription that is opened for the one
 * lookup, reports through three direct calls. Both helpers return the values found together with a
 * flag that says whether their part is done.
 */
import { when } from 'mobx';
import { switchTeam } from '../../frame/coach-session';
import type { ReportSendTime } from '../../model/report-delivery/send-times';
import { ReportSendTimes } from '../../model/report-delivery/send-times.client';
import { Team } from '../../model/roster/team.client';
import { Survey } from '../../model/surveys/survey.client';
import type { SurveyDoc } from '../../model/surveys/surveys';
import { account, subscribe } from '../../platform/server.client';
import { todayAt } from '../../ui/kit/clock-time';
import { type SetupStateRecord, startState } from './setup-state';

/** What a set-up has stored before the page was closed or loaded again. */

/** The steps go on with the coach's newest team, and show what is kept of it. One that is done stays done. */
export async function storedSetup(): Promise<Partial<SetupStateRecord>> {
  // A listed team counts if this account is its coach and its set-up isn't completed. The last
  // match wins, so the choice depends on the order of the list.
  const team = Team.getTeamsForCoach({ coachId: account.userId })
    .filter(({ onboardingCompleted, coachId }) => !onboardingCompleted && coachId === account.userId)
    .at(-1);
  if (!team) return {};
  const { _id: teamId, teamName, coachId } = team;
  // If one of the lookups rejects, the whole call rejects before the team is switched. A missing
  // list of players becomes an empty one.
  const [players = [], surveys, reports] = await Promise.all([
    Team.getPlayersInTeam({ teamId }),
    surveysOfTeam(teamId),
    reportsOfTeam({ teamId, coachId }),
  ]);
  switchTeam(teamId);
  return {
    ...surveys.found,
    ...reports.found,
    teamId,
    teamName,
    players: players.map(
      ({ firstName = '', lastName = '', cellPhone, playerNumber, surveysEnabled, announcementsEnabled }) => ({
        firstName,
        lastName,
        cellPhone: cellPhone ?? '',
        playerNumber: playerNumber ?? '',
        surveysEnabled: surveysEnabled !== false,
        announcementsEnabled: announcementsEnabled !== false,
        coachId,
        teamId,
      }),
    ),
    nextStep: surveys.areOn && reports.areSet ? 'setup-complete' : 'team-setup',
  };
}

/** The team's two first surveys. */
export async function surveysOfTeam(teamId: string) {
  const subscription = subscribe('getMySurveys', teamId);
  try {
    // Waiting for ready alone would hang for good once the subscription has failed.
    await when(() => subscription.ready || subscription.failure !== undefined);
    const surveys = Survey.getSurveysForUser(account.userId, teamId);
    const titled = (name: string) => surveys.find(({ title }) => title === name);
    const [wellness, rpe] = [titled('Wellness'), titled('RPE')];
    const { wellnessSurveyDeliveryTime, rpeSurveyDeliveryTime } = startState();
    // The stored local text is set on today's date. A survey that is missing or has no such text
    // gets the starting time, 09:00 or 20:00.
    const timeOf = (survey: SurveyDoc | undefined, usual: Date) =>
      survey?.localSurveyDeliveryTime ? todayAt(survey.localSurveyDeliveryTime) : usual;
    return {
      areOn: Boolean(wellness?.enableAutoSend && rpe?.enableAutoSend),
      found: {
        wellnessSurveyId: wellness?._id,
        rpeSurveyId: rpe?._id,
        wellnessSurveyDeliveryTime: timeOf(wellness, wellnessSurveyDeliveryTime),
        rpeSurveyDeliveryTime: timeOf(rpe, rpeSurveyDeliveryTime),
      },
    };
  } finally {
    // Runs on success and on an error alike, so the subscription doesn't outlive the lookup.
    subscription.stop();
  }
}

async function reportsOfTeam(of: Pick<ReportSendTime, 'teamId' | 'coachId'>) {
  const stored = (typeOfReport: ReportSendTime['typeOfReport']) =>
    ReportSendTimes.getReportSendTimesForTeam({ ...of, typeOfReport });
  const [daily, weekly, biometric] = await Promise.all([stored('daily'), stored('weekly'), stored('biometric')]);
  // timeOfDay is tested first because a cleared time is kept with the text 'Invalid date', which
  // todayAt must not be given.
  const timeOf = ({ timeOfDay, localTimeOfDay = '' }: Partial<ReportSendTime>) =>
    timeOfDay ? todayAt(localTimeOfDay) : null;
  // A report without an id adds no keys at all, so it can't overwrite starting values with
  // undefined.
  const found: Partial<SetupStateRecord> = {
    ...(daily?._id && {
      dailyReportTimeOfDay: timeOf(daily),
      enableDailyReportSending: daily.enableDailyReportSending ?? false,
    }),
    ...(weekly?._id && {
      weeklyReportTimeOfDay: timeOf(weekly),
      enableWeeklyReportSending: weekly.enableWeeklyReportSending ?? false,
      dayOfWeek: weekly.dayOfWeek ?? 1,
    }),
    ...(biometric?._id && {
      biometricReportTimeOfDay: timeOf(biometric),
      enableBiometricReportSending: biometric.enableBiometricReportSending ?? false,
    }),
  };
  // A report that is switched off still counts, since the wizard keeps it too. With just two of
  // the three stored, the set-up resumes at 'team-setup'.
  return { areSet: Boolean(daily?._id && weekly?._id && biometric?._id), found };
}
