/*
 * Plans and runs the reports that go out by themselves, and the sums made ahead of them. Each
 * schedule has a `when`, which reads from the store whether and at what time something is due, and
 * a `run`, which does it. As the time comes from the store, a changed record has to be followed
 * again, which is what `scheduleReportSendTimeJob` does. `initializeScheduledReports` follows
 * everything there is, and a coach's move to another zone has that coach's reports followed anew.
 */
import { newId } from '../../platform/ids';
import { type DailyTime, forHours, onTheSameDay, type Schedule, schedule } from '../../platform/jobs/schedules.server';
import { log } from '../../platform/log.server';
import { startOfDay } from '../../platform/time/zones';
import { players, teams } from '../people/records.server';
import { headCoachZone, whenCoachMoves } from '../people/zones.server';
import { ReportsBiometricData } from '../reports/biometric-report.server';
import { ReportsBiometricWeeklyData } from '../reports/biometric-weekly-report.server';
import { viewerZone } from '../surveys/survey-zones.server';
import { idsOf } from '../wellness/team-context.server';
import { reportSendTimes } from './records.server';
import { mailLater } from './report-mail.server';
import { knownOf, reportOf } from './report-runs.server';
import { isClockTime, kindToSend, type ReportKind, type ReportSendTimesDoc, weeklyKinds } from './send-times';

/** Hundreds of reports can be due at the same minute, and surveys go out meanwhile. */
export const reportPlaces = { places: { of: 'reports', atMost: 2 } };

/** Coaches take turns. */
export const ownerOf = (coachId: string | undefined) => coachId && `reports of ${coachId}`;
const ofRecord = async ({ recordId }: { recordId: string }) => ownerOf((await reportSendTimes.get(recordId))?.coachId);
const ofTeam = async ({ recordId }: { recordId: string }) => ownerOf((await teams.get(recordId))?.coachId);

/** The reports that coaches get by themselves. One that fails is tried once more, ten minutes later. */
export const reportSends = schedule('reportSends', {
  // A record that is gone, has no kind to send or lacks a usable time gives no time.
  when: async (recordId) => {
    const record = await reportSendTimes.get(recordId);
    const kind = record && kindToSend(record);
    return kind && timeOf(record, kind);
  },
  // The record is read again, since it may have changed after the run was planned. `settle` is
  // called only within `mailLater`, together with the storing of the mail; a run with nothing to
  // send ends without it.
  run: async (recordId, due, settle) => {
    const record = await reportSendTimes.get(recordId);
    const kind = record && kindToSend(record);
    const known = kind && (await knownOf({ ...record, due }));
    const report = known && (await reportOf[kind](known));
    if (report) await mailLater(report, settle);
  },
  helps: onTheSameDay,
  attempts: 2,
  pause: 10 * 60,
  owner: ofRecord,
  ...reportPlaces,
});

/**
 * Gives the time of day at which a record's report is due, with its zone. A weekly kind needs a
 * weekday too, and 0 is a valid one, hence the comparison with `undefined`. For a daily kind a
 * stored weekday is dropped: '07:00' with weekday 3 means every day at 07:00.
 */
async function timeOf(record: ReportSendTimesDoc, kind: ReportKind): Promise<DailyTime | undefined> {
  const { localTimeOfDay: at, dayOfWeek: weekday } = record;
  const isWeekly = weeklyKinds.includes(kind);
  if (!isClockTime(at) || (isWeekly && weekday === undefined)) return undefined;
  return { at, timezone: await viewerZone(record), ...(isWeekly && { weekday }) };
}

/** Brings the sending of a report in line with its record. */
export async function scheduleReportSendTimeJob(recordId: string): Promise<void> {
  await reportSends.follow(recordId);
  // `next` can answer for the new settings only after `follow` has taken them in. The id is made
  // up here and isn't passed to the schedule; it tells that a send is to come, and `null` that
  // none is.
  const deliveryJob = (await reportSends.next(recordId)) ? newId() : null;
  await reportSendTimes.updateOne({ _id: recordId }, { $set: { deliveryJob } });
}

/** A day's sensors are summed when the day is over, so that the report of the morning is quickly there. */
const biometricDays = schedule('biometricDays', {
  // A minute before midnight `due` still lies in the day to be summed, and it is handed on as
  // `reportDate`. At 00:00 it would belong to the next day.
  when: async (teamId) => (await teams.get(teamId)) && { at: '23:59', timezone: await headCoachZone(teamId) },
  run: async (teamId, due) => {
    const { coachId: userId } = (await teams.get(teamId)) ?? {};
    if (userId) await ReportsBiometricData.createTeamBiometricReportData({ teamId, userId, reportDate: due });
  },
  helps: forHours(6),
  attempts: 2,
  owner: ofTeam,
  ...reportPlaces,
});

const biometricWeeks = schedule('biometricWeeks', {
  when: async (recordId) => {
    const record = await reportSendTimes.get(recordId);
    // Weekday and zone are those of the mail, and only the hour is moved to midnight. `yesterday`
    // is then already the day that the mail will name later on, so the sums are made for the same
    // week.
    const time = record?.typeOfReport === 'biometricWeekly' && (await timeOf(record, 'biometricWeekly'));
    return time ? { ...time, at: '00:00' } : undefined;
  },
  run: async (recordId, due) => {
    const known = await reportSendTimes.get(recordId).then((record) => record && knownOf({ ...record, due }));
    const reportDate = known && startOfDay(known.yesterday, known.timezone);
    if (reportDate) await ReportsBiometricWeeklyData.createTeamBiometricWeeklyData({ ...known, reportDate });
  },
  helps: forHours(6),
  attempts: 2,
  owner: ofRecord,
  ...reportPlaces,
});

/** For the teams whose players wear transmitters. */
async function createAllTeamsBiometricDataDaily(): Promise<void> {
  const wearers = await players.find({ transmitterId: { $ne: null } }, { fields: { teams: 1 } });
  // A player counts for the first of the listed teams, and one without teams adds nothing. The set
  // keeps a team with many wearers from being followed many times.
  await followAll(biometricDays, new Set(wearers.flatMap(({ teams: [first] = [] }) => first ?? [])));
}

async function createAllTeamsBiometricDataWeekly(): Promise<void> {
  await followAll(biometricWeeks, idsOf(await reportSendTimes.find({ typeOfReport: 'biometricWeekly' })));
}

/** Takes in the records of earlier versions too. */
export async function initializeScheduledReports(): Promise<void> {
  await createAllTeamsBiometricDataDaily();
  await createAllTeamsBiometricDataWeekly();
  await followAll(reportSends, idsOf(await reportSendTimes.find()));
}

async function followAll(scheduled: Schedule, ids: Iterable<string>): Promise<void> {
  for (const id of ids) {
    // A failure is logged and the loop goes on, so one bad record doesn't keep the others from
    // being scheduled.
    await scheduled.follow(id).catch((error) => log.error(`The report of ${id} can't be scheduled`, error));
  }
}

// A stored time such as 07:00 is a local one, so another zone shifts the moment at which it falls
// due.
whenCoachMoves(async (coachId) => followAll(reportSends, idsOf(await reportSendTimes.find({ coachId }))));
